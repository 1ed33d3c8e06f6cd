/** How the bytes of each kind of picture begin; "?" stands for any character. */
const BEGINNINGS: readonly (readonly [beginning: string, type: string])[] = [
  ['\x89PNG\r\n\x1a\n', 'image/png'],
  ['\xff\xd8\xff', 'image/jpeg'],
  ['GIF8', 'image/gif'],
  ['RIFF????WEBP', 'image/webp'],
  ['????ftypavif', 'image/avif'],
  ['????ftypavis', 'image/avif'],
  ['BM????\0\0\0\0', 'image/bmp'],
  ['\0\0\x01\0', 'image/x-icon'],
];
/** A drawing may begin with a declaration, a document type and remarks. */
const SVG = /^\uFEFF?\s*(<\?xml[^>]*>\s*)?((<!--[\s\S]*?-->|<!DOCTYPE[^>]*>)\s*)*<svg[\s>]/i;
const LOOKED_AT = 4096;

/** What a file shows when a browser opens it as a picture; its name says nothing about that. */
export function pictureTypeOf(bytes: Buffer): string | undefined {
  const start = bytes.toString('latin1', 0, LOOKED_AT);
  const known = BEGINNINGS.find(([beginning]) =>
    [...beginning].every((character, index) => character === '?' || character === start[index]),
  );
  if (known) return known[1];
  return SVG.test(bytes.toString('utf8', 0, LOOKED_AT)) ? 'image/svg+xml' : undefined;
}
