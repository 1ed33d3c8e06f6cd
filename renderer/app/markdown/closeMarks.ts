const FENCE = /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})(.*)$/gm;
/** Signs that may become a list, a heading, a line, a quote or a table, or the end of a code block. */
const ONLY_SIGNS = /^[\s>]*(?:[-+*=_#|:~`]+|\d{1,9}[.)]?)?[ \t]*(?:\[[ x]?\]?[ \t]*)?$/i;
const BLOCK_SIGN = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)]|#{1,6})[ \t]+|\|)/;
const TABLE_LINE = /^ {0,3}\|/;
const TABLE_RULE = /^[\s|:-]*$/;
/** A mark that is open for longer is probably a sign of its own, as in "*args". */
const LONGEST_OPEN = { one: 80, two: 400 };
const LONGEST_LINK = 600;

/**
 * What can be shown of a text that is still arriving. Marks that are open get their end, so that bold text is bold from
 * its first letter. What may yet become something else is left out: half a link, the head of a table, a lone "-".
 */
export function closeMarks(text: string): string {
  const lineStart = text.lastIndexOf('\n') + 1;
  const line = text.slice(lineStart);
  const fence = openFence(text);
  if (fence) {
    // The first line may still grow from "ty" to "typescript"; the last one may be the end of the block.
    if (fence.start >= lineStart) return text.slice(0, fence.start);
    return /^\s*(`+|~+)$/.test(line) ? text.slice(0, lineStart) : text;
  }
  const table = tableStart(text, lineStart);
  if (table !== undefined) return text.slice(0, table);
  const shown = closeInline(text, inlineStart(text, lineStart));
  return ONLY_SIGNS.test(shown.slice(lineStart)) ? shown.slice(0, lineStart) : shown;
}

function openFence(text: string): { start: number } | undefined {
  let open: { start: number; sign: string } | undefined;
  for (const { index, 1: sign = '', 2: info = '' } of text.matchAll(FENCE)) {
    if (!open)
      open = sign.startsWith('`') && info.includes('`') ? undefined : { start: index, sign };
    else if (sign.startsWith(open.sign) && !info.trim()) open = undefined;
  }
  return open;
}

/** The first line of a table looks like text until the line below it is complete. */
function tableStart(text: string, lineStart: number): number | undefined {
  const line = text.slice(lineStart);
  const before = text.lastIndexOf('\n', lineStart - 2) + 1;
  const lineBefore = text.slice(before, Math.max(lineStart - 1, 0));
  const hasHead = lineStart > 0 && TABLE_LINE.test(lineBefore);
  if (!hasHead) return TABLE_LINE.test(line) ? lineStart : undefined;
  const headBefore = text.slice(text.lastIndexOf('\n', before - 2) + 1, Math.max(before - 1, 0));
  const isSecond = before === 0 || !TABLE_LINE.test(headBefore);
  return isSecond && TABLE_RULE.test(line) ? before : undefined;
}

/** Where the text begins in which a mark can be open. */
function inlineStart(text: string, lineStart: number): number {
  let start = lineStart;
  while (true) {
    const end = text.indexOf('\n', start);
    const line = text.slice(start, end < 0 ? undefined : end);
    const sign = BLOCK_SIGN.exec(line)?.[0];
    if (sign) return start + sign.length;
    if (start === 0) return 0;
    const before = text.lastIndexOf('\n', start - 2) + 1;
    if (!text.slice(before, start).trim()) return start;
    start = before;
  }
}

interface OpenMark {
  mark: string;
  readonly at: number;
}

const isWord = (character: string | undefined) => /[\p{L}\p{N}]/u.test(character ?? '');

function closeInline(text: string, start: number): string {
  const open: OpenMark[] = [];
  const cut = (at: number) => endMarks(text.slice(0, at), open);
  let at = start;
  while (at < text.length) {
    const sign = text[at] ?? '';
    if (sign === '\\') {
      if (at + 1 === text.length) return cut(at);
      at += 2;
    } else if (sign === '`') {
      const run = runAt(text, at);
      const end = endOfCode(text, at + run.length, run);
      if (end === undefined) {
        const code = text.slice(at + run.length);
        // Its end may be half there.
        const whole = code.replace(/`+$/, '');
        return whole.trim() ? endMarks(`${text.slice(0, at)}${run}${whole}${run}`, open) : cut(at);
      }
      at = end;
    } else if (sign === '*' || sign === '_' || sign === '~') {
      const run = runAt(text, at);
      if (at + run.length === text.length) return cut(at);
      readMark(open, text, at, run);
      at += run.length;
    } else if (sign === '[') {
      const end = endOfLink(text, at);
      if (end === undefined) return cut(text[at - 1] === '!' ? at - 1 : at);
      at = end;
    } else if (isHalfAddress(sign, text, at)) {
      return cut(at);
    } else at += 1;
  }
  return endMarks(text, open);
}

/** The beginning of "<https://…>", or of a picture. */
function isHalfAddress(sign: string, text: string, at: number): boolean {
  if (sign === '!') return at + 1 === text.length && !text[at - 1]?.trim();
  if (sign !== '<') return false;
  const written = text.slice(at, at + LONGEST_LINK);
  return '<https://'.startsWith(written) || /^<https?:[^\s>]*$/.test(written);
}

function runAt(text: string, start: number): string {
  let end = start;
  while (text[end] === text[start]) end += 1;
  return text.slice(start, end);
}

function endOfCode(text: string, from: number, run: string): number | undefined {
  for (let at = text.indexOf(run, from); at >= 0; at = text.indexOf(run, at)) {
    const { length } = runAt(text, at);
    if (length === run.length) return at + length;
    at += length;
  }
  return undefined;
}

function readMark(open: OpenMark[], text: string, at: number, run: string): void {
  const [before, after] = [text[at - 1], text[at + run.length]];
  const last = open.at(-1);
  if (last?.mark.startsWith(run) && before?.trim() && !(run[0] === '_' && isWord(after))) {
    last.mark = last.mark.slice(run.length);
    if (!last.mark) open.pop();
  } else if (after?.trim() && !isWord(before) && run.length <= 3 && run !== '~') {
    open.push({ mark: run, at });
  }
}

/** Where a link ends, or a pair of brackets that is none. `undefined` while that is open. */
function endOfLink(text: string, start: number): number | undefined {
  const written = text.slice(start, start + LONGEST_LINK);
  const [label] = /^\[(?:\\.|[^\]\\])*\]/s.exec(written) ?? [];
  const isLong = written.length === LONGEST_LINK;
  if (!label) return isLong || written.includes('\n') ? start + 1 : undefined;
  const next = written[label.length];
  if (next === undefined) return undefined;
  if (next !== '(' && next !== '[') return start + 1;
  const closing = next === '(' ? ')' : ']';
  const end = written.indexOf(closing, label.length + 1);
  if (end >= 0) return start + end + 1;
  return isLong || written.slice(label.length).includes('\n') ? start + 1 : undefined;
}

function endMarks(text: string, open: readonly OpenMark[]): string {
  const shown = text.trimEnd();
  const ends = open
    .filter(({ mark, at }) => {
      const length = shown.length - at;
      return length > mark.length && length <= LONGEST_OPEN[mark.length === 1 ? 'one' : 'two'];
    })
    .map(({ mark }) => mark);
  return ends.length > 0 ? shown + ends.reverse().join('') : text;
}
