/*
 * Connects the shared message form to one agent: useComposer holds the text and the focus,
 * hqActions sends it, and the window hears of it through onSent. With an empty field,
 * Command-Enter ends the chat instead.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { hqActions } from '../store/hqActions';
import './composer.css';
import { MessageForm } from './MessageForm';
import { useComposer } from './useComposer';

interface AgentComposerProps {
  agent: StaffAgent;
  roster: readonly StaffAgent[];
  company: HqCompany;
  /** The agent's window is the one in front. */
  isOnTop: boolean;
  /**
   * A change of this value moves the focus to the field again.
   */
  tab: string;
  /** The agent has answered and waits for the user. */
  isTalking: boolean;
  onSent: () => void;
}

/** Where the user writes to one agent. */
export function AgentComposer(props: AgentComposerProps) {
  const { agent, roster, company, isOnTop, tab, isTalking, onSent } = props;
  const { form, text, setText, canSend, submit } = useComposer({
    to: agent.id,
    isOnTop,
    tab,
    send: (body) => hqActions.talkTo(agent.id, body),
  });
  async function send() {
    // A message that did not go out must not count as sent, so onSent waits for a true result.
    if (await submit()) onSent();
  }
  return (
    <MessageForm
      className="talk-composer"
      {...{ form, text, setText, canSend, send }}
      agentId={agent.id}
      agents={roster.filter(({ id }) => id !== agent.id)}
      projects={company.grants}
      label={`Message ${agent.name}`}
      hint="@ to bring in someone or a project"
      onCommandEnter={() => {
        // Spaces alone count as an empty field. With text in it, or an agent who is not waiting,
        // the answer is false and the chat goes on.
        if (text.trim() || !isTalking) return false;
        void hqActions.endChat(agent.id);
        return true;
      }}
    />
  );
}
