import type { GitResult } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { refreshMergeState, refreshMergeStateNow } from './mergeState';

export interface ConflictContent {
  readonly mergedContent: string;
  readonly isBinary: boolean;
}
export type MergeWork =
  'ai' | 'ai-all' | 'saving' | 'marking' | 'side' | 'continue' | 'abort' | undefined;

const UNREADABLE = 'Could not read the conflict.';

/** One file in conflict: what git says of it, and one thing at a time that is done about it. */
export function useConflict(cwd: string, path: string) {
  const [content, setContent] = useState<ConflictContent>();
  const [readError, setReadError] = useState<string>();
  const [wasResolved, setResolved] = useState(false);
  const [busy, setBusy] = useState<MergeWork>();
  const [error, setError] = useState<string>();
  const [reads, setReads] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: "Try again" reads once more
  useEffect(() => {
    const visit = new AbortController();
    void ask(bridge.git?.getConflictContent(cwd, path), UNREADABLE).then((answer) => {
      if (visit.signal.aborted) return;
      if (answer.success) setContent(answer.content);
      setReadError(answer.success ? undefined : answer.error || UNREADABLE);
    });
    void refreshMergeState(cwd);
    return () => visit.abort();
  }, [cwd, path, reads]);

  /** A change in git. All views of the repository show its outcome at once. */
  async function run(
    work: Exclude<MergeWork, undefined>,
    call: () => Promise<GitResult> | undefined,
    refused: string,
    { resolves = false } = {},
  ): Promise<boolean> {
    if (busy) return false;
    setBusy(work);
    setError(undefined);
    const answer = await ask<object>(call(), refused);
    setBusy(undefined);
    if (!answer.success) {
      setError(answer.error || refused);
      return false;
    }
    if (resolves) setResolved(true);
    await refreshMergeStateNow(cwd);
    return true;
  }

  return {
    ...{ content, readError, wasResolved, busy, setBusy, error, setError, run },
    readAgain() {
      setReadError(undefined);
      setReads(reads + 1);
    },
    /** The next step of a rebase brings the same file into conflict again. */
    beginAgain() {
      setResolved(false);
      setContent(undefined);
      setReads(reads + 1);
    },
    /** One version replaces the other. */
    takeSide: (side: 'ours' | 'theirs') =>
      run(
        'side',
        () => bridge.git?.resolveBinaryConflict(cwd, path, side),
        'git could not check out that side.',
        { resolves: true },
      ),
    keepFile: (keep: boolean) =>
      run(
        'side',
        () => bridge.git?.resolveDeleteConflict(cwd, path, keep),
        keep ? 'git could not stage the file.' : 'git could not remove the file.',
        { resolves: true },
      ),
    continueMerge: () =>
      run('continue', () => bridge.git?.continueMerge(cwd), 'git could not continue.'),
    async abortMerge() {
      // What was resolved is gone with the rest.
      if (await run('abort', () => bridge.git?.abortMerge(cwd), 'git could not abort.'))
        setResolved(false);
    },
  };
}
export type Conflict = ReturnType<typeof useConflict>;
