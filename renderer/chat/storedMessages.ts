/*
 * Prepares message threads for storage, reads them back from data that may be damaged, and sums up
 * what completed plans have changed. On the way out, messages with nothing to keep are left out
 * and the rest are reduced to a cached stored form. On the way in, each value is first checked by
 * readMessage, and then its plan gets whole titles and a state that no longer claims to be
 * running. Records are never changed in place, and unchanged ones keep their identity where
 * possible, because callers compare by it.
 */
import { type Fields, fieldsOf } from '@brenvik/shared-types/fields';
import type { ChatMessageRecord, PlanState } from './chatMessage';
import type { ChangeTotals } from './message/props';
import { planFromReply } from './runtime/planReader';

type Messages = readonly ChatMessageRecord[];

/**
 * A hidden message is left out whatever it holds. A visible one stays when at least one of these
 * has something in it, so a reply without text is still kept for its error or its files.
 */
const isWorthKeeping = (message: ChatMessageRecord): boolean =>
  !message.hidden &&
  Boolean(
    message.content.trim() ||
      message.appliedChange ||
      message.proposal ||
      message.requestedAction ||
      message.error ||
      message.changed?.length ||
      message.attachments?.length ||
      message.contextPaths?.length ||
      message.plan?.length,
  );

/** Unchanged records have the same stored form, so that the store sees at once what to save. */
const storedForms = new WeakMap<ChatMessageRecord, ChatMessageRecord>();
/**
 * The result is cached by the identity of the message, so a record must not be changed after it
 * was passed in: the old stored form would still be returned.
 */
export function storedForm(message: ChatMessageRecord): ChatMessageRecord {
  const known = storedForms.get(message);
  if (known) return known;
  const { mode: _mode, approved, actionEvent: _event, hidden: _hidden, ...rest } = message;
  const { proposal, ...decided } = rest;
  // An approved proposal is settled and is not stored. Without approval it stays, so that it can
  // still be decided after loading.
  const kept = approved ? decided : rest;
  const stored: ChatMessageRecord =
    kept.planState === 'running' ? { ...kept, planState: 'paused' } : kept;
  // The code above builds a new object on each run. Without this entry, each save would see every
  // message as changed.
  storedForms.set(message, stored);
  return stored;
}

/** The thread without what only matters while it is shown. */
export const messagesForStorage = (messages: Messages): Messages =>
  messages.filter(isWorthKeeping).map(storedForm);

const LISTS = ['attachments', 'contextPaths', 'segments', 'plan', 'changed'] as const;
const TEXTS = ['error', 'requestId', 'providerId', 'modelId'] as const;
const hasList = (record: unknown, name: string) => Array.isArray(fieldsOf(record)[name]);

/** Fields of the wrong kind are dropped, so that one damaged message does not hide the thread. */
export function readMessage(stored: unknown): ChatMessageRecord | undefined {
  const fields: Fields = fieldsOf(stored);
  const { id, role, content, createdAt, trace, proposal, appliedChange } = fields;
  // Without a text id and a known role there is nothing to show or refer to, so the whole message
  // is given up. Everything else can be repaired.
  if (typeof id !== 'string' || (role !== 'user' && role !== 'assistant')) return undefined;
  // A field that is absent is not damaged. For the last three, only the list inside is checked,
  // not its entries.
  const damaged: readonly string[] = [
    ...LISTS.filter((name) => fields[name] !== undefined && !hasList(fields, name)),
    ...TEXTS.filter((name) => fields[name] !== undefined && typeof fields[name] !== 'string'),
    ...(trace !== undefined && !hasList(trace, 'steps') ? ['trace'] : []),
    ...(proposal !== undefined && !hasList(proposal, 'files') ? ['proposal'] : []),
    ...(appliedChange !== undefined && !hasList(appliedChange, 'files') ? ['appliedChange'] : []),
  ];
  const isSound =
    damaged.length === 0 && typeof content === 'string' && typeof createdAt === 'number';
  // A sound message is returned as the same object. cleanSessions in the session list relies on
  // this to tell that a thread needed no repair.
  if (isSound) return stored as ChatMessageRecord;
  return {
    ...Object.fromEntries(Object.entries(fields).filter(([name]) => !damaged.includes(name))),
    ...{ id, role },
    content: typeof content === 'string' ? content : '',
    createdAt: typeof createdAt === 'number' ? createdAt : 0,
  };
}

/** A stored thread as a view goes on with it. */
export function normalizeLoadedMessages(stored: readonly unknown[] = []): Messages {
  // Damaged entries must be gone before the next step, since loadedPlanState looks up messages by
  // their index in this list.
  const messages = stored.flatMap((message) => readMessage(message) ?? []);
  return messages.map((message, index) => {
    if (!message.plan?.length) {
      // A state without any steps means nothing, so it is removed. A message that has none is
      // passed on as it is.
      const { planState, ...rest } = message;
      return planState === undefined ? message : rest;
    }
    const plan = withWholeTitles(message);
    const planState = loadedPlanState(messages, index);
    return plan === message.plan && planState === message.planState
      ? message
      : { ...message, plan, planState };
  });
}

const CUT = '…';
/** Older versions stored long titles cut. The reply still has them. */
function withWholeTitles({ plan = [], content }: ChatMessageRecord): ChatMessageRecord['plan'] {
  // Returns the given list itself when no title is cut, which lets the caller see by identity that
  // the plan is unchanged.
  if (!plan.some(({ title }) => title.endsWith(CUT))) return plan;
  const whole = planFromReply(content)?.steps;
  return plan.map((step, index) => {
    const title = whole?.[index]?.title;
    // The step at the same position is accepted only if it begins with what is left of the title:
    // 'Dig the lo…' matches 'Dig the long bed', but not 'Sow'.
    const isCut = step.title.endsWith(CUT) && title?.startsWith(step.title.slice(0, -CUT.length));
    return isCut && title ? { ...step, title } : step;
  });
}

function loadedPlanState(messages: Messages, index: number): PlanState {
  const { plan, planState } = messages[index] ?? {};
  // No turn is running for a thread that was just loaded, so the plan has to wait until it is
  // continued.
  if (planState === 'running') return 'paused';
  if (planState === 'observing') return 'completed';
  if (planState) return planState;
  // Without a stored state, the last message of the user before the plan decides, hidden or not.
  // Open steps count as 'pending' only if it was sent in plan mode; otherwise the plan is taken as
  // completed.
  const question = messages.slice(0, index).findLast(({ role }) => role === 'user');
  const isDone = plan?.every(({ status }) => status === 'done');
  return question?.sentMode === 'plan' && !isDone ? 'pending' : 'completed';
}

const isVisibleQuestion = ({ role, hidden }: ChatMessageRecord) => role === 'user' && !hidden;

/** What the turns after a message have changed, up to the next message of the user. */
export function turnChangeSummary(messages: Messages, messageId: string): ChangeTotals {
  const index = messages.findIndex(({ id }) => id === messageId);
  // An unknown id gives an empty list. Slicing from -1 + 1 would count the whole thread instead.
  const after = index < 0 ? [] : messages.slice(index + 1);
  const end = after.findIndex(isVisibleQuestion);
  // When no visible question follows, the slice has to run to the end. Passing -1 on would cut off
  // the last message.
  const files = after
    .slice(0, end < 0 ? undefined : end)
    .flatMap(({ appliedChange, changed = [] }) => [...(appliedChange?.files ?? []), ...changed]);
  // A file that was changed twice counts once by its path, but the lines of both changes are added
  // up.
  return {
    fileCount: new Set(files.map(({ path }) => path)).size,
    added: files.reduce((sum, file) => sum + file.added, 0),
    removed: files.reduce((sum, file) => sum + file.removed, 0),
  };
}

interface CompletedPlan {
  readonly plan: ChatMessageRecord;
  readonly changes: ChangeTotals;
}

/**
 * By message of the user, the plan that was completed before it. Entries of the last result are used again when nothing
 * in them has changed.
 */
export function completedPlanSummaries(
  messages: Messages,
  previous?: ReadonlyMap<string, CompletedPlan>,
): ReadonlyMap<string, CompletedPlan> {
  const summaries = new Map<string, CompletedPlan>();
  let plan: ChatMessageRecord | undefined;
  for (const message of messages) {
    // A later completed plan replaces one that no question has followed yet, so only the last one
    // before a question is summed up.
    if (message.plan?.length && message.planState === 'completed') plan = message;
    if (!plan || !isVisibleQuestion(message)) continue;
    const changes = turnChangeSummary(messages, plan.id);
    const known = previous?.get(message.id);
    // The steps are compared by identity and the totals by value. A plan here always has steps, so
    // a missing earlier entry can never pass as the same.
    const isSame =
      known?.plan.plan === plan.plan &&
      known?.changes.fileCount === changes.fileCount &&
      known.changes.added === changes.added &&
      known.changes.removed === changes.removed;
    summaries.set(message.id, known && isSame ? known : { plan, changes });
    // Cleared so that the plan is listed under the first visible question after it and not under
    // later ones too.
    plan = undefined;
  }
  return summaries;
}
