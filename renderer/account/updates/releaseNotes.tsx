/** Only headings with these names start a section of release notes; they stand in this order. */
const RELEASE_NOTE_SECTIONS = ['Added', 'Improved', 'Fixed', 'Security', 'Removed'] as const;

export interface ReleaseNoteItem {
  readonly text: string;
  /** The bullets below it. */
  readonly children: readonly string[];
}
export interface ReleaseNoteSection {
  readonly title: (typeof RELEASE_NOTE_SECTIONS)[number];
  readonly items: readonly ReleaseNoteItem[];
}
export interface ReleaseNotes {
  readonly intro?: string;
  readonly sections: readonly ReleaseNoteSection[];
}

/** Between two lines of dashes, a file can tell about itself. */
const FRONT_MATTER = /^\uFEFF?---\r?\n(?:.*\r?\n)+?---(?:\r?\n)?/;

/** Reads the notes of a release out of their Markdown. Undefined when they say nothing. */
export function parseReleaseNotes(markdown: string | undefined): ReleaseNotes | undefined {
  const lines = (markdown ?? '')
    .replace(FRONT_MATTER, '')
    .replaceAll('\r\n', '\n')
    .trim()
    .split('\n');
  const found = new Map<string, { text: string; children: string[] }[]>();
  const intro: string[] = [];
  let items: { text: string; children: string[] }[] | undefined;
  for (const line of lines) {
    const title = /^\s*##\s+(.+?)\s*$/.exec(line)?.[1];
    const bullet = /^\s*[-*]\s+(.+?)\s*$/.exec(line)?.[1];
    if (title) {
      const isKnown = RELEASE_NOTE_SECTIONS.some((known) => known === title);
      items = isKnown ? (found.get(title) ?? []) : undefined;
      if (items) found.set(title, items);
    } else if (items && bullet) {
      const parent = /^\s{2}/.test(line) ? items.at(-1) : undefined;
      if (parent) parent.children.push(bullet);
      else items.push({ text: bullet, children: [] });
    } else if (line.trim() && found.size === 0) {
      intro.push(line.trim());
    }
  }
  const sections = RELEASE_NOTE_SECTIONS.flatMap((title) => {
    const listed = found.get(title) ?? [];
    return listed.length > 0 ? [{ title, items: listed }] : [];
  });
  if (sections.length === 0 && intro.length === 0) return undefined;
  return { ...(intro.length > 0 && { intro: intro.join(' ') }), sections };
}

const SHORT_NOTE = 90;
const SHORTEST_LEAD = 12;

/** A long note begins with its first sentence, in bold; a short one is all lead. */
export function splitLeadSentence(text: string): { lead: string; rest: string } {
  const whole = { lead: text, rest: '' };
  if (text.length <= SHORT_NOTE) return whole;
  const [, lead = '', rest = ''] = /^(.*?[.:!?])\s+(?=[A-Z"`(])(.*)$/s.exec(text) ?? [];
  return lead.length < SHORTEST_LEAD ? whole : { lead, rest: rest.trim() };
}

/** Text in which a pair of backticks makes code. */
export const InlineCode = ({ text }: { text: string }) =>
  text
    .split('`')
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece of text is nothing but its place
    .map((piece, place) => (place % 2 ? <code key={place}>{piece}</code> : piece));
