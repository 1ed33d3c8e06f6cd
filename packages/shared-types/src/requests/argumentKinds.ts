type Base = 'text' | 'number' | 'flag' | 'list' | 'record';

/** What can be told of an argument at run time; "?" may be left out, "|null" may say that there is none. */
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
 * The kinds of every channel's arguments, tied to the types: a wrong one does not compile. "any" always does, for
 * handlers that answer a wrong argument in their own words.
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

/** The first argument that does not fit, in words, or nothing. */
export function misfit(
  kinds: readonly ArgumentKind[],
  args: readonly unknown[],
): string | undefined {
  for (const [index, kind] of kinds.entries()) {
    if (kind === 'any') continue;
    const value = args[index];
    const base = kind.replace(/\?$|\|null$/, '') as Base;
    // A caller on the other side of JSON cannot tell "left out" from null.
    if (kind !== base && (value === undefined || value === null)) continue;
    if (!FITS[base](value)) return `argument ${index + 1} must be ${WORDS[base]}`;
  }
  return undefined;
}
