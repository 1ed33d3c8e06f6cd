/** A record that came from outside: nothing is known of its values yet. */
export type Fields = Readonly<Record<string, unknown>>;

/** Whatever came, as a record to look into; an empty one for anything else. */
export const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};

export const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null);
