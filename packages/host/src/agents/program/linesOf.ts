import type { Readable } from 'node:stream';

/** A line can hold whole files. A longer one than this is left out. */
const LONGEST_LINE = 64 * 1024 * 1024;

/** Whole lines. What comes after the last line break was cut off, and is left out. */
export async function* linesOf(output: Readable): AsyncGenerator<string> {
  // Long lines come in many pieces, which are put together once.
  let pieces: string[] = [];
  let length = 0;
  for await (const text of output.setEncoding('utf8') as AsyncIterable<string>) {
    const add = (start: number, end?: number) => {
      const piece = text.slice(start, end);
      length += piece.length;
      if (length <= LONGEST_LINE) pieces.push(piece);
      else pieces = [];
    };
    let start = 0;
    for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
      add(start, end);
      const line = pieces.join('');
      pieces = [];
      length = 0;
      start = end + 1;
      yield line;
    }
    add(start);
  }
}
