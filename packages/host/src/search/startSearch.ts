/*
 * Answers a client's requests to search a project, to replace in one file and to replace in all
 * files. A search takes its lines from `searchLines`; `searchProject` gathers them by file, stops
 * at the limit and shortens very long lines. Replacing reads, changes and writes one file after
 * the other. The requests share only the map of running searches, by which a newer search ends the
 * older one of the same client.
 */
import { join } from 'node:path';
import {
  failure,
  IPC,
  messageOf,
  type Result,
  type SearchFile,
  type SearchMatch,
  type SearchOptions,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';
import { listFiles } from '../files/listFiles';
import { readTextFile, writeTextFile } from '../files/textFile';
import type { HostCore } from '../hostCore';
import { fileFilter } from './fileFilter';
import { type LineMatch, linePattern, patiently, type Replacement, replaceIn } from './linePattern';
import { searchLines } from './searchLines';
import type { FoundLine, SearchRequest } from './searchRequest';

const MOST_MATCHES = 5000;
/** A line of a bundled file would fill the panel, and the connection, by itself. */
const LONGEST_LINE = 1000;
const EXCERPT = { before: 100, length: 400 };

/** With the text to show: the line, or of a very long one what stands around the match. */
function shownMatch({ column, length }: LineMatch, line: number, content: string): SearchMatch {
  if (content.length <= LONGEST_LINE) return { line, column, length, lineContent: content };
  // Columns count from one and offsets from zero, hence the "- 1". A match at column 30 would
  // begin before the line does, so its excerpt starts at 0. The column still refers to the whole
  // line; within the excerpt the match is at offset `column - 1 - contentStart`.
  const contentStart = Math.max(0, column - 1 - EXCERPT.before);
  const lineContent = content.slice(contentStart, contentStart + EXCERPT.length);
  return { line, column, length, lineContent, contentStart };
}

async function searchProject(request: SearchRequest) {
  const files = new Map<string, SearchMatch[]>();
  let totalMatches = 0;
  function add({ path, line, content, matches }: FoundLine) {
    const found = files.get(path) ?? [];
    files.set(path, found);
    // With 4990 matches counted, a line with 25 more gives only its first 10. The total still
    // rises to 5015 and is brought back to 5000 in the answer.
    for (const match of matches.slice(0, MOST_MATCHES - totalMatches))
      found.push(shownMatch(match, line, content));
    totalMatches += matches.length;
  }
  for await (const lines of searchLines(request)) {
    for (const line of lines) if (totalMatches < MOST_MATCHES) add(line);
    // Leaving the loop also ends the generators behind it, and the `finally` in
    // `searchWithRipgrep` then kills the child process.
    if (totalMatches >= MOST_MATCHES) break;
  }
  // ripgrep searches with several threads and reports files in no fixed order, so they are sorted
  // here to give the same list each time.
  const results: SearchFile[] = [...files]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([relativePath, matches]) => {
      return { filePath: join(request.folder, relativePath), relativePath, matches };
    });
  // Exactly 5000 matches count as truncated too, because the search stops there without looking
  // whether more would follow.
  const truncated = totalMatches >= MOST_MATCHES;
  return {
    success: true as const,
    results,
    totalMatches: Math.min(totalMatches, MOST_MATCHES),
    truncated,
  };
}

/** A file without a match is not written; one that is no text answers why. */
async function replaceInFile(
  path: string,
  replacement: Replacement,
): Promise<Result<{ readonly replaced: number }>> {
  const text = await readTextFile(path).catch((error) =>
    failure(storageError(error, path).message),
  );
  if (!text.success) return text;
  const { content, replaced } = patiently(() => replaceIn(text.content, replacement));
  if (replaced > 0) await writeTextFile(path, content);
  return { success: true, replaced };
}

async function answer<T extends object>(act: () => Promise<Result<T>>): Promise<Result<T>> {
  try {
    // The `await` is needed: without it a rejected promise would leave this function past the
    // `catch`, and the client would get no `failure`.
    return await act();
  } catch (error) {
    return failure(messageOf(error));
  }
}

/** Finds and replaces text in a project's files. */
export function startSearch({ router }: HostCore): Stop {
  /** The search of each client: who types on wants only the last answer. */
  const running = new Map<string, AbortController>();

  function replacementFor(query: string, text: string, options: SearchOptions) {
    const form = linePattern(query, options);
    return form.success ? { ...form, text, useGroups: options.useRegex } : form;
  }

  return stopAll([
    () => {
      for (const controller of running.values()) controller.abort();
    },
    router.register(IPC.search.searchInProject, ({ clientId }, folder, query, options = {}) =>
      answer(async () => {
        // The older search has to be aborted before its controller is replaced in the map, since
        // nothing else here holds on to it.
        running.get(clientId)?.abort();
        const controller = new AbortController();
        running.set(clientId, controller);
        const { signal } = controller;
        const found = await searchProject({ folder, query, options, signal });
        // An aborted search has to leave before the `delete` below. The entry of this client may
        // by now belong to the newer search, which could then no longer be aborted.
        if (signal.aborted) return failure('A newer search took the place of this one.');
        running.delete(clientId);
        return found;
      }),
    ),
    router.register(IPC.search.replaceInFile, (_, path, query, text, options = {}, line, column) =>
      answer(async () => {
        const replacement = replacementFor(query, text, options);
        if (!replacement.success) return replacement;
        // Both count from one, so a missing or zero value means no single place, and every match
        // in the file is replaced.
        const only = line && column ? { line, column } : undefined;
        return replaceInFile(path, { ...replacement, only });
      }),
    ),
    router.register(IPC.search.replaceAll, (_, folder, query, text, options = {}) =>
      answer(async () => {
        const replacement = replacementFor(query, text, options);
        if (!replacement.success) return replacement;
        const takesPart = fileFilter(options);
        let files = 0;
        let replaced = 0;
        for (const { path, relativePath } of await listFiles(folder)) {
          if (!takesPart(relativePath)) continue;
          const file = await replaceInFile(path, replacement);
          // A file that is no text or cannot be read is passed over and does not end the run. An
          // error while writing is thrown instead, and `answer` turns it into a failure of the
          // whole request.
          if (!file.success || file.replaced === 0) continue;
          replaced += file.replaced;
          files += 1;
        }
        return { success: true, replaced, files };
      }),
    ),
  ]);
}
