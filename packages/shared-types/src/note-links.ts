/** The wiki links between notes: `[[slug]]`, `[[slug|shown text]]`, `[[slug#heading]]`. */
export const NOTE_LINK = /\[\[([^[\]|#\n]+)(#[^[\]|\n]*)?(\|[^[\]\n]*)?\]\]/g;

/** The name of a new note's file. Letters of all languages stay. */
export function slugOf(title: string): string {
  const words = title
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .normalize('NFC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu);
  return (words ?? []).join('-').slice(0, 60).replace(/-+$/, '') || 'note';
}

/** Finds the slug of the note that a link means. The link may name the slug, the last part of it, or the title. */
export function noteFinder(notes: readonly { readonly slug: string; readonly title: string }[]) {
  const slugs = new Set(notes.map(({ slug }) => slug));
  let names: Map<string, string> | undefined;
  return (name: string): string | undefined => {
    if (slugs.has(name)) return name;
    names ??= new Map(
      notes.flatMap(({ slug, title }) => [
        [slugOf(title), slug],
        [slugOf(slug.split('/').at(-1) ?? slug), slug],
      ]),
    );
    return names.get(slugOf(name));
  };
}
