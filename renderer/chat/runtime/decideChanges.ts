/*
 * Carries out what the user decides about a proposed file change or a proposed action. `keep` and
 * `putBack` find the pending message, have the host do the work and write the outcome into that
 * message, often with a reply below it. A proposed action takes precedence over a file change, and
 * `resolveAction` handles both answers to it. The calls that apply, restore or resolve go through
 * `attempt`, which turns a throw into a failure result. `alone` admits one decision at a time by
 * way of the thread's `approvalInFlight` flag.
 */
import {
  type ChangeProposal,
  failure,
  messageOf,
  type PatchReceipt,
  type ProposalFile,
  type Result,
} from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import type { AppliedChange, ChatMessageRecord } from '../chatMessage';
import type { ChatContext } from './chatContext';
import { cancelText, keptPatch, pendingMessage, putBackText, receiptOf } from './pendingChanges';

/** The message that was decided on, and whether the change or the action went through. */
export interface Decision {
  /**
   * As it stood when the decision began. What the decision changed is only in the thread's own
   * copy.
   */
  readonly target: ChatMessageRecord;
  /**
   * Also false for an action that was declined as asked; `error` is then absent.
   */
  readonly success: boolean;
  readonly error?: string;
  readonly isAction: boolean;
}

/** A call that throws is a failure, with its own message or that text. */
export async function attempt<T extends object>(
  call: () => Promise<Result<T>>,
  text: string,
): Promise<Result<T>> {
  try {
    // The `await` has to stay inside the `try`, or a rejected promise would pass by the `catch`.
    // An answer of null or undefined becomes a failure with `text`.
    return (await call()) ?? failure(text);
  } catch (error) {
    return failure(messageOf(error) || text);
  }
}

type Written = PatchReceipt & {
  readonly appliedOperationIds: readonly string[];
  /** Names declined files that were edited after the turn. */
  readonly leftAsTheyAre?: string;
};
/** Brings the chosen files into the project, and the others out of it. */
async function write(
  folder: string,
  { live, patch, files }: ChangeProposal,
  chosen: readonly ProposalFile[],
): Promise<Result<Written>> {
  // Only a proposal without `live` still has to be written. The files of a live one are in the
  // folder already, so keeping them takes no call, and only the declined ones are put back.
  if (!live)
    return attempt(() => bridge.providers.applyChatPatch(folder, patch, chosen), 'Apply failed');
  const kept = {
    ...{ success: true as const, appliedOperationIds: chosen.map(({ id }) => id) },
    ...receiptOf(live, chosen),
  };
  // `includes` compares objects, so `chosen` must hold the very entries of `files`, as the filter
  // in `keep` gives them. With files a, b, c and a, c chosen, only the path of b is declined.
  const declined = files.flatMap((file) => (chosen.includes(file) ? [] : [file.path]));
  if (declined.length === 0) return kept;
  const answer = await attempt(
    () => bridge.providers.restoreChatBaseline(folder, live, declined),
    'Could not put the declined files back.',
  );
  // A failed restore fails the whole decision. Skipped files do not: the change counts as kept,
  // and the text about them goes along.
  if (!answer.success || answer.skipped.length === 0) return answer.success ? kept : answer;
  return { ...kept, leftAsTheyAre: putBackText(answer) };
}

/** Keeps, puts back, runs or declines what turns have left for the user to decide. */
export function decideChanges({ thread, sessionId, setup }: ChatContext) {
  // Read at each decision, so a message without a worktree uses the folder that is set at that
  // time.
  const folderOf = ({ worktreePath }: ChatMessageRecord) => worktreePath || setup().cwd;

  function reply(content: string, { providerId, modelId }: ChatMessageRecord): void {
    const chat = setup();
    const message: ChatMessageRecord = {
      ...{ id: crypto.randomUUID(), role: 'assistant', content, createdAt: Date.now() },
      ...{ providerId: providerId ?? chat.providerId, modelId: modelId ?? chat.modelId },
    };
    thread.change((messages) => [...messages, message]);
  }
  /** The host would bring the change back with the next opening of the chat. */
  function claim({ requestId }: ChatMessageRecord): void {
    if (requestId) bridge.providers.claimChatJournal?.(sessionId, [requestId])?.catch(() => {});
  }

  async function keep(
    fileIds: readonly string[] | undefined,
    messageId: string | undefined,
  ): Promise<Decision | undefined> {
    const target = pendingMessage(thread.messages, messageId);
    if (!target) return undefined;
    if (target.requestedAction?.status === 'proposed') return resolveAction(target, 'approve');
    const { proposal } = target;
    // Without `fileIds`, all files are taken. An empty list takes none, and the next line then
    // returns with the proposal still open.
    const files = proposal?.files.filter(({ id }) => fileIds?.includes(id) ?? true) ?? [];
    if (!proposal || files.length === 0) return undefined;

    const answer = await write(folderOf(target), proposal, files);
    if (!answer.success) {
      const error = answer.error || 'Patch did not apply';
      // The proposal stays on the message, so the change is not lost with the failed attempt.
      thread.changeMessage(target.id, (message) => ({
        ...message,
        error,
        actionEvent: { status: 'failed', summary: 'Approved patch failed', detail: error },
      }));
      return { target, success: false, error, isAction: false };
    }
    // The text for the user is split off here so that it is not stored with the applied change.
    const { leftAsTheyAre, ...receipt } = answer;
    const appliedChange: AppliedChange = {
      ...receipt,
      ...{ patch: keptPatch(proposal, files), files, appliedAt: Date.now() },
    };
    // Edits the message as it is now, not `target`, because the thread may have changed during the
    // call.
    thread.changeMessage(target.id, (message) => ({
      ...message,
      ...{ approved: true, appliedChange },
      ...{ error: undefined, proposal: undefined, actionEvent: undefined },
    }));
    if (leftAsTheyAre) reply(leftAsTheyAre, target);
    // Claimed only after success. After a failure the journal keeps its entry.
    claim(target);
    return { target, success: true, isAction: false };
  }

  async function resolveAction(
    target: ChatMessageRecord,
    decision: 'approve' | 'reject',
  ): Promise<Decision> {
    const { id, requestedAction: action } = target;
    const isApproved = decision === 'approve';
    if (!action) return { target, success: false, isAction: true };
    const projectPath = folderOf(target);
    const answer = await attempt(
      () => bridge.providers.resolveChatAction({ projectPath, sessionId, decision, action }),
      isApproved ? 'Apply failed' : 'Cancel failed',
    );
    if (!answer.success) {
      const failed = isApproved ? 'Action did not apply' : 'Action cancellation failed';
      const error = answer.error || failed;
      const summary = action.summary || (isApproved ? 'Action failed' : 'Action cancelled');
      // The status moves from `proposed` to `failed`, so neither `keep` nor `putBack` sends this
      // action to the host a second time.
      thread.changeMessage(id, (message) => ({
        ...message,
        ...{ approved: true, error, requestedAction: { ...action, status: 'failed', error } },
        actionEvent: { status: 'failed', summary, detail: answer.error },
      }));
      return { target, success: false, error, isAction: true };
    }
    const now = Date.now();
    // A declined action always has a text to fall back on. An approved one without a confirmation
    // from the host adds no reply.
    const confirmation = answer.confirmation || (isApproved ? undefined : cancelText(action));
    const status = isApproved ? 'executed' : 'rejected';
    const summary = action.summary || (isApproved ? 'Action executed' : 'Action cancelled');
    thread.changeMessage(id, (message) => ({
      ...message,
      approved: true,
      requestedAction: {
        ...action,
        status,
        ...(isApproved && { approvedAt: now, executedAt: now }),
      },
      actionEvent: { status, summary, detail: confirmation },
    }));
    if (confirmation) reply(confirmation, target);
    // The rejection itself has worked here, but `success` tells whether the action was carried
    // out.
    return { target, success: isApproved, isAction: true };
  }

  async function putBack(messageId: string | undefined): Promise<Decision | undefined> {
    const target = pendingMessage(thread.messages, messageId);
    if (!target) return undefined;
    if (target.requestedAction?.status === 'proposed') return resolveAction(target, 'reject');
    const live = target.proposal?.live;
    let outcome = 'No project files were changed.';
    if (live) {
      const answer = await attempt(
        () => bridge.providers.restoreChatBaseline(folderOf(target), live),
        'Could not put the files back.',
      );
      if (!answer.success) {
        const error = answer.error || 'The files could not be put back.';
        thread.changeMessage(target.id, (message) => ({ ...message, error }));
        // No decision is returned, so the plan runner is not told of a change that is still in the
        // folder.
        return undefined;
      }
      outcome = putBackText(answer);
    }
    const summary = live ? 'Change put back' : 'Change proposal rejected';
    thread.changeMessage(target.id, (message) => ({
      ...message,
      ...{ approved: true, proposal: undefined },
      actionEvent: { status: 'rejected', summary, detail: outcome },
    }));
    reply(live ? outcome : `Cancelled. ${outcome}`, target);
    claim(target);
    return { target, success: true, isAction: false };
  }

  /** One decision at a time: a second click does nothing. */
  async function alone<T>(work: () => Promise<T>): Promise<T | undefined> {
    // No `await` lies between this check and setting the flag, so two quick clicks cannot both
    // pass. `keep` and `putBack` share the flag and also shut each other out.
    if (thread.state.snapshot().approvalInFlight) return undefined;
    thread.setFlags({ approvalInFlight: true });
    try {
      return await work();
    } finally {
      // Cleared after a throw as well. Otherwise the message queue and the retry would stay
      // blocked.
      thread.setFlags({ approvalInFlight: false });
    }
  }

  return {
    keep: (fileIds?: readonly string[], messageId?: string) =>
      alone(() => keep(fileIds, messageId)),
    putBack: (messageId?: string) => alone(() => putBack(messageId)),
  };
}
export type Decisions = ReturnType<typeof decideChanges>;
