/*
 * Shows the changed files of a ticket beside the diff of one of them, where the user writes
 * comments and sends them. The chosen file and the review belong to the parent: a press on a row
 * or a new comment goes up through a callback and comes back as props. Comments gather over
 * several files, and the bar below the diff sends them. Those that were sent leave the list, the
 * rest stay for another try.
 */
import type { OfficeTicket, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { useCallback, useMemo } from 'react';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { counted } from '../../app/format';
import { openInEditor } from '../../app/windowEvents';
import { ChangedFileRow } from './ChangedFileRow';
import { ReviewCommentBar } from './ReviewCommentBar';
import { ReviewDiff } from './ReviewDiff';
import type { ReviewComment } from './reviewComments';
import { builderOf, hunksOf, type TicketChanges } from './ticketView';

/** What the user has written and sent. It stays while another tab is shown. */
export interface ReviewState {
  /**
   * Sent comments are taken out by object identity, not by id, so a comment must stay the same
   * object from being added until it is sent.
   */
  readonly comments: readonly ReviewComment[];
  /** The names of those who got the last comments. */
  readonly sentTo?: readonly string[];
}

interface TicketChangesTabProps {
  ticket: OfficeTicket;
  parts: readonly OfficeTicket[];
  changes: TicketChanges;
  grant: ProjectGrant | undefined;
  grants: readonly ProjectGrant[];
  people: readonly StaffAgent[];
  /** Who is suggested first. */
  team: readonly StaffAgent[];
  /**
   * A path, or undefined before the first choice.
   */
  chosen: string | undefined;
  onChoose: (path: string) => void;
  review: ReviewState;
  /**
   * Takes a function of the state before, not a finished state, so changes that follow closely on
   * each other do not overwrite one another.
   */
  onReview: (change: (before: ReviewState) => ReviewState) => void;
}

/** Every changed file, with a review of its code. */
export function TicketChangesTab({
  ticket,
  parts,
  changes: { files, added, removed },
  grant,
  grants,
  people,
  team,
  chosen,
  onChoose,
  review: { comments, sentTo },
  onReview,
}: TicketChangesTabProps) {
  const hunks = useMemo(() => hunksOf(ticket, parts), [ticket, parts]);
  // Leaves out sentTo on purpose of the new state: with a new comment the line about the last
  // sending is over. Removing a comment, below, keeps it.
  const onAdd = useCallback(
    (comment: ReviewComment) => onReview((before) => ({ comments: [...before.comments, comment] })),
    [onReview],
  );
  const onRemove = useCallback(
    (id: string) =>
      onReview((before) => ({
        ...before,
        comments: before.comments.filter((comment) => comment.id !== id),
      })),
    [onReview],
  );
  // Falls back to the first file when nothing was chosen or the chosen path is no longer among the
  // changes. It is undefined just when there are no files at all.
  const shown = files.find(({ path }) => path === chosen)?.path ?? files[0]?.path;
  if (shown === undefined) return <p className="ticket-empty">No changes yet.</p>;
  // A file can be in the list without a diff on record; a sentence then takes the place of the
  // diff, while the comment bar stays usable for the other files.
  const diff = hunks.get(shown);
  // The button for the editor needs both a finished ticket and a known project folder.
  const folder = ticket.stage === 'done' ? grant?.path : undefined;
  return (
    <div className="ticket-changes">
      <nav aria-label="Changed files">
        <p className="ticket-files-head label">
          {counted(files.length, 'file')} <Counts {...{ added, removed }} />
        </p>
        <div className="ticket-files">
          {files.map((file) => (
            <ChangedFileRow
              key={file.path}
              file={file}
              current={file.path === shown}
              onClick={() => onChoose(file.path)}
            />
          ))}
        </div>
        {folder && (
          <Button small kind="quiet" onClick={() => openInEditor({ path: folder, files: [shown] })}>
            Open this file in the editor
          </Button>
        )}
      </nav>
      <div className="ticket-diff">
        {diff ? (
          <ReviewDiff
            key={shown}
            file={shown}
            diff={diff}
            {...{ comments, people, team, grants, onAdd, onRemove }}
            fallbackTo={builderOf(shown, ticket, parts)}
          />
        ) : (
          <p className="ticket-empty">
            The diff for this file is not in the record (it was too large to keep).
          </p>
        )}
        <ReviewCommentBar
          {...{ ticket, comments, people }}
          onClear={() => onReview((before) => ({ ...before, comments: [] }))}
          onSent={(names, sent) =>
            onReview((before) => ({
              comments: before.comments.filter((comment) => !sent.includes(comment)),
              sentTo: names,
            }))
          }
        />
        {sentTo && comments.length === 0 && (
          <p className="review-bar label" role="status">
            Sent to {sentTo.join(', ')} — on the board as their work.
          </p>
        )}
      </div>
    </div>
  );
}
