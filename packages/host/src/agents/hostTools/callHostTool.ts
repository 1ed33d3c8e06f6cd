/*
 * Runs one tool for a model and turns whatever happens, be it an answer, an error or a stop, into
 * an answer of limited or short text.
 */
import { type Fields, messageOf } from '@brenvik/shared-types';
import type { HostTool, HostToolAnswer } from '../hostTool';
import { clipMiddle } from '../ownLoop/clipMiddle';
import { MOST_CHARS } from '../ownLoop/tool';

const STOPPED: HostToolAnswer = { text: 'Stopped.', isError: true };

/** Answers also when the tool throws, and at once when the call is stopped. */
export async function callHostTool(
  tool: HostTool,
  input: Fields,
  signal: AbortSignal,
): Promise<HostToolAnswer> {
  // An aborted signal would not fire the listener below.
  if (signal.aborted) return STOPPED;
  let stop = () => {};
  const stopped = new Promise<HostToolAnswer>((resolve) => {
    stop = () => resolve(STOPPED);
  });
  signal.addEventListener('abort', stop, { once: true });
  try {
    // A tool may ignore its signal; the race then answers without it.
    const answer = await Promise.race([tool.run(input, signal), stopped]);
    return { ...answer, text: clipMiddle(answer.text, MOST_CHARS) };
  } catch (error) {
    return { text: messageOf(error), isError: true };
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
