/*
 * Draws one message of a thread, with the notes about folded turns and an ended plan above it.
 * ChatMessage sets up the article and hands its props to Question or Reply by the role; the foot
 * with the actions comes once the turn has ended and nothing is being edited. Reply first splits
 * the turn into its story and its answer, then shows trace, text, failure and changes in that
 * order. The reading aloud hangs on the article as a whole, as it has to see the same message both
 * live and ended.
 */
import { memo, type RefObject, useEffect, useMemo, useRef } from 'react';
import { announce } from '../../app/announce';
import { counted } from '../../app/format';
import { Markdown } from '../../app/markdown/Markdown';
import { readableReply } from '../runtime/planProtocol';
import { AppliedChangeCard, ChangedFilesCard } from './ChangeCards';
import './ChatMessage.css';
import { CompletedPlanTranscript } from './CompletedPlanTranscript';
import { EditBox } from './EditBox';
import { MessageImages, ReferencedFiles } from './MessageFiles';
import { showsTurnActions } from './messageRules';
import type { ChatMessageProps } from './props';
import { SentText } from './SentText';
import { TurnFailure } from './TurnFailure';
import { TurnFoot } from './TurnFoot';
import { TurnTrace } from './TurnTrace';
import { turnStory } from './turnStory';

/**
 * Kept outside the component, so the default is the same object on each render.
 */
const NO_CHANGES = { fileCount: 0, added: 0, removed: 0 };

/**
 * Drawn again only when a prop has a new identity. A message or step list changed in place would
 * not show.
 */
export const ChatMessage = memo((props: ChatMessageProps) => {
  const { message, live, fold, archivedPlan, archivedChanges = NO_CHANGES } = props;
  const article = useRef<HTMLElement>(null);
  // If the turn has failed, the error is read out instead of the reply.
  useSpokenAtEnd(article, live, message.error ?? readableReply(message, message.content, live));
  return (
    <>
      {fold && (
        <p className="turn-fold label" role="note" title={fold.text}>
          {counted(fold.count, 'earlier turn')} {fold.count === 1 ? 'is' : 'are'} summarised from
          here up
        </p>
      )}
      {archivedPlan && archivedPlan.length > 0 && (
        <CompletedPlanTranscript steps={archivedPlan} changes={archivedChanges} />
      )}
      <article
        ref={article}
        className="turn"
        data-role={message.role}
        data-message-id={message.id}
        data-found={props.found || undefined}
        aria-busy={live || undefined}
        // A reply is read out once, when it is complete.
        aria-live="off"
      >
        {message.role === 'assistant' ? <Reply {...props} /> : <Question {...props} />}
        {!live && !props.editing && showsTurnActions(message) && <TurnFoot {...props} />}
      </article>
    </>
  );
});

function Question({ message, editing, editDraft, actions, ...props }: ChatMessageProps) {
  const { id, content, attachments, contextPaths, error } = message;
  // False while editing, as the text is then in the edit box; images and referenced files stay in
  // the bubble. Text of nothing but spaces counts as none, but other text is passed on untrimmed.
  const text = !editing && content.trim() && content;
  return (
    <>
      {(text || attachments?.length || contextPaths?.length) && (
        <div className="bubble" dir="auto">
          <MessageImages attachments={attachments} />
          <ReferencedFiles paths={contextPaths} />
          {text && <SentText text={text} />}
        </div>
      )}
      {editing && (
        <EditBox messageId={id} draft={editDraft} canSend={props.canAskAgain} actions={actions} />
      )}
      {error && <TurnFailure {...props} {...{ error, actions }} kind={message.errorKind} />}
    </>
  );
}

function Reply({ message, live, steps, actions, worktreePath, ...props }: ChatMessageProps) {
  const { id, content, segments, trace, requestId, appliedChange, actionEvent } = message;
  // A reply that was stopped in the middle has no text of its own for that.
  const error = message.error || (message.errorKind === 'cancelled' ? 'Stopped.' : undefined);
  // The split is kept until one of its inputs changes. Without a story, the plain steps decide
  // below whether there is a trace to show.
  const { story, answer: written } = useMemo(
    () => turnStory(segments, steps, content),
    [segments, steps, content],
  );
  const answer = readableReply(message, written, live);
  // The folder noted on the message goes before that of the chat, so file links and changed files
  // point to where this turn has worked.
  const root = message.worktreePath ?? worktreePath;
  const folders = { root, projectPath: props.cwd };
  // The list of changed files waits for the end of the turn.
  const changed = live ? [] : (message.changed ?? []);
  // Lets a finished turn with a change or an action but no text say that there is no description.
  // An error takes the place of that note.
  const hasOutcome = appliedChange !== undefined || actionEvent !== undefined;

  return (
    <>
      {(live || (story ?? steps).length > 0) && (
        <TurnTrace
          steps={steps}
          story={story}
          startedAt={trace?.startedAt}
          endedAt={trace?.endedAt}
          running={live}
          writing={answer.trim() !== ''}
          queuedBehind={props.queuedBehind}
          asking={props.asking}
          worktreePath={worktreePath}
          onStop={live && requestId ? () => actions.stop(requestId) : undefined}
        />
      )}
      {answer.trim() && <Markdown content={answer} streaming={live} root={root} />}
      {error && (
        <TurnFailure
          {...{ error, actions, worktreePath }}
          kind={message.errorKind}
          cwd={props.cwd}
          canRetry={props.canRetry && props.isLast}
        />
      )}
      {changed.length > 0 && <ChangedFilesCard files={changed} {...folders} />}
      {appliedChange && (
        <AppliedChangeCard change={appliedChange} onUndo={() => actions.undo(id)} {...folders} />
      )}
      {actionEvent && !appliedChange && !error && (
        <p className="soft" role="status">
          {(actionEvent.status !== 'proposed' && actionEvent.detail) || actionEvent.summary}
        </p>
      )}
      {!live && hasOutcome && !content.trim() && !error && (
        <p className="faint">The model returned no description of this change.</p>
      )}
    </>
  );
}

const SPOKEN_CHARS = 1200;

/** Reads the end of a turn out, if the user has seen it run. */
function useSpokenAtEnd(article: RefObject<HTMLElement | null>, live: boolean, text: string) {
  // Remembers the last render without causing a new one. A message that is mounted when it has
  // already ended starts with live false, so opening an old thread reads nothing out.
  const latest = useRef({ live, text });
  useEffect(() => {
    // Has to be worked out before the next line overwrites the earlier state.
    const hasEnded = latest.current.live && !live;
    latest.current = { live, text };
    // A turn that ends while its article is hidden is not read out later either, because the end
    // has been noted by now.
    if (!hasEnded || !article.current?.checkVisibility()) return;
    // Takes out Markdown signs, which would be spoken or disturb the reading: "are **watered**."
    // becomes "are watered."
    const spoken = text.replace(/[*_`#|~]+/g, '').trim();
    // A text of 1300 characters is cut to its first 1200 and an ellipsis; one of exactly 1200
    // stays whole.
    announce(spoken.length > SPOKEN_CHARS ? `${spoken.slice(0, SPOKEN_CHARS)}…` : spoken);
  }, [article, live, text]);
}
