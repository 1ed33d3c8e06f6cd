import { failure, type Result } from '@brenvik/shared-types/result';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { pause, waitUntil } from './reachWorkspace';

const RETRY_MS = 250;
const TRIES = 40;
/** Programs that read a pasted block as one take an Enter in it for a line of text. */
const ENTER_DELAY_MS = 140;
const PANE_START_MS = 1500;

interface Typing {
  readonly delayMs: number;
  readonly enter: boolean;
  /** The user has taken the act back. */
  readonly signal: AbortSignal;
}

/** Types a text into a shell, which may still be starting. */
export async function typeIntoTerminal(
  id: string,
  text: string,
  { delayMs, enter, signal }: Typing,
): Promise<Result> {
  await pause(delayMs);
  for (let tries = 1; ; tries += 1) {
    if (signal.aborted) return failure('It was taken back before it began.');
    try {
      if (await bridge.terminal.write(id, text)) break;
    } catch {
      // It may have arrived, so it is not typed a second time.
      return failure('The terminal could not receive the task.');
    }
    if (tries === TRIES) return failure('The terminal did not accept the task.');
    await pause(RETRY_MS);
  }
  if (enter) {
    await pause(ENTER_DELAY_MS);
    await bridge.terminal.write(id, '\r').catch(() => false);
  }
  return { success: true };
}

/**
 * Waits for the process of a new shell. Its pane starts it, in the right size. The page of a minimized window draws no
 * pane, so then it is started here, which also tells why a shell cannot start.
 */
export async function shellStarted(id: string, folder: string): Promise<Result> {
  const takesText = async () =>
    (await bridge.terminal?.write?.(id, '').catch(() => false)) === true;
  if (await waitUntil(takesText, PANE_START_MS)) return { success: true };
  return ask(bridge.terminal?.create?.(id, folder), 'The shell did not start.');
}
