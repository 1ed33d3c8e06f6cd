/*
 * Reads one pull request and its checks through the bridge, shows them, and offers the actions
 * that fit its state. The actions that change something go through one helper, which clears the
 * last message, waits for the answer, and on success raises a counter that makes the effect read
 * everything again. So the page shows what the provider says after an action, not a guess made
 * here. The diff stays out of that cycle: it is fetched when asked for and kept in its own state.
 */
import type {
  PullRequestCheck,
  PullRequestDetails,
  Result,
  ReviewEvent,
} from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Checkbox } from '../../app/controls/Checkbox';
import { Counts } from '../../app/controls/Counts';
import { Dot } from '../../app/controls/Dot';
import { Group } from '../../app/controls/Group';
import { Loading } from '../../app/controls/Loading';
import { Row } from '../../app/controls/Row';
import { Select } from '../../app/controls/Select';
import { TextArea } from '../../app/controls/TextArea';
import { PullRequestState } from './PullRequestState';
import { isOpen, prDiffLines, safeHttpsUrl } from './pullRequests';

interface PullRequestDetailProps {
  cwd: string;
  number: number;
  onBack: () => void;
  onOpenUrl: (url: string) => void;
}
type MergeMethod = 'squash' | 'merge' | 'rebase';
const METHODS = [
  { value: 'squash', label: 'Squash and merge' },
  { value: 'merge', label: 'Merge commit' },
  { value: 'rebase', label: 'Rebase and merge' },
] as const;

/**
 * Stands in twice: as the fallback handed to the request, and when a failed answer carries an
 * empty error text.
 */
const UNREADABLE = 'Could not load this pull request.';
/**
 * Ends of a check that are painted as danger. Any other word except "success", such as one for a
 * check still running, gets no tone.
 */
const BAD_ENDS: readonly string[] = ['failure', 'cancelled', 'timed_out'];

/** One pull request: what it changes, what its checks say, and what can be done about it. */
export function PullRequestDetail({ cwd, number, onBack, onOpenUrl }: PullRequestDetailProps) {
  // Undefined until the first read succeeds. A later read that fails leaves the old value, so the
  // page stays up with the error below it instead of falling back to the loading line.
  const [details, setDetails] = useState<PullRequestDetails>();
  const [checks, setChecks] = useState<readonly PullRequestCheck[]>([]);
  // Undefined means nobody has asked yet, which is what keeps the "Show diff" button there. An
  // empty string counts as loaded, so the tests below compare with undefined and not for truth.
  const [diff, setDiff] = useState<string>();
  const [error, setError] = useState<string>();
  const [note, setNote] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const [comment, setComment] = useState('');
  const [method, setMethod] = useState<MergeMethod>('squash');
  const [deletesBranch, setDeletesBranch] = useState(true);
  // True between the first and the second click on the merge button.
  const [isArmed, setArmed] = useState(false);
  // Its value means nothing; a change of it makes the effect below read again.
  const [reads, setReads] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every action is followed by another look
  useEffect(() => {
    // Used as a flag for this run of the effect. The signal is not handed to the requests, so they
    // run to their end and their answers are dropped.
    const visit = new AbortController();
    void Promise.all([
      ask(bridge.scm?.getPRDetails(cwd, number), UNREADABLE),
      ask(bridge.scm?.getPRChecks(cwd, number), ''),
    ]).then(([found, checked]) => {
      // Without this, a slow answer for the previous pull request could overwrite the one now
      // shown.
      if (visit.signal.aborted) return;
      // Missing details are an error and end the read here. Missing checks are not: they become an
      // empty list, and the "Checks" group is left out.
      if (!found.success) return setError(found.error || UNREADABLE);
      setDetails(found.details);
      setChecks(checked.success ? checked.checks : []);
    });
    return () => visit.abort();
  }, [cwd, number, reads]);

  // The call has already been started by whoever passes it in; this waits for it and keeps the
  // state around it. It is undefined when the bridge has no source control part, and that goes
  // through the same path. The result tells the caller whether the action went through.
  async function run(label: string, call: Promise<Result> | undefined): Promise<boolean> {
    setBusy(true);
    setNote(undefined);
    setError(undefined);
    const answer = await ask<object>(call, `${label} failed.`);
    setBusy(false);
    if (!answer.success) {
      setError(answer.error || `${label} failed.`);
      return false;
    }
    setNote(`${label} done.`);
    // Counts from the current value, not from the one this closure saw when the action began, as
    // renders may have happened during the wait.
    setReads((now) => now + 1);
    return true;
  }
  // The typed text is cleared after a success alone, so a failed comment or review can be sent
  // again without retyping.
  const say = async (label: string, call: Promise<Result> | undefined) => {
    if (await run(label, call)) setComment('');
  };
  // A comment of blanks counts as none: it disables "Comment", while a review is still sent, with
  // undefined in place of its text.
  const text = comment.trim();
  const review = (event: ReviewEvent, label: string) =>
    say(label, bridge.scm?.submitReview(cwd, number, event, text || undefined));

  async function showDiff() {
    // A failure is put where the diff would be, not into the page's error, so it also takes the
    // button away.
    const answer = await ask(bridge.scm?.getPRDiff(cwd, number), '');
    setDiff(
      answer.success ? answer.diff : `Could not load the diff: ${answer.error || 'unknown error'}`,
    );
  }
  function merge() {
    // Here isArmed is still the value of this render. The first click sees false, arms the button
    // and sends nothing; the second sees true, disarms it and merges.
    setArmed(!isArmed);
    if (isArmed) void run('Merge', bridge.scm?.mergePR(cwd, number, method, deletesBranch));
  }

  // Undefined before the details arrive, and for an address that is not plain https; the "Open on
  // site" button is then left out.
  const url = safeHttpsUrl(details?.url);
  // Built once and placed in one of two spots: instead of the loading line while there are no
  // details, or at the end of the page once there are.
  const problem = error && (
    <p className="tone" role="alert" data-tone="danger">
      {error}
    </p>
  );
  return (
    <div className="pulls-page">
      <div className="actions">
        <Button small kind="quiet" icon="left" onClick={onBack}>
          Back
        </Button>
        <span className="pulls-gap" />
        {url && (
          <Button small kind="quiet" icon="external" onClick={() => onOpenUrl(url)}>
            Open on site
          </Button>
        )}
      </div>
      {!details && (problem || <Loading>Loading #{number}…</Loading>)}
      {details && (
        <>
          <h3 className="title">
            #{details.number} {details.title}
          </h3>
          <p className="pulls-meta">
            <PullRequestState pull={details} />
            <span>
              {details.author?.login} wants <code>{details.headRefName}</code> →{' '}
              <code>{details.baseRefName}</code>
            </span>
            {typeof details.additions === 'number' && (
              <Counts added={details.additions} removed={details.deletions} />
            )}
            {details.reviewDecision && (
              <span>{details.reviewDecision.replaceAll('_', ' ').toLowerCase()}</span>
            )}
          </p>
          <p className="pulls-body">{details.body?.trim() || 'No description.'}</p>
          {checks.length > 0 && (
            <div>
              <Group title="Checks" />
              {checks.map((check) => (
                <Check key={check.name} check={check} />
              ))}
            </div>
          )}
          <div>
            <Group
              title="Changes"
              end={
                diff === undefined && (
                  <Button small kind="quiet" onClick={showDiff}>
                    Show diff
                  </Button>
                )
              }
            />
            {diff !== undefined && <PullRequestDiff diff={diff} />}
          </div>
          {isOpen(details) && (
            <>
              <TextArea
                label="Comment"
                labelHidden
                placeholder="Leave a comment"
                rows={3}
                value={comment}
                onChange={setComment}
              />
              <div className="actions">
                <Button
                  disabled={isBusy || !text}
                  onClick={() => say('Comment', bridge.scm?.addComment(cwd, number, text))}
                >
                  Comment
                </Button>
                <Button disabled={isBusy} onClick={() => review('APPROVE', 'Approval')}>
                  Approve
                </Button>
                <Button
                  disabled={isBusy}
                  onClick={() => review('REQUEST_CHANGES', 'Change request')}
                >
                  Request changes
                </Button>
              </div>
              <div className="actions">
                <Button
                  kind="quiet"
                  disabled={isBusy}
                  onClick={() => run('Checkout', bridge.scm?.checkoutPRBranch(cwd, number))}
                >
                  Check out branch
                </Button>
                <Button
                  kind="quiet"
                  disabled={isBusy}
                  onClick={() => run('Close', bridge.scm?.closePR(cwd, number))}
                >
                  Close
                </Button>
              </div>
              <div className="actions">
                <Select
                  label="How to merge"
                  labelHidden
                  options={METHODS}
                  value={method}
                  onChange={(next) => {
                    // The question on the armed button was asked for the other method, so a new
                    // choice has to be confirmed afresh.
                    setArmed(false);
                    setMethod(next);
                  }}
                />
                <Checkbox
                  label="Delete branch"
                  checked={deletesBranch}
                  onChange={setDeletesBranch}
                />
                <Button
                  kind={isArmed ? 'primary' : 'plain'}
                  disabled={isBusy || details.isDraft}
                  onClick={merge}
                >
                  {isArmed ? `Merge into ${details.baseRefName}?` : 'Merge'}
                </Button>
              </div>
            </>
          )}
          {!isOpen(details) && !details.mergedAt && (
            <div className="actions">
              <Button
                disabled={isBusy}
                onClick={() => run('Reopen', bridge.scm?.reopenPR(cwd, number))}
              >
                Reopen
              </Button>
            </div>
          )}
          {note && <p role="status">{note}</p>}
          {problem}
        </>
      )}
    </div>
  );
}

function Check({ check: { name, status, conclusion } }: { check: PullRequestCheck }) {
  // A check without a conclusion yet is described by its status.
  const word = conclusion || status;
  // So "success" is green, "timed_out" is danger, and "skipped" stays plain.
  const tone = word === 'success' ? 'success' : BAD_ENDS.includes(word) ? 'danger' : undefined;
  return <Row lead={<Dot tone={tone} label={word} />} title={name} end={word} />;
}

function PullRequestDiff({ diff }: { diff: string }) {
  const { lines, isCut } = prDiffLines(diff);
  return (
    <div className="diff pulls-diff">
      <div>
        {lines.map(({ text, kind }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
          <div key={place} className="diff-row" data-kind={kind}>
            {text || ' '}
          </div>
        ))}
        {isCut && (
          <div className="diff-row" data-kind="hunk">
            … the rest of the diff is on the provider's page
          </div>
        )}
      </div>
    </div>
  );
}
