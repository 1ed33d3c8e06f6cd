import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { globsOf } from './fileFilter';
import type { FoundLine, FoundLines, SearchRequest } from './searchRequest';

/** The program is not there, or does not take this pattern. */
export class RipgrepCannot extends Error {}

/** Text, or bytes in base64 where they are no UTF-8. */
type Data = { readonly text: string } | { readonly bytes: string };
interface Match {
  readonly data: {
    readonly path: Data;
    readonly lines: Data;
    readonly line_number: number;
    readonly submatches: readonly { readonly start: number; readonly end: number }[];
  };
}

/**
 * A match comes with its whole line, and a dump of a database may be a single one. What is longer than this is left
 * out. A limit on the size of files would cost ripgrep a quarter of its time.
 */
const LONGEST_EVENT = 4 * 1024 * 1024;

/** Whole lines, as many at a time as have come. */
async function* linesOf(output: Readable): AsyncGenerator<readonly string[]> {
  let begun = '';
  let isTooLong = false;
  for await (const text of output.setEncoding('utf8') as AsyncIterable<string>) {
    const lines = (begun + text).split('\n');
    begun = lines.pop() ?? '';
    if (isTooLong && lines.length > 0) {
      lines.shift();
      isTooLong = false;
    }
    if (begun.length > LONGEST_EVENT) {
      begun = '';
      isTooLong = true;
    }
    yield lines;
  }
}

const textOf = (data: Data) =>
  'text' in data ? data.text : Buffer.from(data.bytes, 'base64').toString();

/** It counts bytes; the pages count characters as their texts do. In most lines that is the same. */
function widthsIn(data: Data, text: string): (start: number, end: number) => number {
  if ('text' in data && Buffer.byteLength(text) === text.length) return (start, end) => end - start;
  const bytes = 'text' in data ? Buffer.from(text) : Buffer.from(data.bytes, 'base64');
  return (start, end) => bytes.toString('utf8', start, end).length;
}

function argumentsFor({ query, options }: SearchRequest): string[] {
  const { caseSensitive, wholeWord, useRegex, includePattern, excludePattern } = options;
  return [
    ...['--json', '--no-config', '--no-messages', '--hidden', '--crlf'],
    ...(caseSensitive ? [] : ['--ignore-case']),
    ...(wholeWord ? ['--word-regexp'] : []),
    // Not every expression of this language is one of ripgrep's own.
    useRegex ? '--engine=auto' : '--fixed-strings',
    ...globsOf(includePattern).map((glob) => `--glob=${glob}`),
    ...globsOf(excludePattern).map((glob) => `--glob=!${glob}`),
    '--glob=!.git',
    `--regexp=${query}`,
    '--',
    '.',
  ];
}

function read({ data: { path, lines, line_number, submatches } }: Match): FoundLine {
  const text = textOf(lines);
  const widthOf = widthsIn(lines, text);
  return {
    path: textOf(path).replace(/^\.\//, ''),
    line: line_number,
    content: text.replace(/\r?\n$/, ''),
    matches: submatches
      .filter(({ start, end }) => end > start)
      .map(({ start, end }) => ({ column: widthOf(0, start) + 1, length: widthOf(start, end) })),
  };
}

/** Answers as many lines at a time as have come. */
export async function* searchWithRipgrep(request: SearchRequest): FoundLines {
  const child = spawn('rg', argumentsFor(request), {
    cwd: request.folder,
    signal: request.signal,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const ended = once(child, 'close').then(
    ([code]) => Number(code),
    () => -1, // it could not be started, or the search is over
  );
  let hasFound = false;
  try {
    for await (const lines of linesOf(child.stdout)) {
      const matches = lines.filter((line) => line.startsWith('{"type":"match"'));
      hasFound ||= matches.length > 0;
      yield matches.map((line) => read(JSON.parse(line)));
    }
    const code = await ended;
    // 2 also stands for a file that could not be read, beside all that could.
    if (!hasFound && code !== 0 && code !== 1 && !request.signal.aborted) throw new RipgrepCannot();
  } finally {
    child.kill();
  }
}
