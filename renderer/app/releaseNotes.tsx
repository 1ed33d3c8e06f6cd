/** Only headings with these names start a section of release notes; they stand in this order. */
export const RELEASE_NOTE_SECTIONS = ['Added', 'Improved', 'Fixed', 'Security', 'Removed'] as const;

const SHORT_NOTE = 90;
const SHORTEST_LEAD = 12;

/** A long note begins with its first sentence, in bold; a short one is all lead. */
export function splitLeadSentence(text: string): { lead: string; rest: string } {
  const whole = { lead: text, rest: '' };
  if (text.length <= SHORT_NOTE) return whole;
  const [, lead = '', rest = ''] = /^(.*?[.:!?])\s+(?=[\p{Lu}"`(])(.*)$/su.exec(text) ?? [];
  return lead.length < SHORTEST_LEAD ? whole : { lead, rest: rest.trim() };
}

/** Text in which a pair of backticks makes code. */
export const InlineCode = ({ text }: { text: string }) =>
  text
    .split('`')
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece of text is nothing but its place
    .map((piece, place) => (place % 2 ? <code key={place}>{piece}</code> : piece));
