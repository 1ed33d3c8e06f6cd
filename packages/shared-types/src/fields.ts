/** A record from outside, whose values have not been checked. */
export type Fields = Readonly<Record<string, unknown>>;

/** The value itself when it is a record, otherwise an empty record. */
export const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};

export const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null);
