/*
 * Shows one written comment above its text, with the lines it is about, who it is for and a button
 * that removes it. It holds no state: removal goes up to the owner of the comments by id.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { IconButton } from '../../app/controls/IconButton';
import { MentionText } from '../controls/MentionText';
import { MiniAvatar } from '../controls/MiniAvatar';
import type { ReviewComment } from './reviewComments';

interface CommentNoteProps {
  comment: ReviewComment;
  people: readonly StaffAgent[];
  onRemove: (id: string) => void;
}

export function CommentNote({ comment, people, onRemove }: CommentNoteProps) {
  const { id, lines, text, assignee } = comment;
  // Undefined when the comment has no assignee, and also when the assignee is not among `people`.
  // Both cases show the hint to name someone.
  const person = people.find((agent) => agent.id === assignee);
  return (
    <article className="card review-note">
      <header className="label">
        <b>You</b>
        <span>{lines}</span>
        {person ? (
          <>
            <span>for</span>
            <MiniAvatar agent={person} size="sm" />
            <span>{person.name}</span>
          </>
        ) : (
          <span data-tone="warn" className="tone">
            Name someone with @
          </span>
        )}
        <IconButton
          small
          icon="close"
          label="Remove this comment"
          tip="Remove"
          onClick={() => onRemove(id)}
        />
      </header>
      <p dir="auto">
        <MentionText {...{ text, people }} />
      </p>
    </article>
  );
}
