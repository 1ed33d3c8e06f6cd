/** The end of a text: so many lines, and of those so many characters, cut at the start of a line. */
export function tailLines(
  text: string,
  lineLimit = 80,
  characterLimit = 6000,
): { text: string; omitted: number } {
  const lines = text.split('\n');
  let tail = lines.slice(-lineLimit).join('\n');
  if (tail.length > characterLimit) {
    const end = tail.slice(-characterLimit);
    tail = end.slice(end.indexOf('\n') + 1);
  }
  return { text: tail, omitted: lines.length - tail.split('\n').length };
}
