/*
 * Follows the git status of one folder and runs drafting, commits and pushes on it for a React
 * component. The status comes in through refresh: on activation, at an interval, on file events,
 * after a successful commit and after every push attempt. The actions it returns are put together
 * from commitAll, pushNow and draft, which answer a failure as words instead of throwing it; the
 * actions turn those words into an Outcome. Each of the three sets the stage when it begins, and
 * atRest puts it back to idle when the whole action ends.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { useVisibleInterval } from '../../app/useVisibleInterval';
import { getGitStatusCached } from '../gitStatus';

const POLL_MS = 5000;

export type CommitStage = 'idle' | 'drafting' | 'committing' | 'pushing';

interface Branch {
  readonly current: string;
  readonly ahead: number;
  readonly hasUpstream: boolean;
  readonly changes: number;
}
const UNKNOWN: Branch = { current: '', ahead: 0, hasUpstream: false, changes: 0 };

/** How it went, in a line; a problem is worth showing at once. */
export interface Outcome {
  readonly text: string;
  readonly isProblem: boolean;
}
const note = (text: string): Outcome => ({ text, isProblem: false });
const problem = (text: string): Outcome => ({ text, isProblem: true });

/** The branch of a folder, and the ways to commit and push what changed in it. */
export function useCommits(cwd: string, active: boolean, onCommitted: (() => void) | undefined) {
  const [branch, setBranch] = useState(UNKNOWN);
  const [stage, setStage] = useState<CommitStage>('idle');
  const [message, setMessage] = useState('');

  async function refresh(fresh = false): Promise<void> {
    const answer = await getGitStatusCached(cwd, { fresh });
    if (!answer?.success) return; // what was known stays
    const { current, ahead, tracking, files } = answer.status;
    setBranch({
      current: current ?? '',
      ahead,
      hasUpstream: Boolean(tracking),
      changes: files.length,
    });
  }
  const look = useEffectEvent(() => void refresh());
  useEffect(() => {
    if (active) look();
  }, [active]);
  useVisibleInterval(look, POLL_MS, active);
  useFilesWatcher(active ? cwd : undefined, look);

  /** Everything that changed, also what was not staged. Answers what went wrong. */
  async function commitAll(text: string): Promise<string | undefined> {
    setStage('committing');
    const staged = await ask(bridge.git?.stageAll(cwd), 'Could not stage changes.');
    // Callers test this string for truth, so an empty error would pass for a success; the fixed
    // words prevent that.
    if (!staged.success) return staged.error || 'Could not stage changes.';
    const committed = await ask(bridge.git?.commit(cwd, text), 'Commit failed.');
    if (!committed.success) return committed.error || 'Commit failed.';
    // Asked with `fresh`, since a status from before the commit would still count the committed
    // files in `changes`. It is awaited so that the new branch is set before the owner hears of
    // the commit.
    await refresh(true);
    onCommitted?.();
    return undefined;
  }
  async function pushNow(): Promise<string | undefined> {
    setStage('pushing');
    const answer = await ask(bridge.git?.push(cwd), 'Push failed.');
    // Comes before the answer is judged, so `ahead` and `hasUpstream` are read again after a
    // failed push too.
    await refresh(true);
    return answer.success ? undefined : answer.error || 'Push failed.';
  }
  async function draft(): Promise<{ readonly text: string } | { readonly why: string }> {
    setStage('drafting');
    const answer = await ask(bridge.ai?.generateCommitMessage?.(cwd), '');
    const text = answer.success ? answer.message.trim() : '';
    if (text) return { text };
    const why = answer.success ? '' : answer.error;
    // With the error "offline" this reads "Could not draft a message: offline". An answer of white
    // space alone also ends here, with no reason to give, and the sentence closes with a full
    // stop.
    return { why: `Could not draft a message${why ? `: ${why}` : '.'}` };
  }
  const atRest =
    <Args extends readonly unknown[]>(act: (...args: Args) => Promise<Outcome | undefined>) =>
    async (...args: Args) => {
      try {
        // The `await` matters: without it `finally` would run as soon as the promise exists, and
        // the stage would be idle while the action still works. If the action throws, the stage is
        // reset and the error goes on to the caller.
        return await act(...args);
      } finally {
        setStage('idle');
      }
    };

  return {
    branch,
    stage,
    message,
    setMessage,
    commit: atRest(async (withPush: boolean) => {
      const refused = await commitAll(message.trim());
      if (refused) return problem(refused);
      // Cleared only after the commit went through, so a refused one leaves the message for
      // another try. A push that fails later does not bring it back, because the commit stands.
      setMessage('');
      if (!withPush) return note('Committed.');
      const unpushed = await pushNow();
      if (unpushed) return problem(`Committed, but the push failed: ${unpushed}`);
      return note('Committed and pushed.');
    }),
    commitWithAi: atRest(async (withPush: boolean) => {
      const drafted = await draft();
      if ('why' in drafted) return problem(drafted.why);
      // The draft is committed whole; only the outcome is shortened. "Fix tides\n\nMore words" is
      // reported as "Fix tides".
      const [firstLine] = drafted.text.split('\n');
      const refused = await commitAll(drafted.text);
      if (refused) {
        // So that the words are not lost with the attempt.
        setMessage(drafted.text);
        return problem(refused);
      }
      if (!withPush) return note(`Committed: ${firstLine}`);
      const unpushed = await pushNow();
      if (unpushed) return problem(`Committed "${firstLine}", but the push failed: ${unpushed}`);
      return note(`Committed and pushed: ${firstLine}`);
    }),
    draftMessage: atRest(async () => {
      const drafted = await draft();
      // Nothing was committed or lost here, so a failed draft is a plain note, while in
      // commitWithAi it stops the commit and is a problem.
      if ('why' in drafted) return note(drafted.why);
      setMessage(drafted.text);
      return undefined;
    }),
    push: atRest(async () => {
      const refused = await pushNow();
      return refused ? problem(refused) : note('Pushed.');
    }),
  };
}
