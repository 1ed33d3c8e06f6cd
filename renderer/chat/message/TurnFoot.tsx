/*
 * Draws the buttons and labels under a message. The role divides the buttons: a message of the
 * user can be edited or asked again, while a reply can be branched from or have its files put
 * back. Copying is open to both, as long as there is text. The two buttons that drop messages or
 * put files back carry a question, and their action hangs on onConfirm instead of a plain click.
 */
import type { ChatUsage } from '@brenvik/shared-types';
import { GitFork } from 'lucide-react';
import { ArmedButton } from '../../app/controls/ArmedButton';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { useCopy } from '../../app/useCopy';
import { readableReply } from '../runtime/planProtocol';
import type { ChatMessageProps } from './props';

/**
 * Picked from the props of the message, so the types here follow any change there.
 */
type TurnFootProps = Pick<
  ChatMessageProps,
  'message' | 'badge' | 'canBranch' | 'canAskAgain' | 'turnBusy' | 'actions'
>;

/**
 * The keys are the states that useCopy returns. The icon and the tone of the button are looked up
 * by the same three.
 */
const COPY_LABELS = { idle: 'Copy', copied: 'Copied', failed: 'Could not copy' };

/** What can be done with a message. It shows under the pointer, and while it has the focus. */
export function TurnFoot(props: TurnFootProps) {
  const { message, badge, canBranch, canAskAgain, turnBusy, actions } = props;
  // Putting files back needs a checkpoint on the message, and the button is hidden while a turn is
  // busy.
  const { id, role, content, checkpoint, usage } = message;
  const [copied, copy] = useCopy();
  // Any role other than 'assistant' gets the buttons of a user's message.
  const isReply = role === 'assistant';
  return (
    <footer className="turn-foot">
      {content.trim() && (
        <IconButton
          small
          icon={{ idle: 'copy', copied: 'check', failed: 'alert' }[copied] as 'copy'}
          label={COPY_LABELS[copied]}
          data-tone={{ idle: undefined, copied: 'success', failed: 'danger' }[copied]}
          onClick={() => copy(readableReply(message, content))}
        />
      )}
      {!isReply && canAskAgain && (
        <>
          <IconButton
            small
            icon="pencil"
            label="Edit"
            onClick={() => actions.startEdit(id, content)}
          />
          <ArmedButton
            small
            label="Ask again"
            detail={['What follows this message is dropped.']}
            question="Drop what follows? Click again"
            onConfirm={() => actions.reask(id)}
          >
            <Icon name="refresh" />
          </ArmedButton>
        </>
      )}
      {isReply && canBranch && (
        <IconButton
          small
          icon={GitFork}
          label="Go on from here in a new chat"
          onClick={() => actions.branch(id)}
        />
      )}
      {isReply && checkpoint && !turnBusy && (
        <ArmedButton
          small
          label="Put the files back to before this turn"
          question="Put files back? Click again"
          onConfirm={() => actions.rewind(id)}
        >
          <Icon name="undo" />
        </ArmedButton>
      )}
      {badge && <span className="label">{badge}</span>}
      {usage && <span className="label">{usageText(usage)}</span>}
    </footer>
  );
}

/**
 * Below 1000 the number is exact, below 10,000 it has one decimal, and from there on none: 950
 * stays 950, 1234 gives 1.2k and 12,345 gives 12k.
 */
const tokens = (count: number) =>
  count < 1000 ? String(count) : `${(count / 1000).toFixed(count < 10_000 ? 1 : 0)}k`;

/**
 * A count that is 0 or missing is falsy and drops out with its words. With 1234 read and 0 written
 * the text is '1.2k tokens read', without a trailing comma.
 */
function usageText({ inputTokens, outputTokens }: ChatUsage): string {
  const parts = [
    inputTokens && `${tokens(inputTokens)} tokens read`,
    outputTokens && `${tokens(outputTokens)} written`,
  ];
  return parts.filter(Boolean).join(', ');
}
