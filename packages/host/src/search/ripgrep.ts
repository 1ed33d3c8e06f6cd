import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { globsOf } from './fileFilter';
import type { FoundLine, SearchRequest } from './searchRequest';

/** The program is not there, or does not take this pattern. */
export class RipgrepCannot extends Error {}

/** Text, or bytes in base64 where they are no UTF-8. */
type Data = { readonly text: string } | { readonly bytes: string };
interface Match {
  readonly type: 'match';
  readonly data: {
    readonly path: Data;
    readonly lines: Data;
    readonly line_number: number;
    readonly submatches: readonly { readonly start: number; readonly end: number }[];
  };
}

const bytesOf = (data: Data) =>
  'text' in data ? Buffer.from(data.text) : Buffer.from(data.bytes, 'base64');

function argumentsFor({ query, options }: SearchRequest): string[] {
  const { caseSensitive, wholeWord, useRegex, includePattern, excludePattern } = options;
  return [
    ...['--json', '--no-config', '--no-messages', '--hidden', '--crlf', '--max-filesize=50M'],
    ...(caseSensitive ? [] : ['--ignore-case']),
    ...(wholeWord ? ['--word-regexp'] : []),
    ...(useRegex ? [] : ['--fixed-strings']),
    ...globsOf(includePattern).map((glob) => `--glob=${glob}`),
    ...globsOf(excludePattern).map((glob) => `--glob=!${glob}`),
    '--glob=!.git',
    `--regexp=${query}`,
    '--',
    '.',
  ];
}

function read({ data }: Match): FoundLine {
  const line = bytesOf(data.lines);
  // It counts bytes; the pages count characters as their texts do.
  const widthOf = (start: number, end: number) => line.toString('utf8', start, end).length;
  return {
    path: bytesOf(data.path).toString().replace(/^\.\//, ''),
    line: data.line_number,
    content: line.toString().replace(/\r?\n$/, ''),
    matches: data.submatches
      .filter(({ start, end }) => end > start)
      .map(({ start, end }) => ({ column: widthOf(0, start) + 1, length: widthOf(start, end) })),
  };
}

export async function* searchWithRipgrep(request: SearchRequest): AsyncGenerator<FoundLine> {
  const child = spawn('rg', argumentsFor(request), {
    cwd: request.folder,
    signal: request.signal,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const ended = once(child, 'close').then(
    ([code]) => Number(code),
    () => -1, // it could not be started, or the search is over
  );
  let found = false;
  try {
    for await (const text of createInterface({ input: child.stdout })) {
      const event = JSON.parse(text) as Match | { readonly type: 'begin' | 'end' | 'summary' };
      if (event.type !== 'match') continue;
      found = true;
      yield read(event);
    }
    const code = await ended;
    // 2 also stands for a file that could not be read, beside all that could.
    if (!found && code !== 0 && code !== 1 && !request.signal.aborted) throw new RipgrepCannot();
  } finally {
    child.kill();
  }
}
