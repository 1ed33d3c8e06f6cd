const BYTE_ORDER_MARK = '\uFEFF';

/** A file's text as an editor takes it, and the mark that some programs write before it. */
export function withoutMark(content: string): { readonly mark: string; readonly plain: string } {
  const mark = content.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
  return { mark, plain: content.slice(mark.length) };
}

/** What the text of the disk means for an editor that last saw `baseline` there and now holds `current`. */
export function diskChangeKind(disk: string, current: string, baseline: string) {
  if (disk === current) return 'in-sync';
  if (disk === baseline) return 'unchanged';
  return current === baseline ? 'adopt' : 'conflict';
}

export type LineEnd = '\n' | '\r\n';

/** The line end of most lines; nothing for a text of one line. */
export function lineEndOf(text: string): LineEnd | undefined {
  const all = text.match(/\r?\n/g);
  if (!all) return undefined;
  const windows = text.includes('\r') ? all.filter((end) => end === '\r\n').length : 0;
  return windows > all.length / 2 ? '\r\n' : '\n';
}

export const hasMixedLineEnds = (text: string) =>
  text.includes('\r') && new Set(text.match(/\r\n|[\r\n]/g)).size > 1;

const linesOf = (text: string) => text.match(/[^\r\n]*(?:\r\n|[\r\n])|[^\r\n]+$/g) ?? [];
const isSameLine = (one = '', other = '') =>
  one.replace(/\r\n?$/, '\n') === other.replace(/\r\n?$/, '\n');

/** An editor gives all lines one kind of end. Those that nobody touched get back the one that they have on disk. */
export function withLineEndsOf(disk: string, text: string): string {
  const [before, after] = [linesOf(disk), linesOf(text)];
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && isSameLine(before[head], after[head])) head += 1;
  let tail = 0;
  while (tail < shorter - head && isSameLine(before.at(-1 - tail), after.at(-1 - tail))) tail += 1;
  return [
    ...before.slice(0, head),
    ...after.slice(head, after.length - tail),
    ...before.slice(before.length - tail),
  ].join('');
}

const isHalf = (text: string, index: number) =>
  /[\uDC00-\uDFFF\n]/.test(text.charAt(index)) && /[\uD800-\uDBFF\r]/.test(text.charAt(index - 1));

/**
 * The one part in which two texts differ: the characters `from` to `to` of the first become `text`. The caret, the
 * scroll position and the undo history then keep everything around it.
 */
export function changedPart(before: string, after: string) {
  const shorter = Math.min(before.length, after.length);
  let from = 0;
  while (from < shorter && before.charCodeAt(from) === after.charCodeAt(from)) from += 1;
  let rest = 0;
  while (
    rest < shorter - from &&
    before.charCodeAt(before.length - 1 - rest) === after.charCodeAt(after.length - 1 - rest)
  )
    rest += 1;
  // A character of two units, and a line end of two, changes as a whole.
  if (isHalf(before, from) || isHalf(after, from)) from -= 1;
  if (isHalf(before, before.length - rest) || isHalf(after, after.length - rest)) rest -= 1;
  return { from, to: before.length - rest, text: after.slice(from, after.length - rest) };
}
