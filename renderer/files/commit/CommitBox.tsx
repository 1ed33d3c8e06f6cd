/*
 * Shows the current branch as a button that opens a commit form, with a menu of further git
 * actions beside it. `useCommits` holds the branch, the message and the stage of the work; this
 * component adds whether the form is open and how the last action ended. Git actions pass through
 * `run`, which awaits the outcome and then opens, closes or leaves the form. While a stage is
 * running, its text takes the place of the outcome and the controls are blocked.
 */
import { useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { Menu } from '../../app/controls/Menu';
import { Popover } from '../../app/controls/Popover';
import { Spinner } from '../../app/controls/Spinner';
import { TextArea } from '../../app/controls/TextArea';
import { showToast } from '../../app/controls/Toasts';
import { counted } from '../../app/format';
import { keysHere } from '../../app/shortcuts';
import type { CommitBoxProps } from '../props';
import { type CommitStage, type Outcome, useCommits } from './useCommits';
import './CommitBox.css';

/**
 * The short words for the button of the branch. They are looked up only while busy, so the empty
 * one for `idle` is not seen. The record type demands a word for each stage.
 */
const BUSY: Readonly<Record<CommitStage, string>> = {
  idle: '',
  drafting: 'Writing…',
  committing: 'Committing…',
  pushing: 'Pushing…',
};
/**
 * The longer sentences for the status line and the tooltip. An idle stage gives '', which
 * `StatusLine` takes as nothing running.
 */
function busyStatus(stage: CommitStage, changes: number, hasUpstream: boolean): string {
  if (stage === 'drafting') return `Reading ${counted(changes, 'file')} to write a message…`;
  if (stage === 'committing') return `Committing ${counted(changes, 'file')}…`;
  if (stage !== 'pushing') return '';
  // Without an upstream the first push also makes the branch known to the remote, so it is called
  // publishing.
  return hasUpstream ? 'Pushing to the remote…' : 'Publishing the branch…';
}

/** The branch of the project, and the way to commit and push all that changed. */
export function CommitBox({ cwd, active, onPopoverChange, onCommitted }: CommitBoxProps) {
  const commits = useCommits(cwd, active, onCommitted);
  const { branch, stage, message } = commits;
  const { current, ahead, changes } = branch;
  const [isOpen, setOpen] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();
  const isBusy = stage !== 'idle';
  // A message of nothing but blanks does not count.
  const canCommit = !isBusy && changes > 0 && message.trim() !== '';
  const status = busyStatus(stage, changes, branch.hasUpstream);

  function show(isShown: boolean) {
    // Opened by hand, the form begins with the hint about the keys and not with an old result.
    if (isShown) setOutcome(undefined);
    setOpen(isShown);
    onPopoverChange?.(isShown);
  }
  /** What went wrong is seen at once, wherever it was started. */
  async function run(act: Promise<Outcome | undefined>, { staysOpen = false, tells = false } = {}) {
    // `run` gets a promise and not a function, so the work has already begun here. The old outcome
    // goes first, so it cannot be taken for the new one.
    setOutcome(undefined);
    const result = await act;
    setOutcome(result);
    if (result?.isProblem) {
      // Not `show(true)`, which would clear the problem that was just set. The parent therefore
      // has to be told here as well.
      setOpen(true);
      onPopoverChange?.(true);
      return;
    }
    // A drafted message leaves the form open to be read and changed. Other successes close it.
    if (!staysOpen) show(false);
    // Work started from the menu has no open form to report in, so a toast tells of it.
    if (tells && result) showToast({ tone: 'success', text: result.text });
  }
  // The condition is checked here too, because the keys in the message field do not pass through
  // the disabled buttons.
  const commit = (withPush: boolean) => canCommit && void run(commits.commit(withPush));

  // With a branch, the first line counts the changes and the second is the folder. Two commits
  // ahead add ' · 2 to push', and none add nothing.
  const tip = current
    ? [
        `${counted(changes, 'change')} on ${current}${ahead > 0 ? ` · ${ahead} to push` : ''}`,
        cwd,
      ].join('\n')
    : 'Nothing to commit or push';
  // Either false or the reason in words, which the button and the menu entries show for being
  // unavailable.
  const nothing = changes === 0 && 'Nothing has changed';
  return (
    <div className="commit-box">
      <Popover
        label="Commit changes"
        open={isOpen}
        onOpenChange={show}
        trigger={
          <Button
            small
            icon="commit"
            className="commit-box-branch"
            title={isBusy ? status : tip}
            busy={isBusy && BUSY[stage]}
            disabled={!isBusy && changes === 0 && ahead === 0}
          >
            <span className="cut">{current || 'Commit or push'}</span>
            {ahead > 0 && (
              <span className="faint" role="img" aria-label={`${ahead} to push`}>
                ↑{ahead}
              </span>
            )}
          </Button>
        }
      >
        <div className="commit-box-form">
          <p className="commit-box-head">
            <b className="cut">{current || 'no branch'}</b>
            <span className="label">{counted(changes, 'file')}</span>
          </p>
          <TextArea
            label="Commit message"
            labelHidden
            autoFocus
            rows={3}
            placeholder={
              stage === 'drafting' ? 'Writing a message…' : 'Commit message — or press Generate'
            }
            disabled={isBusy}
            value={message}
            onChange={commits.setMessage}
            onKeyDown={(event) => {
              // Enter alone stays a new line. With Ctrl or the Command key it commits and pushes,
              // like the primary button.
              if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
              event.preventDefault();
              commit(true);
            }}
          />
          <StatusLine {...{ status, outcome }} />
          <div className="actions">
            <Button
              kind="quiet"
              icon="star"
              title="Write a message from this tree's diff"
              busy={stage === 'drafting' && 'Writing…'}
              unavailable={nothing}
              disabled={isBusy}
              onClick={() => run(commits.draftMessage(), { staysOpen: true })}
            >
              {message.trim() ? 'Rewrite' : 'Generate'}
            </Button>
            <span className="commit-box-gap" />
            <Button
              busy={stage === 'committing' && 'Committing…'}
              disabled={!canCommit}
              onClick={() => commit(false)}
            >
              Commit
            </Button>
            <Button
              kind="primary"
              busy={stage === 'pushing' && 'Pushing…'}
              disabled={!canCommit}
              onClick={() => commit(true)}
            >
              Commit & push
            </Button>
          </div>
        </div>
      </Popover>
      <Menu
        align="end"
        trigger={<IconButton icon="down" label="More git actions" small />}
        onOpenChange={onPopoverChange}
        items={[
          {
            label: 'Commit or push',
            icon: 'commit',
            disabled: isBusy || nothing,
            // Goes through `show`, so the old outcome is cleared and the parent hears of it.
            onSelect: () => show(true),
          },
          {
            label: 'Commit with AI',
            icon: 'star',
            disabled: isBusy || nothing,
            // Does not ask for `canCommit`: the message is still to be written, so an empty one is
            // no obstacle.
            onSelect: () => run(commits.commitWithAi(false), { tells: true }),
          },
          {
            label: 'Commit & push with AI',
            icon: 'star',
            disabled: isBusy || nothing,
            onSelect: () => run(commits.commitWithAi(true), { tells: true }),
          },
          'line',
          {
            label: ahead > 0 ? `Push ${counted(ahead, 'commit')}` : 'Push',
            icon: 'arrow-up',
            disabled: isBusy || (ahead === 0 && 'Nothing to push'),
            // Depends on the commits ahead and not on changed files, so a tree without changes can
            // still be pushed.
            onSelect: () => run(commits.push()),
          },
          { label: 'Create PR', icon: 'pull', onSelect: () => dispatchAppCommand('panel.prs') },
        ]}
      />
    </div>
  );
}

/**
 * Picks one of three lines in a fixed order: running work hides any outcome, then comes a problem,
 * then a success or the hint about the keys.
 */
function StatusLine({ status, outcome }: { status: string; outcome: Outcome | undefined }) {
  if (status)
    return (
      <p className="commit-box-status" role="status">
        <Spinner /> {status}
      </p>
    );
  // A problem has the role `alert`, which screen readers speak at once; the `status` lines wait
  // for a pause.
  if (outcome?.isProblem)
    return (
      <p className="commit-box-status tone" role="alert" data-tone="danger">
        {outcome.text}
      </p>
    );
  return (
    <p className="commit-box-status" role="status">
      {outcome?.text ?? `${keysHere('⌘↵')} commits and pushes`}
    </p>
  );
}
