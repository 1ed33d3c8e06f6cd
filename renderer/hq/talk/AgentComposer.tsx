import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { IconButton } from '../../app/controls/IconButton';
import { CHAT_COMMANDS, runChatCommand } from '../controls/chatCommands';
import { MentionInput } from '../controls/MentionInput';
import { hqActions } from '../store/hqActions';
import './composer.css';
import { useComposer } from './useComposer';

interface AgentComposerProps {
  agent: StaffAgent;
  roster: readonly StaffAgent[];
  company: HqCompany;
  /** The agent's window is the one in front. */
  isOnTop: boolean;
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
    if (await submit()) onSent();
  }
  return (
    <form
      ref={form}
      className="talk-composer"
      onSubmit={(event) => {
        event.preventDefault();
        void send();
      }}
    >
      <MentionInput
        value={text}
        onChange={setText}
        onSubmit={() => void send()}
        commands={CHAT_COMMANDS}
        onCommand={(name) => void runChatCommand(name, agent.id)}
        agents={roster.filter(({ id }) => id !== agent.id)}
        projects={company.grants}
        placeholder={`Message ${agent.name} — @ to bring in someone or a project`}
        ariaLabel={`Message ${agent.name}`}
        onCommandEnter={() => {
          if (text.trim() || !isTalking) return false;
          void hqActions.endChat(agent.id);
          return true;
        }}
      />
      <IconButton
        type="submit"
        kind="primary"
        icon="arrow-up"
        label="Send"
        tip="Send (Enter)"
        disabled={!canSend}
      />
    </form>
  );
}
