import type { Off, ShellOptions, System } from '../contract';
import type { ChromiumWindow } from './chromiumWindow';

const PING_MS = 5000;
const HANGING_PINGS = 3;

/** The browser says nothing of hanging pages while someone drives it, so the shell has to. */
export function watchForHanging(
  windows: () => Iterable<ChromiumWindow>,
  ask: System['ask'],
  { name, log }: ShellOptions,
): Off {
  async function offerRestart(window: ChromiumWindow): Promise<void> {
    const seconds = (HANGING_PINGS * PING_MS) / 1000;
    log?.(`The page of window ${window.id} has not answered for ${seconds} s.`);
    const question = {
      title: name,
      message: `${name} does not answer.`,
      detail: 'You can wait, or load the window again. What was not saved in it is lost then.',
      buttons: ['Wait', 'Load again'],
      cancel: 0,
    };
    const answer = await ask(undefined, question);
    if (answer === 1 && window.isOpen) await window.restart();
  }

  const timer = setInterval(() => {
    for (const window of windows()) {
      if (window.ping() !== HANGING_PINGS) continue;
      // The window may close while the question is open.
      void offerRestart(window).catch(() => undefined);
    }
  }, PING_MS);
  timer.unref();
  return () => clearInterval(timer);
}
