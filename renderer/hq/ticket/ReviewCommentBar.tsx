/*
 * Sums up the comments on a ticket's code and sends them, grouped by the person they are for.
 * `send` walks through the groups and `sendGroup` picks the channel for each: a message to an
 * assistant, a change request on the waiting ticket, or a new ticket. The groups that got through
 * go to `onSent`. The comments themselves belong to the parent, so this bar never removes them
 * itself.
 */
import type { OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { counted } from '../../app/format';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import {
  type CommentGroup,
  firstWords,
  groupComments,
  listComments,
  type ReviewComment,
  reviewMessage,
  reviewTitle,
} from './reviewComments';

interface ReviewCommentBarProps {
  ticket: OfficeTicket;
  comments: readonly ReviewComment[];
  people: readonly StaffAgent[];
  /** The comments that have reached someone, and the names of those people. */
  onSent: (names: readonly string[], sent: readonly ReviewComment[]) => void;
  onClear: () => void;
}

/** Answers why it was not sent; an empty text when the company's error line says it. */
async function sendGroup(
  ticket: OfficeTicket,
  { person, comments }: CommentGroup,
  isChange: boolean,
): Promise<string | undefined> {
  const { id, key, title, projectId } = ticket.ref;
  // An assistant gets a chat message whatever `isChange` says, since they are not counted when it
  // is worked out.
  if (person.position === 'assistant') {
    const about = `About ${key} (${title}) — I left these comments on its code for you.`;
    const isSent = await hqActions.talkTo(person.id, `${about}\n\n${listComments(comments)}`);
    // Undefined means sent. The empty text is still a failure, so callers must compare with
    // undefined and not test for truth.
    return isSent ? undefined : '';
  }
  const message = reviewMessage(ticket, comments);
  if (isChange) {
    const words = firstWords(comments);
    return (await hqActions.requestChanges(id, message, person.id, words)) ? undefined : '';
  }
  // A separate ticket for this person alone. Its description ends with the key and title of the
  // reviewed ticket, so the new one can be traced back to it.
  const answer = await hqActions.createTicket({
    projectId,
    title: reviewTitle(key, comments),
    description: `${message}\n\nFollows ${key} (${title}).`,
    direct: person.id,
  });
  return answer.success ? undefined : answer.error;
}

/** Sends the comments on a ticket's code to the people who should act on them. */
export function ReviewCommentBar({
  ticket,
  comments,
  people,
  onSent,
  onClear,
}: ReviewCommentBarProps) {
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState('');
  // Stays below the state hooks, which have to run on every render, even with no comments.
  if (comments.length === 0) return null;
  const { groups, forNobody } = groupComments(comments, people);

  async function send() {
    setSending(true);
    setError('');
    // Assistants only get a message, so they do not count as builders. One assistant and one
    // developer on a waiting ticket still make a change request.
    const others = groups.filter(({ person }) => person.position !== 'assistant');
    // One person can build on the waiting change. Several would get in each other's way.
    const isChange = ticket.stage === 'awaiting-approval' && others.length === 1;
    const sent: CommentGroup[] = [];
    // One group at a time: each is awaited before the next starts, and a group that answers with a
    // failure does not stop those after it.
    for (const group of groups) {
      const failed = await sendGroup(ticket, group, isChange);
      if (failed === undefined) sent.push(group);
      else setError(`${group.person.name} did not get the comments. ${failed}`.trim());
    }
    setSending(false);
    // Reports only the groups that arrived. If one of two fails, the parent hears of the other
    // alone and can keep the rest.
    if (sent.length > 0)
      onSent(
        sent.map(({ person }) => person.name),
        sent.flatMap((group) => group.comments),
      );
  }

  // False without groups, which React draws as nothing, so the button then reads just "Send". One
  // group gives the person's name, three give "3 people".
  const to =
    groups.length > 0 &&
    ` to ${groups.length === 1 ? groups[0]?.person.name : `${groups.length} people`}`;
  return (
    <footer className="review-bar label">
      <span>{counted(comments.length, 'comment')}</span>
      {groups.map((group) => (
        <span key={group.person.id} className="chip">
          <MiniAvatar agent={group.person} size="sm" />
          {group.person.name} {group.comments.length}
        </span>
      ))}
      {forNobody > 0 && (
        <span className="tone" data-tone="warn">
          {forNobody} for nobody — @name someone
        </span>
      )}
      {error && (
        <span className="tone" data-tone="danger" role="alert">
          {error}
        </span>
      )}
      <span className="review-bar-end">
        <Button small kind="quiet" disabled={isSending} onClick={onClear}>
          Discard
        </Button>
        <Button
          small
          kind="primary"
          busy={isSending && 'Sending…'}
          disabled={groups.length === 0 || forNobody > 0}
          onClick={() => void send()}
        >
          Send{to}
        </Button>
      </span>
    </footer>
  );
}
