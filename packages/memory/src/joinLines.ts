import { diff3Merge, diffComm } from 'node-diff3';

const linesOf = (text: string) => text.replace(/\r\n/g, '\n').split('\n');

/** All lines of both, and common ones once. */
const union = (first: readonly string[], second: readonly string[]): string[] =>
  diffComm([...first], [...second]).flatMap(
    (part) => part.common ?? [...part.buffer1, ...part.buffer2],
  );

/** The same for two texts of their own. What differs stands in paragraphs of its own, or it would continue a sentence or a table. */
const unionOfTexts = (first: readonly string[], second: readonly string[]): string[] =>
  diffComm([...first], [...second]).flatMap(({ common, buffer1 = [], buffer2 = [] }) => {
    if (common) return common;
    const touch = Boolean(buffer1.at(-1)?.trim() && buffer2[0]?.trim());
    return [...buffer1, ...(touch ? [''] : []), ...buffer2];
  });

/** The new lines of both. A line that one of them has removed is gone. */
function unionSince(base: readonly string[], first: readonly string[], second: readonly string[]) {
  const without = (lines: readonly string[], other: readonly string[]) =>
    lines.filter((line) => other.includes(line) || !base.includes(line));
  return union(without(first, second), without(second, first));
}

/**
 * Joins a text with what others have written since the writer read `base`. Where both changed the same lines, both
 * versions stay. A writer who has read nothing can only add lines.
 */
export function joinLines(base: string | undefined, current: string, written: string): string {
  if (base === current || current === written) return written;
  if (base === undefined) return unionOfTexts(linesOf(current), linesOf(written)).join('\n');
  return diff3Merge(linesOf(current), linesOf(base), linesOf(written))
    .flatMap(({ ok, conflict }) => ok ?? unionSince(conflict.o, conflict.a, conflict.b))
    .join('\n');
}
