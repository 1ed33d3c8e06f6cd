import type { GitResult, MergeState } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { knownMergeOf, refreshMergeState, refreshMergeStateNow } from './mergeState';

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
  /** What was under way when the file was resolved. If that has ended since, it may have been aborted. */
  const [resolvedIn, setResolvedIn] = useState<MergeState['state']>();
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
    if (answer.success) {
      if (resolves) setResolvedIn(knownMergeOf(cwd).state);
      await refreshMergeStateNow(cwd);
    } else {
      setError(answer.error || refused);
    }
    setBusy(undefined);
    return answer.success;
  }

  return {
    ...{ content, readError, resolvedIn, busy, setBusy, error, setError, run },
    readAgain() {
      setReadError(undefined);
      setReads(reads + 1);
    },
    /** The next step of a rebase brings the same file into conflict again. */
    beginAgain() {
      setResolvedIn(undefined);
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
    async continueMerge() {
      const call = () => bridge.git?.continueMerge(cwd);
      // The merge is complete and the file stays resolved, unless the next step of a rebase has begun it again.
      if (await run('continue', call, 'git could not continue.'))
        setResolvedIn((before) => before && knownMergeOf(cwd).state);
    },
    abortMerge: () => run('abort', () => bridge.git?.abortMerge(cwd), 'git could not abort.'),
  };
}
export type Conflict = ReturnType<typeof useConflict>;
