/*
 * Draws the form in which a comment on picked lines is written, and says while the user types who
 * it will go to. The text lives in the parent: each edit goes up through `onEntry` and comes back
 * as `entry`. The addressee is worked out again from that text on every render, so the footer
 * follows the typing.
 */
import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import type { KeyboardEvent } from 'react';
import { Button } from '../../app/controls/Button';
import { Keys } from '../../app/controls/Keys';
import { basename } from '../../app/format';
import { MentionInput } from '../controls/MentionInput';
import { firstMentioned } from './reviewComments';

interface CommentBoxProps {
  file: string;
  /** "lines 12–15". */
  lines: string;
  people: readonly StaffAgent[];
  team: readonly StaffAgent[];
  grants: readonly ProjectGrant[];
  fallbackTo: string | undefined;
  /**
   * Held by the parent, so the text outlives this box when it is taken away during a drag.
   */
  entry: string;
  onEntry: (text: string) => void;
  onAdd: () => void;
  onCancel: () => void;
}

/**
 * One shared array, so the input gets the same reference on every render. It offers no projects,
 * while `grants` still count when the mention is looked up.
 */
const NO_PROJECTS: readonly ProjectGrant[] = [];

export function CommentBox({
  file,
  lines,
  people,
  team,
  grants,
  fallbackTo,
  entry,
  onEntry,
  onAdd,
  onCancel,
}: CommentBoxProps) {
  // A person named in the text wins over `fallbackTo`. `ReviewDiff` picks the assignee by the same
  // rule when the comment is added, so the two must change together.
  const mentioned = firstMentioned(entry, people, grants);
  const target = people.find(({ id }) => id === (mentioned ?? fallbackTo));
  // The assistant is tested first, because the wording for a message holds whether they were named
  // or are the fallback.
  const why =
    target?.position === 'assistant'
      ? ' (as a message)'
      : target && !mentioned
        ? ' (built this file)'
        : '';
  function leave(event: KeyboardEvent) {
    // While an input method is composing, Escape belongs to it and must not throw the comment
    // away.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    // Keeps the same Escape from also reaching key handlers further up.
    event.stopPropagation();
    onCancel();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape leaves the box from each of its controls
    <div className="card review-comment" onKeyDown={leave}>
      <header className="label">
        <b>{lines.charAt(0).toUpperCase() + lines.slice(1)}</b>
        {basename(file)}
      </header>
      <MentionInput
        multiline
        autoFocus
        ariaLabel="Your comment"
        placeholder="Leave a comment — what should change here?"
        agents={people}
        projects={NO_PROJECTS}
        featured={{ ids: team.map(({ id }) => id), note: 'on this ticket' }}
        value={entry}
        onChange={onEntry}
        onSubmit={onAdd}
      />
      <footer className="label">
        <span>
          {target ? (
            <>
              For <b>{target.name}</b>
              {why} ·{' '}
            </>
          ) : (
            'For nobody yet — '
          )}
          <kbd>@</kbd> to name someone · <Keys>⌘↵</Keys> to add
        </span>
        <Button small kind="quiet" onClick={onCancel}>
          Cancel
        </Button>
        <Button small kind="primary" disabled={!entry.trim()} onClick={onAdd}>
          Add comment
        </Button>
      </footer>
    </div>
  );
}
