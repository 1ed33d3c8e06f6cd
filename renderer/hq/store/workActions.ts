import {
  failure,
  type HqRequests,
  type InboxItem,
  messageOf,
  type NewTicket,
  type RecordScope,
  type Result,
} from '@brenvik/shared-types';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { counted } from '../../app/format';
import { showContextMenu } from '../../app/menu/showContextMenu';
import { getHqState, type HqState, hqBridge, hqCall, NEEDS_DESKTOP, setHq } from './hqState';
import { openWidget } from './windows';

type Input<Channel extends keyof HqRequests> = Parameters<HqRequests[Channel]>[0];
type Decision = Input<'hq:decide'>['decision'];
type Dispatched = Result<{ readonly kept?: number; readonly path?: string }>;

/** The error line for what the host refused; nothing when it was done. Null without a bridge, which has no effect. */
async function send<Answer extends Result>(
  call: Promise<Answer> | undefined,
  text: string,
): Promise<Answer | null> {
  if (!call) return null;
  const answer = await call.catch((error: unknown) => failure(messageOf(error)) as Answer);
  if (!answer?.success) setHq({ liveError: answer?.error || text });
  return answer;
}
const isSent = async (call: Promise<Result> | undefined, text: string) =>
  (await send(call, text))?.success === true;

export function runAgent(agentId: string, projectId: string): void {
  void send(hqBridge()?.runAgent?.({ agentId, projectId }), 'Could not start the run');
}

const chat = (message: Input<'hq:chat'>) =>
  hqCall(hqBridge()?.chat?.(message), 'The message did not send');
const talkTo = (agentId: string, body: string) => chat({ to: agentId, body });

const clearRecords = (scope: RecordScope, ids: readonly string[], forget: boolean) =>
  send(hqBridge()?.clearRecords?.({ scope, ids, forget }), 'Could not clear them');

const hasGrant = ({ company }: HqState, projectId: string | null) =>
  company.grants.some((grant) => grant.projectId === projectId);

/** What starts and steers work. The host answers with events, which bring the tickets, messages and decisions. */
export const workActions = {
  talkTo,
  /** To one agent or to "all". */
  post(to: string, body: string): Promise<boolean> {
    const { floor, selectedProject } = getHqState();
    const projectId = (hasGrant(getHqState(), floor) ? floor : selectedProject) ?? undefined;
    return chat({ to, body, projectId });
  },
  talkAboutTicket: (ticketId: string, body: string) => chat({ to: '', body, ticketId }),
  answer: (itemId: string, text: string) =>
    hqCall(hqBridge()?.answer?.({ itemId, text }), 'The answer did not reach them'),
  /** Without a title, the change is called by its first line. */
  requestChanges: (ticketId: string, text: string, to?: string, title?: string) =>
    hqCall(
      hqBridge()?.requestChanges?.({ ticketId, text, ...(to && { to }), ...(title && { title }) }),
      'Could not send the change',
    ),
  staffNow: (projectId: string, people: Input<'hq:staffNow'>['people'] = []) =>
    hqCall(hqBridge()?.staffNow?.({ projectId, people }), 'Could not staff it'),
  /** Without an agent, the chat of the whole team. */
  clearChat: (agentId?: string) =>
    hqCall(hqBridge()?.clearChat?.(agentId ?? null), 'Could not delete the conversation'),
  endChat: (agentId: string) =>
    hqCall(hqBridge()?.endChat?.(agentId), 'Could not let them go back'),

  openTicket(projectId: string, filledIn: { title?: string; description?: string } = {}) {
    if (hasGrant(getHqState(), projectId)) setHq({ ticketDialog: { projectId, ...filledIn } });
  },
  closeTicket: () => setHq({ ticketDialog: null }),
  /** The caller shows the error. */
  async createTicket(ticket: NewTicket): Promise<Result> {
    const call = hqBridge()?.createTicket?.(ticket) ?? Promise.resolve(failure(NEEDS_DESKTOP));
    const answer = await call.catch((error: unknown) => failure(messageOf(error)));
    // The new ticket is to be seen, and it is there only in the live time.
    if (answer.success) setHq({ ticketDialog: null, following: true, playing: true });
    return answer;
  },
  cancelTicket: (ticketId: string) =>
    isSent(hqBridge()?.cancelTicket?.(ticketId), 'Could not stop it'),
  stopAgent: (agentId: string) => isSent(hqBridge()?.stopAgent?.(agentId), 'Could not stop them'),
  retryTicket(ticketId: string) {
    void send(hqBridge()?.retryTicket?.(ticketId), 'Could not start it again');
  },
  /** Brings a change that has conflicts up to date. */
  syncTicket(ticketId: string) {
    setHq({ liveError: null });
    const call = hqBridge()?.requestChanges?.({ ticketId, sync: true });
    void send(call, 'Could not hand it back to the team');
  },
  runAgent,
  /** Without an agent, the project's own team does the work. */
  async dispatch(agent: string | undefined, project: string, task: string): Promise<Result> {
    const call = hqBridge()?.dispatch?.({ by: 'user', agent, project, task });
    return (await send(call, 'Could not send the work')) ?? failure('HQ is not running');
  },
  /** Where the file was written. */
  async saveToFolder(itemId: string, file: string, folder: string): Promise<string | null> {
    const text = 'Could not save the file';
    const call = hqBridge()?.saveToFolder?.({ itemId, file, folder });
    const answer: Dispatched = (await send(call, text)) ?? failure(text);
    if (answer.success && answer.path) return answer.path;
    if (answer.success || !call) setHq({ liveError: text });
    return null;
  },

  /** With `forget`, they leave the history, too. */
  async clearRecords(scope: RecordScope, ids: readonly string[], forget: boolean): Promise<void> {
    if (ids.length === 0) return;
    const answer = await clearRecords(scope, ids, forget);
    if (!answer?.success || !answer.kept) return;
    setHq({ liveError: `${answer.kept} of those are still in progress and were kept.` });
  },
  async archive(scope: RecordScope, ids: readonly string[]): Promise<void> {
    if (ids.length > 0) await clearRecords(scope, ids, false);
  },
  /** `noun` names the records: "finished ticket", "decided items". */
  async offerClear(scope: RecordScope, ids: readonly string[], noun: string): Promise<void> {
    if (ids.length === 0) return;
    const label = counted(ids.length, noun, noun);
    const choice = await showContextMenu([
      { id: 'archive', label: `Archive ${label}` },
      { type: 'separator' },
      { id: 'forget', label: `Delete ${label} for good…` },
    ]);
    if (choice !== 'archive' && choice !== 'forget') return;
    const forget = choice === 'forget';
    if (forget && !(await confirmForgetting(label))) return;
    await workActions.clearRecords(scope, ids, forget);
  },

  /** Shows at once, and is taken back when the host refuses it. */
  async decide(itemId: string, decision: Decision): Promise<void> {
    const { office, decisions } = getHqState();
    if (!office.inbox.some(({ id }) => id === itemId)) return;
    setHq({ decisions: { ...decisions, [itemId]: decision } });
    const call = hqBridge()?.decide?.({ itemId, decision });
    if (!call) return;
    const answer = await call.catch((error: unknown) => failure(messageOf(error)));
    if (answer?.success) return;
    const { [itemId]: _refused, ...kept } = getHqState().decisions;
    // The item itself shows which files stand in the way.
    const isConflict = answer?.error?.startsWith('Your project has changed');
    setHq({ decisions: kept, liveError: isConflict ? null : answer?.error || 'Could not apply.' });
  },
  /** What the user writes below a report: more work of the same kind, or a message. */
  async replyToReport(report: InboxItem, written: string): Promise<boolean> {
    const text = written.trim();
    if (!text) return false;
    const { agentId, projectId, task, title, body } = report;
    const isHeard =
      projectId && task
        ? await isSent(
            hqBridge()?.createTicket?.({
              projectId,
              title: text.split('\n', 1)[0]?.slice(0, 90) ?? '',
              description: text,
              direct: agentId,
              typed: text,
              context: `The task this follows: ${task.title}\n\nYour last report on it:\n${body}`,
            }),
            'Could not send that to them.',
          )
        : await talkTo(agentId, `About "${title}": ${text}`);
    const { office, decisions } = getHqState();
    const isDecided = report.id in office.decided || report.id in decisions;
    if (isHeard && !isDecided) void workActions.decide(report.id, 'applied');
    return isHeard;
  },
  openInboxItem: (itemId: string) =>
    setHq({ inboxFocus: itemId, ...openWidget(getHqState(), 'inbox') }),
  /** Answers once which item to bring into view. */
  takeInboxFocus(): string | null {
    const { inboxFocus } = getHqState();
    if (inboxFocus !== null) setHq({ inboxFocus: null });
    return inboxFocus;
  },
  dismissError() {
    if (getHqState().liveError !== null) setHq({ liveError: null });
  },
};

const confirmForgetting = (label: string) =>
  askToConfirm({
    title: `Delete ${label} for good?`,
    message: 'They leave the history too, and cannot be brought back.',
    action: 'Delete',
  });
