import { NOTE_LINK } from '@brenvik/shared-types/note-links';

const FENCED_CODE =
  /^[ \t>]*(?<fence>`{3,}|~{3,})[^\n]*\n[\s\S]*?(?:^[ \t>]*\k<fence>|$(?![\s\S]))/;
const CODE = /(?<!`)`+[^`\n]+`+/;
const CODE_OR_LINK = new RegExp(
  `(?<code>${FENCED_CODE.source}|${CODE.source})|${NOTE_LINK.source}`,
  'gm',
);
const ANCHOR = 'note:';

/** Makes the wiki links of a note ordinary ones. In code, and where there is no such note, they stay as written. */
export const linkNotes = (body: string, find: (name: string) => string | undefined): string =>
  body.replace(CODE_OR_LINK, (written: string, ...groups: (string | undefined)[]) => {
    const [, , name, , label] = groups;
    const slug = name === undefined ? undefined : find(name.trim());
    if (name === undefined || slug === undefined) return written;
    const text = (label?.slice(1).trim() || name.trim()).replace(/[\\`*_~<>&!|[\]]/g, '\\$&');
    return `[${text}](<#${ANCHOR}${encodeURIComponent(slug)}>)`;
  });

/** The note that such a link leads to. */
export function linkedNote(anchor: string): string | undefined {
  if (!anchor.startsWith(ANCHOR)) return undefined;
  try {
    return decodeURIComponent(anchor.slice(ANCHOR.length));
  } catch {
    return undefined; // a note may hold such a link of its own, with any text
  }
}
