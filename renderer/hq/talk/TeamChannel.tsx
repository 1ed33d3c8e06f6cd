/*
 * Shows the messages of the whole company and a form to write to them. A written text goes to the
 * first agent it mentions, or else to everyone, and the list jumps to its end once the text is
 * sent. Senders and recipients are looked up in the roster by id, with fixed words for the ids
 * that are no agents. A message that the user wrote about a project also offers to open the ticket
 * dialog, filled in from its text.
 */
import {
  type CrewMessage,
  findMentions,
  type ProjectGrant,
  type StaffAgent,
} from '@brenvik/shared-types';
import { memo, useMemo } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Markdown } from '../../app/markdown/Markdown';
import { useFollow } from '../../app/useFollow';
import { EmptyNote } from '../controls/EmptyNote';
import { MiniAvatar } from '../controls/MiniAvatar';
import { useDrawnFrom } from '../controls/useDrawnFrom';
import { hqActions } from '../store/hqActions';
import { officeTime } from '../store/labels';
import './composer.css';
import { CREW_KIND_LABELS } from './crewKindLabels';
import { MessageForm } from './MessageForm';
import './TeamChannel.css';
import { useComposer } from './useComposer';

interface TeamChannelProps {
  isOnTop: boolean;
  roster: readonly StaffAgent[];
  messages: readonly CrewMessage[];
  grants: readonly ProjectGrant[];
}

const keyOf = ({ id }: CrewMessage) => id;

/** What everyone in the company says to each other, and where the user writes to all of them. */
export function TeamChannel({ isOnTop, roster, messages, grants }: TeamChannelProps) {
  const { area, content, isFollowing, jumpToEnd } = useFollow(messages.length === 0);
  // Index of the first message to draw; those before it are left out of the page.
  const from = useDrawnFrom({ area, content, items: messages, keyOf, isFollowing });
  // Kept until the roster changes, as this component also renders again while the user types.
  const names = useMemo(() => new Map(roster.map((agent) => [agent.id, agent])), [roster]);
  const { form, text, setText, canSend, submit } = useComposer({
    to: 'all',
    isOnTop,
    send: (body) => {
      // A text that names two agents goes to the first alone, and its body keeps both mentions.
      // Without a mention of an agent, it goes to "all".
      const [first] = findMentions(body, roster, grants).agents;
      return hqActions.post(first?.id ?? 'all', body);
    },
  });
  async function send() {
    // After a failed send, the reader stays where they were in the list.
    if (await submit()) jumpToEnd();
  }
  const firstName = roster[0]?.name.split(' ', 1)[0] || 'name';

  return (
    <div className="team-channel">
      {messages.length === 0 ? (
        <div className="talk-scroll">
          <EmptyNote>Quiet so far — the team talks here as it works.</EmptyNote>
        </div>
      ) : (
        <div ref={area} className="talk-scroll">
          <div ref={content} className="team-messages" role="log" aria-label="Team chat">
            {messages.slice(from).map((message) => (
              <TeamMessage
                key={message.id}
                message={message}
                sender={names.get(message.from)}
                recipient={names.get(message.to)}
              />
            ))}
          </div>
        </div>
      )}
      <MessageForm
        className="talk-composer"
        {...{ form, text, setText, canSend, send }}
        agents={roster}
        projects={grants}
        label="Message the team"
        hint={`@${firstName} to address one, @project for a project`}
        button={
          <Button type="submit" kind="primary" disabled={!canSend}>
            Send
          </Button>
        }
      />
    </div>
  );
}

interface TeamMessageProps {
  message: CrewMessage;
  /**
   * Undefined for an id that the roster does not have; the id itself then decides what is shown.
   */
  sender: StaffAgent | undefined;
  recipient: StaffAgent | undefined;
}

/**
 * Drawn again only when one of the three props is another object, so typing in the form does not
 * run the Markdown of every message again.
 */
const TeamMessage = memo(({ message, sender, recipient }: TeamMessageProps) => {
  const { from, to, kind, body, ts, crewRunId, attachments = [] } = message;
  const isUser = from === 'user';
  // Tried after the roster. An id that is in neither is shown as it is.
  const names: Record<string, string | undefined> = { user: 'You', system: 'Brenvik' };
  const targets: Record<string, string | undefined> = { user: 'you', all: 'everyone' };
  // Only a plain message of the user with a run id that starts with "crew-" leads to a project:
  // "crew-storm" gives "storm". For others it stays undefined, and there is no ticket button.
  const projectId =
    isUser && kind === 'message' && crewRunId?.startsWith('crew-')
      ? crewRunId.slice('crew-'.length)
      : undefined;
  return (
    <div className="team-message" data-kind={kind} data-user={isUser || undefined}>
      <MiniAvatar
        agent={isUser ? undefined : (sender ?? { name: names[from] ?? from, hue: 0 })}
        size="sm"
      />
      <div>
        <p className="label">
          <b>{sender?.name ?? names[from] ?? from}</b> {CREW_KIND_LABELS[kind]} →{' '}
          <bdi>{recipient?.name ?? targets[to] ?? to}</bdi> · {officeTime(ts)}
        </p>
        {isUser ? (
          <p className="team-body" dir="auto">
            {body}
          </p>
        ) : (
          <Markdown content={body} />
        )}
        {projectId && (
          <Button
            small
            kind="quiet"
            className="team-ticket"
            onClick={() =>
              hqActions.openTicket(projectId, { title: ticketTitle(body), description: body })
            }
          >
            Make it a ticket
          </Button>
        )}
        {attachments.map(({ kind: type, ref }) => (
          <Chip key={`${type}:${ref}`}>
            {type} · {ref}
          </Chip>
        ))}
      </div>
    </div>
  );
});

const TITLE_LENGTH = 100;
/** The first line, without those to whom it was said. */
const ticketTitle = (body: string) =>
  body
    .replace(/@[\p{L}\p{N}_-]+\s*/gu, '')
    .trim()
    .split('\n', 1)[0]
    ?.slice(0, TITLE_LENGTH);
