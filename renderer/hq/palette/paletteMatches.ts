export interface PaletteEntry {
  readonly title: string;
  readonly group: string;
  readonly meta?: string;
  readonly hint?: string;
}

/** Whether an entry contains each word of the query. */
export function paletteMatches(
  { title, meta = '', hint = '', group }: PaletteEntry,
  query: string,
): boolean {
  const text = [title, meta, hint, group].join(' ').toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}
