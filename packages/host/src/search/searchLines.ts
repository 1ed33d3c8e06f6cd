/*
 * Passes on what ripgrep finds and starts over with `searchFiles` only on `RipgrepCannot`, which
 * is thrown only while no match has been yielded, so no line comes twice.
 */
import { RipgrepCannot, searchWithRipgrep } from './ripgrep';
import { searchFiles } from './searchFiles';
import type { FoundLines, SearchRequest } from './searchRequest';

/** With ripgrep where it is installed. */
export async function* searchLines(request: SearchRequest): FoundLines {
  try {
    yield* searchWithRipgrep(request);
  } catch (error) {
    if (!(error instanceof RipgrepCannot)) throw error;
    yield* searchFiles(request);
  }
}
