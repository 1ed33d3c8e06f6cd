/** Letters that have no plain letter inside them to fall back to. */
const SLUG_LETTER_FOLDS: Readonly<Record<string, string>> = {
  ı: 'i',
  ł: 'l',
  ø: 'o',
  đ: 'd',
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  þ: 'th',
};

/** The id of a new room. It also names the room's folder. */
export function roomIdFor(name: string, now: number): string {
  const slug = name
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replace(/[ıłøđßæœþ]/g, (letter) => SLUG_LETTER_FOLDS[letter] ?? '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 32);
  return `space-${slug || 'room'}-${now.toString(36)}`;
}
