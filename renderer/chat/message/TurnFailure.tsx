/*
 * Tells the user how a turn went wrong and offers up to two ways on. chatErrorInfo turns the kind
 * of error into an optional action, and a table here ties that action to one of the chat's
 * callbacks. A turn that was cancelled uses the same box, without the heading and the danger tone.
 */
import { Button } from '../../app/controls/Button';
import { Icon } from '../../app/controls/Icon';
import { type ChatErrorAction, chatErrorInfo } from '../chatErrors';
import type { ChatMessageProps } from './props';

interface TurnFailureProps extends Pick<ChatMessageProps, 'actions' | 'worktreePath' | 'cwd'> {
  error: string;
  kind: string | undefined;
  /**
   * Independent of the action that the kind brings: both buttons may show, or one, or none.
   */
  canRetry: boolean;
}

/** What went wrong in a turn, and what helps. */
export function TurnFailure({ error, kind, canRetry, ...props }: TurnFailureProps) {
  const { actions, worktreePath, cwd } = props;
  const { action } = chatErrorInfo(kind);
  // The Record type asks for an entry for each ChatErrorAction, so a new action does not compile
  // until it has a callback here.
  const act: Readonly<Record<ChatErrorAction, () => void>> = {
    connect: actions.openProviders,
    'choose-model': actions.chooseModel,
    'repair-worktree': actions.repairWorktree,
  };
  const isStopped = kind === 'cancelled';
  // Repairing points the chat at cwd, so it is offered only while worktreePath is a different
  // path. Other actions do not depend on the paths.
  const isOffered = action && (action.kind !== 'repair-worktree' || worktreePath !== cwd);
  // Only the repair gets a tip, since its label alone does not say which folder the chat will use.
  const tip = action?.kind === 'repair-worktree' ? `Point this chat at ${cwd}` : undefined;

  return (
    <section
      className="turn-failure"
      // What the user has stopped has not failed.
      data-tone={isStopped ? undefined : 'danger'}
    >
      {!isStopped && (
        <h4>
          <Icon name="alert" />
          The request failed
        </h4>
      )}
      <p dir="auto">{errorDetail(error)}</p>
      {(isOffered || canRetry) && (
        <div className="turn-failure-actions">
          {isOffered && (
            <Button small title={tip} onClick={() => act[action.kind]()}>
              {action.label}
            </Button>
          )}
          {canRetry && (
            <Button small icon="refresh" onClick={() => actions.retry()}>
              Retry
            </Button>
          )}
        </div>
      )}
    </section>
  );
}

/** The title says "The request failed" already. */
const errorDetail = (error: string) =>
  error.replace(/^\s*the request failed[.:]?\s*/i, '').trim() || 'No detail was reported.';
