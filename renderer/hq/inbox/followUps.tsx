import type { InboxItem } from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import { hqActions } from '../store/hqActions';
import './followUps.css';

/** Files the task of an item once more. Only work for a project has one. */
export const DoItAgainButton = ({ item: { projectId, task } }: { item: InboxItem }) =>
  projectId && task ? (
    <Button
      onClick={() =>
        hqActions.openTicket(projectId, { title: task.title, description: task.description })
      }
    >
      Do it again
    </Button>
  ) : null;

interface IdeaListProps {
  ideas: NonNullable<InboxItem['ideas']>;
  projectId: string;
}

/** Each idea can become a ticket. */
export const IdeaList = ({ ideas, projectId }: IdeaListProps) => (
  <ul className="idea-list" aria-label="Ideas">
    {ideas.map(({ id, title, detail }) => (
      <li key={id}>
        <div>
          <b>{title}</b>
          <p className="soft">{detail}</p>
        </div>
        <Button
          small
          aria-label={`Do this: ${title}`}
          onClick={() => hqActions.openTicket(projectId, { title, description: detail })}
        >
          Do this
        </Button>
      </li>
    ))}
  </ul>
);

interface ConflictNoticeProps {
  ticketId: string | undefined;
  text: string;
}

/** The team works from what is committed, so this is the user's to mend. */
const IS_UNCOMMITTED = /^Your project has changed: .* not committed/;

/** A change that no longer fits the project. The team that has made it can bring it up to date. */
export const ConflictNotice = ({ ticketId, text }: ConflictNoticeProps) => (
  <Notice
    tone="warn"
    className="conflict-notice"
    action={
      ticketId &&
      !IS_UNCOMMITTED.test(text) && (
        <Button kind="primary" small onClick={() => hqActions.syncTicket(ticketId)}>
          Have the team bring it up to date
        </Button>
      )
    }
  >
    {text || 'The change no longer fits the project.'}
  </Notice>
);
