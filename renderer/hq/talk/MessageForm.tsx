import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import type { ReactNode, Ref } from 'react';
import { IconButton } from '../../app/controls/IconButton';
import { CHAT_COMMANDS, runChatCommand } from '../controls/chatCommands';
import { MentionInput } from '../controls/MentionInput';

interface MessageFormProps {
  className: string;
  form?: Ref<HTMLFormElement>;
  text: string;
  setText: (text: string) => void;
  canSend: boolean;
  send: () => Promise<unknown>;
  /** Whose conversation "/clear" deletes. Missing for the team chat. */
  agentId?: string;
  agents: readonly StaffAgent[];
  projects: readonly ProjectGrant[];
  /** "Message the team" */
  label: string;
  /** What else can be written. */
  hint: string;
  onCommandEnter?: () => boolean;
  /** In place of the round button. */
  button?: ReactNode;
}

/** One line to the people of the company, with mentions and commands. */
export function MessageForm(props: MessageFormProps) {
  const { className, form, text, setText, canSend, send, agentId, label, hint, button } = props;
  return (
    <form
      ref={form}
      className={className}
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
        onCommand={(name) => void runChatCommand(name, agentId)}
        agents={props.agents}
        projects={props.projects}
        placeholder={`${label} — ${hint}`}
        ariaLabel={label}
        onCommandEnter={props.onCommandEnter}
      />
      {button ?? (
        <IconButton
          type="submit"
          kind="primary"
          icon="arrow-up"
          label="Send"
          tip="Send (Enter)"
          disabled={!canSend}
        />
      )}
    </form>
  );
}
