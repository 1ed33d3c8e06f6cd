/*
 * Listens on the bridge for what the assistant asks of this window, does it, and sends results
 * back under the id of the request. Actions, reverts and the two kinds of command all pass through
 * doneOnce, so a repeated request is not carried out twice. When that yields undefined, the first
 * run is still going and will report by itself, so the handlers stay silent.
 */
import { messageOf } from '@brenvik/shared-types/result';
import { useEffect, useRef } from 'react';
import { bridge } from '../../app/bridge';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { type AppHands, runAppCommand } from './appCommands';
import { doneOnce } from './doneOnce';
import type { Told } from './gitOperations';
import { leaveKeyboard } from './leaveKeyboard';
import { type ActionOutcome, performAction, revertAction } from './performAction';
import { runWindowCommand } from './windowCommands';

const UNCERTAIN =
  'The window was loaded again meanwhile, so it is not known whether this was done. Look before you try again.';

/** A command for the window, which gets exactly one answer, whatever fails. */
async function answered<Answer extends Told>(
  now: () => AppHands,
  run: (hands: () => AppHands) => Promise<Answer>,
): Promise<Answer | Told> {
  try {
    // Throws when nobody is signed in, before the handling of the focus begins; the catch turns it
    // into an answer.
    now();
    return await leaveKeyboard(() => run(now));
  } catch (error) {
    return { ok: false, detail: messageOf(error) };
  }
}

/** Does what the assistant asks of this window. The service has asked the user before, where it has to. */
export function useAssistantActs(hands: AppHands | undefined): void {
  const latest = useRef(hands);
  // Has no dependency list, so it runs after each render and the ref follows the newest hands.
  useEffect(() => {
    latest.current = hands;
  });
  // Acts get this function rather than the hands themselves. One that waits for a project to open
  // then sees the tabs as they are at that moment, not as they were when the request came.
  function now(): AppHands {
    if (!latest.current) throw new Error('Nobody is signed in to this window.');
    return latest.current;
  }
  const { assistant } = bridge;

  useBridgeEvent(assistant?.onPerformAction, async (action) => {
    const { id } = action;
    const uncertain: ActionOutcome = { success: false, error: UNCERTAIN };
    const perform = () => leaveKeyboard(() => performAction(action, now));
    // The prefix keeps kinds of request apart: an action and its revert share an id, and without
    // it the revert would be taken for already done.
    const outcome = await doneOnce(`action ${id}`, perform, uncertain);
    if (!outcome) return;
    // A success without a shell, as with a chat, sends nothing from here.
    if (!outcome.success) assistant.actionFailed(id, outcome.error);
    else if (outcome.terminalId) assistant.actionStarted?.(id, outcome.terminalId);
  });
  useBridgeEvent(assistant?.onRevertAction, (action) => {
    // Wrapped in an object because doneOnce reads a bare undefined as still under way.
    const revert = async () => ({ done: await revertAction(action) });
    void doneOnce(`revert ${action.id}`, revert, { done: undefined });
  });
  useBridgeEvent(assistant?.onWindowCommand, async ({ id, command }) => {
    const run = () => answered(now, (hands) => runWindowCommand(command, hands));
    const answer = await doneOnce(`window ${id}`, run, { ok: false, detail: UNCERTAIN });
    if (answer) assistant.windowCommandResult?.({ id, ...answer });
  });
  useBridgeEvent(assistant?.onAppCommand, async ({ id, command }) => {
    const run = () => answered(now, (hands) => runAppCommand(command, hands));
    const answer = await doneOnce(`app ${id}`, run, { ok: false, detail: UNCERTAIN });
    if (answer) assistant.appCommandResult?.({ id, ...answer });
  });
}
