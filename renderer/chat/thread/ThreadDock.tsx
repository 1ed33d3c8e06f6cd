/*
 * Draws what waits for the user: permission questions, a proposed change, the active plan and the
 * queued messages. Each part picks what it needs from the runtime or the chat's draft, and answers
 * go back as calls on the runtime, whose next state updates the part. The proposed change can also
 * be approved without a click when the chat allows everything for the session. The plan folds and
 * unfolds itself as its state changes, but the user can override that in between.
 */
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Lamp } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { useStore } from '../../app/store';
import type { ChatSetup } from '../composer/useChatSetup';
import { ApprovalCard } from '../message/ApprovalCard';
import { PlanCard } from '../message/PlanCard';
import { chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime, PermissionQuestion } from '../runtime/chatRuntime';
import {
  canRunPlan,
  findActivePlanMessage,
  planBlockedReason,
  syncPlanSteps,
} from '../runtime/planSteps';
import { useChatState } from '../runtime/useChatState';
import { turnChangeSummary } from '../storedMessages';
import { findPendingApproval, showsInlineApproval } from './chatMessages';

interface ThreadDockProps {
  chat: ChatRuntime;
  chatId: string;
  setup: ChatSetup;
  active: boolean;
}

/** What waits for the user between the messages and the message box. */
export const ThreadDock = ({ chat, chatId, setup, active }: ThreadDockProps) => (
  <>
    <PermissionQuestions {...{ chat, active }} />
    <PendingChange {...{ chat, setup }} />
    <ActivePlan {...{ chat, setup }} />
    <SendQueue {...{ chat, chatId }} />
  </>
);

/**
 * The section stays on the page without questions, because screen readers announce changes
 * reliably only in a live region that was already there.
 */
function PermissionQuestions({ chat, active }: Pick<ThreadDockProps, 'chat' | 'active'>) {
  const questions = useChatState(chat, ({ permissions }) => permissions);
  const area = useRef<HTMLElement>(null);
  // The effect depends on the first question alone. Answering it brings the next one to the front
  // and runs the effect again, while a question added behind it moves nothing.
  const first = questions[0]?.questionId;
  useEffect(() => {
    // The focus is taken only when no element has it, so typing is not interrupted. When an
    // answered question disappears with its focused button, the focus falls back to the body and
    // the next question can take it.
    if (first === undefined || !active || document.activeElement !== document.body) return;
    // The first button is Deny, so pressing Enter without reading refuses the tool.
    area.current?.querySelector('button')?.focus();
  }, [first, active]);
  return (
    <section ref={area} aria-live="polite" className="chat-questions">
      {questions.map((question) => (
        <Question key={question.questionId} {...{ chat, question }} />
      ))}
    </section>
  );
}

const Question = ({ chat, question }: { chat: ChatRuntime; question: PermissionQuestion }) => {
  const { questionId, tool, detail } = question;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
    <div role="group" className="card card-you" aria-label={`Allow ${tool}?`}>
      <header>
        <Lamp />
        <h3>The agent wants to run {tool}</h3>
      </header>
      {detail && <pre className="chat-question-detail">{detail}</pre>}
      <footer>
        <p>The turn waits for your answer.</p>
        <Button onClick={() => chat.answerPermission(questionId, false)}>Deny</Button>
        <Button kind="primary" onClick={() => chat.answerPermission(questionId, true)}>
          Allow
        </Button>
      </footer>
    </div>
  );
};

function PendingChange({ chat, setup }: Pick<ThreadDockProps, 'chat' | 'setup'>) {
  const pending = useChatState(chat, ({ messages }) => findPendingApproval(messages));
  const isApplying = useChatState(chat, ({ approvalInFlight }) => approvalInFlight);
  const { permission, selectPermission, branch } = setup;
  /** Each change is approved without a question at most once. */
  const handled = useRef<string>(undefined);

  useEffect(() => {
    // Runs by itself only in a chat that allows everything, and waits while another approval is
    // being applied.
    if (permission !== 'allow-session' || !pending || isApplying) return;
    if (handled.current === pending.id) return;
    // Noted before the call, so a change that is still pending after a failed attempt is not
    // approved again in a loop. If it carries an error, `showsInlineApproval` lets the card appear
    // and the user decides.
    handled.current = pending.id;
    void chat.approveLast(undefined, pending.id);
  }, [chat, permission, pending, isApplying]);

  if (!pending) return null;
  if (!showsInlineApproval(permission, pending))
    return isApplying ? (
      <p className="soft" role="status">
        Applying the validated change in this session…
      </p>
    ) : null;
  return (
    <ApprovalCard
      key={pending.id}
      {...{ pending, branch }}
      approvalInFlight={isApplying}
      onReject={(id) => void chat.rejectLast(id)}
      onApprove={(files, id) => void chat.approveLast(files, id)}
      onAlwaysAllow={(files, id) => {
        // Must come before the permission changes. The new mode makes the effect above run, and
        // without this mark it could approve the same change a second time, without the chosen
        // files.
        handled.current = id;
        void chat.approveLast(files, id);
        selectPermission('allow-session');
      }}
    />
  );
}

/**
 * These states need the user, so the plan unfolds. The element type includes undefined so that a
 * missing plan or state can be looked up directly.
 */
const OPENS: readonly (string | undefined)[] = ['failed', 'paused', 'awaiting-approval'];
/**
 * While the plan works on its own it folds. A state in neither list leaves the fold as it is.
 */
const CLOSES: readonly (string | undefined)[] = ['running', 'observing'];

function ActivePlan({ chat, setup }: Pick<ThreadDockProps, 'chat' | 'setup'>) {
  // A plan that can no longer be run counts as no plan, so its card disappears.
  const plan = useChatState(chat, ({ messages }) => {
    const found = findActivePlanMessage(messages);
    return found && canRunPlan(messages, found.id) ? found : undefined;
  });
  const [isCollapsed, setCollapsed] = useState(false);
  const [seen, setSeen] = useState('');
  // Identifies a plan together with its state, so a change of either counts as news: "m7 running"
  // folds the card, and "m7 failed" unfolds it.
  const now = `${plan?.id} ${plan?.planState}`;
  // State is set during render, which React repeats at once, so the card is not drawn first with
  // the old fold. This comparison ends the repetition. A fold chosen by hand lasts until the plan
  // or its state changes.
  if (seen !== now) {
    setSeen(now);
    if (CLOSES.includes(plan?.planState)) setCollapsed(true);
    else if (OPENS.includes(plan?.planState)) setCollapsed(false);
  }
  // Stands after the hooks, which must run in the same order on every render.
  if (!plan?.plan?.length) return null;
  return (
    <PlanOf {...{ chat, setup, plan, isCollapsed }} onToggle={() => setCollapsed(!isCollapsed)} />
  );
}

type Plan = NonNullable<ReturnType<typeof findActivePlanMessage>>;
interface PlanOfProps extends Pick<ThreadDockProps, 'chat' | 'setup'> {
  plan: Plan;
  isCollapsed: boolean;
  onToggle: () => void;
}

function PlanOf({ chat, setup, plan, isCollapsed, onToggle }: PlanOfProps) {
  // Takes the whole state, because the steps, the changes and the blocker are worked out from the
  // full message list and not from the plan alone.
  const { messages, liveRequests, isBusy, planRunning } = useStore(chat.state);
  // A plan without a state is treated as pending, so it is not shown as running even if
  // `planRunning` is set.
  const { id, requestId, planState = 'pending', planOverflow } = plan;
  return (
    <PlanCard
      steps={syncPlanSteps(plan.plan, messages, liveRequests)}
      state={planState}
      overflow={planOverflow}
      changes={turnChangeSummary(messages, id)}
      blocker={planBlockedReason({
        permissionMode: setup.permission,
        busy: isBusy,
        pendingChange: findPendingApproval(messages) !== undefined,
      })}
      live={requestId !== undefined && liveRequests.has(requestId)}
      running={planRunning && (planState === 'running' || planState === 'awaiting-approval')}
      collapsed={isCollapsed}
      onToggle={onToggle}
      onStart={() => void chat.startPlan()}
      onStartKeepAll={() => void chat.startPlan({ keepAll: true })}
      onStop={chat.stopPlan}
      onDiscard={chat.discardPlan}
      onReplan={() => void chat.replanRest()}
      onEdit={(steps) => chat.editPlan(id, steps)}
    />
  );
}

function SendQueue({ chat, chatId }: Pick<ThreadDockProps, 'chat' | 'chatId'>) {
  // The queue belongs to the chat's draft, while the pause belongs to the runtime, so the two are
  // read from different stores.
  const { queue } = useStore(chatDraft(chatId));
  const isPaused = useChatState(chat, ({ queuePaused }) => queuePaused);
  // An empty queue also hides the notice of a pause, since there is nothing to resume.
  if (queue.length === 0) return null;
  return (
    <section className="chat-queue card" aria-label="Waiting to send">
      {isPaused && (
        <p role="status">
          Paused after Stop
          <Button small onClick={chat.resumeQueue}>
            Send them
          </Button>
        </p>
      )}
      <ul>
        {queue.map(({ id, text }) => (
          <li key={id}>
            <span className="cut" title={text}>
              {text || 'Attachment'}
            </span>
            <IconButton
              small
              icon="arrow-up"
              label="Send this now, alongside the running turn"
              onClick={() => chat.sendQueuedNow(id)}
            />
            <IconButton
              small
              icon="close"
              label="Do not send this"
              onClick={() => chat.unqueue(id)}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}
