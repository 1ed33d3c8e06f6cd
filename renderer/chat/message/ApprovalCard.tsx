/*
 * Shows a proposed change or a requested action and takes the user's answer to it. ApprovalCard
 * chooses between the two, and an action that is still proposed comes before the files of a
 * proposal. It also holds the set of files left out: ProposalFiles reads that set and reports its
 * checkboxes back through onToggle, and the ids that remain go out with the approving callbacks. A
 * patch and the new content of a file both become a FileDiffState, which Changes draws. The card
 * alters no file itself; the answer leaves through the callbacks in its props.
 */
import { type ProposalFile, type RequestedAction, splitPatchByFile } from '@brenvik/shared-types';
import { useId, useMemo, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Checkbox } from '../../app/controls/Checkbox';
import { Chip } from '../../app/controls/Chip';
import { Counts } from '../../app/controls/Counts';
import { Lamp } from '../../app/controls/Dot';
import { Caret } from '../../app/controls/Icon';
import { basename } from '../../app/format';
import type { FileDiffState } from '../../files/review/fileDiff';
import { InlineDiff } from '../../files/review/InlineDiff';
import type { ChatMessageRecord } from '../chatMessage';
import './ApprovalCard.css';
import { reviewContent, reviewPatch } from '../../files/review/reviewPatch';
import { FilePath } from './FilePath';
import type { ApprovalCardProps } from './props';

/** A change waits for the user's word. Each message gets a card of its own, so a new one starts with all files. */
export function ApprovalCard(props: ApprovalCardProps) {
  const { pending, branch, approvalInFlight, onReject, onApprove, onAlwaysAllow } = props;
  const { id, proposal, requestedAction } = pending;
  const titleId = useId();
  // Holds the files that are out rather than those that are in, so the empty set means that all
  // are chosen.
  const [leftOut, setLeftOut] = useState<ReadonlySet<string>>(new Set());
  // An action with another status than proposed is passed over, and the card then shows the files
  // of the proposal.
  const action = requestedAction?.status === 'proposed' ? requestedAction : undefined;
  const files = action ? [] : (proposal?.files ?? []);
  const chosen = files.filter((file) => !leftOut.has(file.id));
  const isLive = proposal?.live !== undefined;
  const isPart = chosen.length < files.length;
  // An action has no files to choose from, so its callbacks get undefined. For a proposal the ids
  // are passed even when all files are chosen.
  const chosenIds = action ? undefined : chosen.map((file) => file.id);
  // A proposal with no file chosen can't be approved, which also holds for one that lists no
  // files. Reject depends on approvalInFlight alone, so it stays open in that case.
  const isBlocked = approvalInFlight || (!action && chosen.length === 0);

  function toggle(fileId: string, isIn: boolean) {
    // React compares state by identity: changing the old set in place would leave the card
    // undrawn, so a copy is changed.
    const next = new Set(leftOut);
    if (isIn) next.delete(fileId);
    else next.add(fileId);
    setLeftOut(next);
  }

  return (
    <section
      className="card card-you approval"
      aria-labelledby={titleId}
      aria-busy={approvalInFlight || undefined}
    >
      <header>
        <Lamp />
        <h3 id={titleId}>{approvalTitle(pending)}</h3>
        <span className="label cut">Review change{branch && ` · ${branch}`}</span>
      </header>
      <div className="card-body">
        {action ? (
          <ActionDetails action={action} />
        ) : (
          <ProposalFiles
            files={files}
            patch={proposal?.patch ?? ''}
            leftOut={leftOut}
            onToggle={toggle}
          />
        )}
      </div>
      <footer>
        <p>{footNote(approvalInFlight, isLive)}</p>
        <div className="approval-actions">
          <Button kind="quiet" disabled={approvalInFlight} onClick={() => onReject(id)}>
            Reject
          </Button>
          <Button
            disabled={isBlocked}
            title={`Keep ${isPart ? 'the selected files' : 'this change'}, then stop asking in this chat`}
            onClick={() => onAlwaysAllow(chosenIds, id)}
          >
            Always allow in this chat
          </Button>
          <Button
            kind="primary"
            disabled={isBlocked}
            busy={approvalInFlight && (isLive ? 'Settling…' : 'Applying…')}
            onClick={() => onApprove(chosenIds, id)}
          >
            {action
              ? 'Approve'
              : approveLabel(isLive, isPart && chosen.length > 0, chosen.length, files.length)}
          </Button>
        </div>
      </footer>
    </section>
  );
}

/**
 * The caller passes isPart as false when no file is chosen, so the disabled button keeps its full
 * wording instead of "Apply 0 of 3". With two of three files chosen it reads "Apply 2 of 3", or
 * "Keep 2 of 3" for a live proposal.
 */
function approveLabel(isLive: boolean, isPart: boolean, chosen: number, all: number): string {
  if (isPart) return `${isLive ? 'Keep' : 'Apply'} ${chosen} of ${all}`;
  return isLive ? 'Keep changes' : 'Approve & apply';
}

function footNote(isInFlight: boolean, isLive: boolean): string {
  if (isInFlight)
    return isLive ? 'Settling the files…' : 'Applying and verifying the approved files…';
  return isLive
    ? 'Already in your project. Reject puts every file back as it was.'
    : 'Nothing changes until you approve.';
}

/**
 * Gives the heading that also names the card for screen readers. Only a proposed deletion has
 * wording of its own; another action falls through to the proposal, and without one it reads
 * "Apply this change?".
 */
export function approvalTitle({ requestedAction, proposal }: ChatMessageRecord): string {
  if (requestedAction?.status === 'proposed' && requestedAction.kind === 'delete') {
    const name = basename(requestedAction.targetPath) || 'this file';
    if (requestedAction.mode === 'file') return `Delete ${name}?`;
    return ['Remove line', requestedAction.lineNumber, 'from', `${name}?`]
      .filter((word) => word !== undefined)
      .join(' ');
  }
  const verb = proposal?.live ? 'Keep' : 'Apply';
  const [file, ...others] = proposal?.files ?? [];
  if (!file) return `${verb} this change?`;
  if (others.length > 0) return `${verb} changes to ${others.length + 1} files?`;
  // A file with 3 lines added and none removed gives "Apply additions to a.ts?". With lines on
  // both sides the word is "changes".
  const lines = file.removed === 0 ? 'additions' : file.added === 0 ? 'removals' : 'changes';
  return `${verb} ${lines} to ${basename(file.path)}?`;
}

interface ProposalFilesProps {
  files: readonly ProposalFile[];
  patch: string;
  leftOut: ReadonlySet<string>;
  /**
   * isIn is the new state of the checkbox: true takes the file back in, false leaves it out.
   */
  onToggle: (fileId: string, isIn: boolean) => void;
}

function ProposalFiles({ files, patch, leftOut, onToggle }: ProposalFilesProps) {
  // One id is held, so opening a file closes the one that was open. A single file starts open, as
  // there is nothing to choose between; this is decided at mount and not again when files change.
  const [openId, setOpenId] = useState(files.length === 1 ? files[0]?.id : undefined);
  // The sections are looked up by path below, so a path in files must match the one in the patch.
  // A file without a section gets an empty string.
  const sections = useMemo(() => splitPatchByFile(patch), [patch]);
  return files.map(({ id, path, added, removed }) => (
    <div key={id} className="approval-file" data-out={leftOut.has(id) || undefined}>
      <div className="row">
        {files.length > 1 && (
          <Checkbox
            label={`Include ${path}`}
            labelHidden
            checked={!leftOut.has(id)}
            onChange={(isIn) => onToggle(id, isIn)}
          />
        )}
        <button
          type="button"
          className="row-title"
          title={path}
          aria-expanded={openId === id}
          onClick={() => setOpenId(openId === id ? undefined : id)}
        >
          <FilePath path={path} />
        </button>
        <Caret />
        <span className="row-end">
          <Counts {...{ added, removed }} />
        </span>
      </div>
      {openId === id && <FileChanges path={path} section={sections.get(path) ?? ''} />}
    </div>
  ));
}

/**
 * Mounted only while its file is open, so the section of a closed file is not parsed. Closing the
 * file also drops the state in Changes, and it opens shortened again.
 */
function FileChanges({ path, section }: { path: string; section: string }) {
  const diff = useMemo(() => reviewPatch(section), [section]);
  return <Changes path={path} diff={diff} />;
}

function Changes({ path, diff }: { path: string; diff: FileDiffState }) {
  // Goes from false to true and not back; a new mount starts over.
  const [isWhole, setWhole] = useState(false);
  return (
    <section className="approval-diff" aria-label={`Changes to ${path}`}>
      <InlineDiff diff={diff} isWhole={isWhole} onShowAll={() => setWhole(true)} />
    </section>
  );
}

function ActionDetails({ action }: { action: RequestedAction }) {
  const { kind, mode, summary, targetPath, lineNumber, files } = action;
  const [isShown, setShown] = useState(true);
  // Only the first file of a write is shown. For other kinds content stays undefined, and the diff
  // below is then built from an empty string but not drawn, because hooks have to run on each
  // render.
  const content = kind === 'file-write' ? files?.[0]?.content : undefined;
  const diff = useMemo(() => reviewContent(content ?? ''), [content]);
  const tag =
    kind !== 'delete' ? 'replace content' : mode === 'file' ? 'delete file' : `line ${lineNumber}`;
  return (
    <>
      <p className="approval-summary">{summary}</p>
      <div className="row">
        <span className="row-title" title={targetPath}>
          <FilePath path={targetPath} />
        </span>
        <span className="row-end">
          <Chip>{tag}</Chip>
          {kind === 'file-write' && (
            <Button small kind="quiet" aria-expanded={isShown} onClick={() => setShown(!isShown)}>
              {isShown ? 'Hide diff' : 'Show diff'}
            </Button>
          )}
        </span>
      </div>
      {isShown && content && <Changes path={targetPath} diff={diff} />}
    </>
  );
}
