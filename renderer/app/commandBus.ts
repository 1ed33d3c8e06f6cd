import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { useIsCovered } from './coveredScreen';
import { onEvent, raiseEvent } from './windowEvents';

/** What it answers is not read: a command is taken, or nobody owns it. */
type CommandHandler = (arg?: unknown, assistantActionId?: string) => unknown;
/** By command id. An entry that is missing or empty (it may be a getter) leaves the command to the next owner. */
export type CommandHandlers = { readonly [id: string]: CommandHandler | undefined };

/**
 * Runs a command of the menu, a key, the palette, a button or the assistant in whichever component owns it now.
 * False: nobody does. It says nothing of how the work ends.
 */
export function dispatchAppCommand(id: string, arg?: unknown, assistantActionId?: string): boolean {
  return raiseEvent('brenvik:command', { id, arg, assistantActionId });
}

const owners = new Set<() => CommandHandlers>();
const handlerIn = (handlers: CommandHandlers, id: string) =>
  Object.hasOwn(handlers, id) ? handlers[id] : undefined;

/** Whether the command would run now: a menu must not offer what nobody answers. */
export const isCommandOwned = (id: string): boolean =>
  [...owners].some((getHandlers) => handlerIn(getHandlers(), id));

/** Of several owners, the one that subscribed first takes the command. */
export function subscribeCommands(getHandlers: () => CommandHandlers): Stop {
  owners.add(getHandlers);
  const stopHearing = onEvent(
    'brenvik:command',
    ({ id, arg, assistantActionId }, take, isTaken) => {
      const handler = isTaken ? undefined : handlerIn(getHandlers(), id);
      if (!handler) return;
      // Taken first: a handler that fails has still had its turn.
      take();
      handler(arg, assistantActionId);
    },
  );
  return () => {
    owners.delete(getHandlers);
    stopHearing();
  };
}

const NONE: CommandHandlers = {};

/** While the component is on screen and not covered; always the handlers of the latest render. */
export function useCommandHandlers(handlers: CommandHandlers): void {
  const latest = useRef(handlers);
  const isCovered = useIsCovered();
  useLayoutEffect(() => {
    latest.current = isCovered ? NONE : handlers;
  });
  useEffect(() => subscribeCommands(() => latest.current), []);
}

const RETRY_MS = 100;
const LONGEST_WAIT_MS = 3000;

/** For a command whose owner is only just coming to the screen. False: nobody came. */
export async function dispatchWhenOwned(
  id: string,
  arg?: unknown,
  assistantActionId?: string,
): Promise<boolean> {
  for (const end = performance.now() + LONGEST_WAIT_MS; performance.now() < end; ) {
    // After the render that the caller has just asked for.
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    if (dispatchAppCommand(id, arg, assistantActionId)) return true;
  }
  return false;
}
