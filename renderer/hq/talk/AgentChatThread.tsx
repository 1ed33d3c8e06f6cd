/*
 * Draws the chat with one agent as a scrolling log, or a few ready-made questions while the thread
 * is empty. The store hands in the thread through the props, and nothing here changes it: the
 * buttons call hqActions, and what comes of that shows when new props arrive. Below the messages
 * stands one of two endings, pending dots while the last word is not the agent's, or the button
 * that ends the chat once the agent has answered and waits.
 */
import type { CrewMessage, StaffAgent } from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { classes } from '../../app/controls/classes';
import { Keys } from '../../app/controls/Keys';
import { PendingDots } from '../../app/controls/PendingDots';
import { Markdown } from '../../app/markdown/Markdown';
import { keysHere } from '../../app/shortcuts';
import { useFollow } from '../../app/useFollow';
import { MiniAvatar } from '../controls/MiniAvatar';
import { useDrawnFrom } from '../controls/useDrawnFrom';
import { hqActions } from '../store/hqActions';
import { officeTime } from '../store/labels';
import './AgentChatThread.css';

interface AgentChatThreadProps {
  agent: StaffAgent;
  /** Between the user and the agent, and from colleagues to the agent. The oldest first. */
  thread: readonly CrewMessage[];
  /** The agent has answered and waits for the user. */
  isTalking: boolean;
  /**
   * Gives colleagues who wrote to the agent their name and avatar.
   */
  roster: readonly StaffAgent[];
}

/**
 * Each text is sent as it stands and is also the React key of its button, so no two may be the
 * same.
 */
const CHAT_STARTERS = [
  'What are you working on?',
  'Is anything blocking you?',
  'Summarise what you did today',
];
const keyOf = ({ id }: CrewMessage) => id;

/** The conversation with one agent. */
export function AgentChatThread({ agent, thread, isTalking, roster }: AgentChatThreadProps) {
  // Both hooks have to run before the return for an empty thread, since React needs the same hooks
  // in the same order on every render.
  const { area, content, isFollowing } = useFollow(thread.length === 0);
  const from = useDrawnFrom({ area, content, items: thread, keyOf, isFollowing });
  if (thread.length === 0) return <EmptyThread agent={agent} />;

  // The thread has at least one message here. A last message from a colleague also counts as
  // waiting for the agent, not only one from the user.
  const isAwaited = thread.at(-1)?.from !== agent.id;
  return (
    <div ref={area} className="talk-scroll">
      <div ref={content} className="agent-thread" role="log" aria-label={`Chat with ${agent.name}`}>
        {thread.slice(from).map((message, index) => {
          // The index counts from the start of the slice, so `from` is added to find the neighbour
          // in the whole thread: with from 40 and index 2, it looks at message 43. Past the end
          // there is no message, so the newest one is the last of its group.
          const isLast = thread[from + index + 1]?.from !== message.from;
          // An id that is not in the roster falls back to the agent. For the user this changes
          // nothing, because Message checks for "user" before it uses the sender.
          const sender = roster.find(({ id }) => id === message.from) ?? agent;
          return (
            <Message key={message.id} message={message} isLast={isLast} {...{ sender, agent }} />
          );
        })}
        {isAwaited && (
          <div className="agent-message" data-last>
            <MiniAvatar agent={agent} size="sm" />
            <PendingDots label={`${agent.name} is thinking`} className="agent-pending" />
          </div>
        )}
        {isTalking && !isAwaited && (
          <p className="agent-waits">
            {agent.name} is waiting for you — ask more, or
            <Button
              small
              kind="primary"
              title={`OK, thanks (${keysHere('⌘↩')})`}
              onClick={() => void hqActions.endChat(agent.id)}
            >
              OK, thanks <Keys>⌘↩</Keys>
            </Button>
          </p>
        )}
      </div>
    </div>
  );
}

interface MessageProps {
  message: CrewMessage;
  sender: StaffAgent;
  agent: StaffAgent;
  /** The next one is from somebody else. */
  isLast: boolean;
}

function Message({ message: { from, body, ts }, sender, agent, isLast }: MessageProps) {
  const isUser = from === 'user';
  // Compares objects, not ids: the agent's own messages show the plain name as long as `agent` is
  // the same object as in the roster. A colleague's message names both sides.
  const name = isUser ? 'You' : sender === agent ? agent.name : `${sender.name} → ${agent.name}`;
  return (
    <div
      className={classes('agent-message', isUser && 'agent-message-user')}
      data-last={isLast || undefined}
    >
      {!isUser && (isLast ? <MiniAvatar agent={sender} size="sm" /> : <span />)}
      <div>
        {isUser ? (
          <p className="bubble" dir="auto">
            {body}
          </p>
        ) : (
          <Markdown content={body} />
        )}
        {isLast && (
          <small className="label">
            <bdi>{name}</bdi> · {officeTime(ts)}
          </small>
        )}
      </div>
    </div>
  );
}

const EmptyThread = ({ agent }: { agent: StaffAgent }) => (
  <div className="empty">
    <MiniAvatar agent={agent} />
    <h3 className="title">Talk to {agent.name}</h3>
    <p>Ask about their work, or give them something to do.</p>
    <div className="agent-starters">
      {CHAT_STARTERS.map((text) => (
        <Button key={text} small onClick={() => void hqActions.talkTo(agent.id, text)}>
          {text}
        </Button>
      ))}
    </div>
  </div>
);
