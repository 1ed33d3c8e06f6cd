/** A file's line as git compares it, and as its bytes are. A line break belongs to its line. */
interface Line {
  readonly shown: string;
  readonly bytes: Buffer;
}
interface Hunk {
  readonly start: number;
  readonly before: readonly string[];
  /** Lines that stay are taken from the file, by their position in `before`. */
  readonly after: readonly (string | number)[];
}

const NEW_LINE = 10;

function linesOf(content: Buffer): Line[] {
  const lines: Line[] = [];
  for (let start = 0; start < content.length; ) {
    const end = content.indexOf(NEW_LINE, start) + 1 || content.length;
    const bytes = content.subarray(start, end);
    lines.push({ bytes, shown: bytes.toString().replace(/\n$/, '') });
    start = end;
  }
  return lines;
}

function readHunk(text: string, isReverse: boolean): Hunk | undefined {
  const [header = '', ...lines] = text.replace(/\n$/, '').split('\n');
  const [, oldStart, newStart] = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/.exec(header) ?? [];
  if (!oldStart || !newStart) return undefined;
  const [removed, added] = isReverse ? ['+', '-'] : ['-', '+'];
  const before: string[] = [];
  const after: (string | number)[] = [];
  for (const [index, line] of lines.entries()) {
    const sign = line.charAt(0);
    const content = line.slice(1);
    const end = lines[index + 1]?.startsWith('\\') ? '' : '\n';
    if (sign === '\\') continue;
    if (sign === added) after.push(content + end);
    else if (sign === removed) before.push(content);
    else if (sign === ' ' || sign === '') after.push(before.push(content) - 1);
    else return undefined; // the header of another hunk or file
  }
  return { start: Number(isReverse ? newStart : oldStart), before, after };
}

/** Where the lines stand: at their number, or nearest to it when the file has changed above them. */
function findLines(file: readonly Line[], { start, before }: Hunk, isSame: SameLine) {
  if (before.length === 0) return file.length === 0 ? 0 : undefined;
  const expected = Math.max(start - 1, 0);
  for (let distance = 0; distance <= Math.max(file.length, expected); distance += 1) {
    for (const position of [expected - distance, expected + distance]) {
      const stands = before.every((line, index) => isSame(file[position + index], line));
      if (stands) return position;
    }
  }
  return undefined;
}
type SameLine = (line: Line | undefined, text: string) => boolean;

/** git compares files in the form in which it stores them, often without the carriage returns that the disk has. */
const withReturns: SameLine = (line, text) => line?.shown === `${text}\r`;
const exactly: SameLine = (line, text) => line?.shown === text;

/**
 * The file with a change of one place made, or taken back. Nothing: the lines are not there as the change has them, or
 * what it brings is no text in UTF-8. All other lines keep their bytes.
 */
export function applyHunk(content: Buffer, text: string, isReverse: boolean): Buffer | undefined {
  const hunk = readHunk(text, isReverse);
  const file = linesOf(content);
  if (!hunk || hunk.after.some((line) => String(line).includes('\uFFFD'))) return undefined;
  for (const isSame of [exactly, withReturns]) {
    const position = findLines(file, hunk, isSame);
    if (position === undefined) continue;
    const changed = hunk.after.map((line) => {
      if (typeof line === 'number') return file[position + line]?.bytes ?? Buffer.alloc(0);
      return Buffer.from(isSame === exactly ? line : line.replace(/\n$/, '\r\n'));
    });
    const rest = file.slice(position + hunk.before.length).map(({ bytes }) => bytes);
    const lines = [...file.slice(0, position).map(({ bytes }) => bytes), ...changed, ...rest];
    return Buffer.concat(
      lines.map((line, index) => (index < lines.length - 1 ? ended(line) : line)),
    );
  }
  return undefined;
}

/** A file's last line may lack its break, and be the last no longer. */
const ended = (line: Buffer) =>
  line.at(-1) === NEW_LINE ? line : Buffer.concat([line, Buffer.from('\n')]);
