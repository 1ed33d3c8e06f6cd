/*
 * Shows the operation under way, how many files still conflict, and the buttons that lead on.
 * While `conflicts` is above 0 the main button hands over to `onResolveNext`; at 0 it becomes
 * Continue. Continue and a confirmed Abort both go through `run`, which sets `busy` and `error`
 * and has the merge state read again on success. The banner keeps no copy of that state and shows
 * what it is given in `merge`.
 */
import { useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Icon } from '../../app/controls/Icon';
import { counted } from '../../app/format';
import { InlineQuestion } from '../review/InlineQuestion';
import { mergeSides, operationWord } from './mergeSides';
import { type RepositoryMerge, refreshMergeStateNow } from './mergeState';
import './MergeBanner.css';

interface MergeBannerProps {
  cwd: string;
  merge: RepositoryMerge;
  conflicts: number;
  onResolveNext: () => void;
}

/** Says which merge, rebase or pick is under way, and leads to its end. */
export function MergeBanner({ cwd, merge, conflicts, onResolveNext }: MergeBannerProps) {
  // Names the call in flight, so that only its own button shows progress; undefined means idle.
  const [busy, setBusy] = useState<'continue' | 'abort'>();
  const [error, setError] = useState<string>();
  // While true, the inline question replaces the whole row of buttons, so Continue cannot be
  // pressed while Abort awaits its answer.
  const [isAsking, setAsking] = useState(false);
  const { summary, note } = mergeSides(merge);
  const word = operationWord(merge.state);

  // Runs one git call at a time and ignores a press while another is pending. The question is
  // closed whether the call succeeds or fails, which brings the buttons back beneath any error.
  async function run(what: 'continue' | 'abort') {
    if (busy) return;
    setBusy(what);
    setError(undefined);
    const call = what === 'continue' ? bridge.git?.continueMerge(cwd) : bridge.git?.abortMerge(cwd);
    // The same sentence serves twice: `ask` gets it as its message, and it stands in below when a
    // failed answer carries no error text.
    const answer = await ask<object>(call, `git could not ${what}.`);
    setBusy(undefined);
    setAsking(false);
    if (answer.success) await refreshMergeStateNow(cwd);
    else setError(answer.error || `git could not ${what}.`);
  }

  return (
    <section className="merge-banner" aria-label={`${word} in progress`}>
      <p className="merge-banner-summary">
        <Icon name="branch" />
        <b className="cut" title={summary}>
          {summary}
        </b>
      </p>
      {note && <p className="label">{note}</p>}
      {error && (
        <p className="tone" role="alert" data-tone="danger">
          {error}
        </p>
      )}
      {isAsking ? (
        <InlineQuestion
          label={`Abort the ${word}`}
          action="Abort"
          busy={busy === 'abort' && 'Aborting…'}
          onConfirm={() => run('abort')}
          onCancel={() => setAsking(false)}
        >
          Abort the {word}? Every resolution so far is lost.
        </InlineQuestion>
      ) : (
        <div className="actions">
          <span className="label">
            {conflicts > 0
              ? `${counted(conflicts, 'file')} to resolve`
              : 'Every conflict is resolved'}
          </span>
          <span className="merge-banner-gap" />
          <Button small kind="quiet" disabled={Boolean(busy)} onClick={() => setAsking(true)}>
            Abort…
          </Button>
          {conflicts > 0 ? (
            <Button small kind="primary" onClick={onResolveNext}>
              Resolve next
            </Button>
          ) : (
            <Button
              small
              kind="primary"
              busy={busy === 'continue' && 'Continuing…'}
              onClick={() => run('continue')}
            >
              Continue {word}
            </Button>
          )}
        </div>
      )}
    </section>
  );
}
