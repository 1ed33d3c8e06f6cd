import { memo, useMemo } from 'react';
import { Markdown } from '../../app/markdown/Markdown';
import './ChatMessage.css';
import type { ChatMessageProps } from './props';
import { TurnFailure } from './TurnFailure';
import { TurnTrace } from './TurnTrace';
import { turnStory } from './turnStory';

export const ChatMessage = memo((props: ChatMessageProps) => {
  const { message, live, steps, actions, worktreePath } = props;
  const { id, role, content, segments, trace, requestId, error } = message;
  const { story, answer } = useMemo(
    () => turnStory(segments, steps, content),
    [segments, steps, content],
  );
  const isReply = role === 'assistant';
  const root = message.worktreePath ?? worktreePath;

  return (
    <article
      className="turn"
      data-role={role}
      data-message-id={id}
      data-found={props.found || undefined}
      aria-busy={live || undefined}
    >
      {isReply && (live || (story ?? steps).length > 0) && (
        <TurnTrace
          steps={steps}
          story={story}
          startedAt={trace?.startedAt}
          endedAt={trace?.endedAt}
          running={live}
          writing={answer.trim() !== ''}
          queuedBehind={props.queuedBehind}
          worktreePath={worktreePath}
          onStop={live && requestId ? () => actions.stop(requestId) : undefined}
        />
      )}
      {isReply && answer.trim() && <Markdown content={answer} streaming={live} root={root} />}
      {!isReply && content && (
        <div className="bubble" dir="auto">
          {content}
        </div>
      )}
      {error && (
        <TurnFailure
          error={error}
          kind={message.errorKind}
          canRetry={props.canRetry && props.isLast}
          actions={actions}
          worktreePath={worktreePath}
          cwd={props.cwd}
        />
      )}
    </article>
  );
});
