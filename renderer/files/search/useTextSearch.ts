/*
 * Runs a text search over a project once typing pauses and hands React the latest answer. Folder,
 * query and options are folded into one JSON string that is both the effect's dependency and the
 * tag on the stored answer, so comparing two strings tells whether what is shown belongs to the
 * present question. A search that fails becomes an answer with an error instead of an exception.
 */
import type { SearchFile, SearchOptions } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types/result';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

export interface SearchAnswer {
  readonly query: string;
  readonly results: readonly SearchFile[];
  readonly total: number;
  readonly truncated: boolean;
  readonly error?: string;
}

const MIN_CHARACTERS = 2;
const QUIET_MS = 180;
const NOTHING: SearchAnswer = { query: '', results: [], total: 0, truncated: false };

async function search(cwd: string, query: string, options: SearchOptions): Promise<SearchAnswer> {
  try {
    const answer = await bridge.search.searchInProject(cwd, query, options);
    if (!answer.success) return { ...NOTHING, query, error: answer.error || 'The search failed.' };
    const { results, totalMatches: total, truncated } = answer;
    return { query, results, total, truncated };
  } catch (error) {
    return { ...NOTHING, query, error: messageOf(error) };
  }
}

/** Searches when nothing was typed for a moment. The last answer stands until the next one is there. */
export function useTextSearch(cwd: string, query: string, options: SearchOptions) {
  // A caller may pass a new options object on each render; the string changes only with the
  // contents, so such a render does not restart the wait.
  const wanted = JSON.stringify([cwd, query, options]);
  const isSearched = query.length >= MIN_CHARACTERS;
  const [shown, setShown] = useState({ wanted: '', answer: NOTHING });

  useEffect(() => {
    const [folder, text, limits]: [string, string, SearchOptions] = JSON.parse(wanted);
    if (!isSearched) {
      setShown({ wanted, answer: NOTHING });
      return;
    }
    if (!bridge.search) return;
    const visit = new AbortController();
    const timer = setTimeout(async () => {
      const answer = await search(folder, text, limits);
      // Clearing the timer cannot stop a search that is already under way, so an answer to an
      // outdated question is dropped here.
      if (!visit.signal.aborted) setShown({ wanted, answer });
    }, QUIET_MS);
    return () => {
      visit.abort();
      clearTimeout(timer);
    };
  }, [wanted, isSearched]);

  return {
    answer: isSearched ? shown.answer : NOTHING,
    isSearched,
    isLoading: isSearched && shown.wanted !== wanted,
  };
}
