/*
 * Loads what a file mention can offer for a folder: the index of the project's files or the list
 * of Git changes. Answers carry the folder and source they were read for, so that a late or old
 * one is not shown for another. The file index lives in a map outside React and outlasts the menu,
 * while changes and errors last as long as the visit that asked for them.
 */
import type { FileStatus } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { type FileIndex, indexFiles } from './completions';

interface MentionFiles {
  /**
   * Stays undefined for the source "diff", whose files come in `changes`.
   */
  readonly index: FileIndex | undefined;
  readonly changes: readonly FileStatus[];
  readonly isLoading: boolean;
  readonly error: string | undefined;
}
interface Answer {
  readonly folder: string;
  readonly changes?: readonly FileStatus[];
  readonly error?: string;
}

/** By folder: shown at once while the files are asked for anew. */
const lastIndex = new Map<string, { readonly found: unknown; readonly index: FileIndex }>();

async function readFiles(folder: string): Promise<Answer> {
  try {
    // Without a bridge or a tree, an empty list is indexed instead of failing.
    const found = (await bridge.projectCache?.getFileTree?.(folder)) ?? [];
    // The bridge answers with the same list while nothing has changed.
    if (lastIndex.get(folder)?.found !== found)
      lastIndex.set(folder, { found, index: indexFiles(found) });
    return { folder };
  } catch (error) {
    // Anything thrown that is not an `Error`, or has no message, gets the general text.
    const reason = error instanceof Error && error.message;
    return { folder, error: reason || 'Project files could not be loaded.' };
  }
}

async function readChanges(folder: string): Promise<Answer> {
  const answer = await ask(bridge.git?.status?.(folder), 'Git changes could not be loaded.');
  return answer.success
    ? { folder, changes: answer.status.files }
    : { folder, error: answer.error };
}

/**
 * One array for all renders: a new one each time would make `useCompletions` compute its rows
 * again, as `changes` is among its dependencies.
 */
const NONE: readonly FileStatus[] = [];

/** The files that an "@" can name. They are asked for whenever a source is given anew. */
export function useMentionFiles(
  folder: string,
  source: 'project' | 'diff' | undefined,
): MentionFiles {
  const [answer, setAnswer] = useState<Answer & { source: string }>();
  useEffect(() => {
    if (!source) return;
    const visit = new AbortController();
    void (source === 'diff' ? readChanges : readFiles)(folder).then((read) => {
      if (!visit.signal.aborted) setAnswer({ ...read, source });
    });
    // Clearing the answer makes the next visit start without old changes or an old error.
    return () => {
      visit.abort();
      setAnswer(undefined);
    };
  }, [folder, source]);

  // Right after the folder or source changes, one render still has the previous answer in state.
  // This check hides it.
  const current = answer?.folder === folder && answer.source === source ? answer : undefined;
  // The map does not cause a render by itself. A new index appears because `readFiles` fills the
  // map before `setAnswer` runs.
  const index = source === 'project' ? lastIndex.get(folder)?.index : undefined;
  return {
    index,
    changes: current?.changes ?? NONE,
    isLoading: source !== undefined && !current && !index,
    error: current?.error,
  };
}
