type Base = 'text' | 'number' | 'flag' | 'list' | 'record';

/**
 * The type of an argument as it can be checked at run time. "?" means that it may be missing, "|null" that it may be
 * null.
 */
export type ArgumentKind = Base | `${Base}?` | `${Base}|null` | 'any';

type BaseOf<Value> = [Value] extends [string]
  ? 'text'
  : [Value] extends [number]
    ? 'number'
    : [Value] extends [boolean]
      ? 'flag'
      : [Value] extends [readonly unknown[]]
        ? 'list'
        : [Value] extends [object]
          ? 'record'
          : 'any';
type Marked<Kind, Mark extends string> = Kind extends Base ? `${Kind}${Mark}` : 'any';
type KindOf<Value> = unknown extends Value
  ? 'any'
  : undefined extends Value
    ? Marked<BaseOf<NonNullable<Value>>, '?'>
    : null extends Value
      ? Marked<BaseOf<NonNullable<Value>>, '|null'>
      : BaseOf<Value>;
type KindsOf<Values extends readonly unknown[]> = {
  readonly [Index in keyof Values]-?: KindOf<Values[Index]> | 'any';
};

/**
 * The argument kinds of every channel. They must match the types, or they do not compile. "any" always compiles, for
 * handlers that answer a wrong argument with a message of their own.
 */
export type ArgumentKinds<Requests> = {
  readonly [Channel in keyof Requests]: Requests[Channel] extends (...args: infer Values) => unknown
    ? KindsOf<Values>
    : never;
};

const FITS: Record<Base, (value: unknown) => boolean> = {
  text: (value) => typeof value === 'string',
  number: Number.isFinite,
  flag: (value) => typeof value === 'boolean',
  list: Array.isArray,
  record: (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
};
const WORDS: Record<Base, string> = {
  text: 'a text',
  number: 'a number',
  flag: 'true or false',
  list: 'a list',
  record: 'a record',
};

/** Describes the first argument of the wrong kind. Undefined when all are right. */
export function misfit(
  kinds: readonly ArgumentKind[],
  args: readonly unknown[],
): string | undefined {
  for (const [index, kind] of kinds.entries()) {
    if (kind === 'any') continue;
    const value = args[index];
    const base = kind.replace(/\?$|\|null$/, '') as Base;
    // JSON turns a missing argument into null.
    if (kind !== base && (value === undefined || value === null)) continue;
    if (!FITS[base](value)) return `argument ${index + 1} must be ${WORDS[base]}`;
  }
  return undefined;
}
