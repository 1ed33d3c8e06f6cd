/*
 * Has the windows that `windows` yields check their pages twice a second, until the returned
 * function is called.
 */
import type { Off } from '../contract';
import type { ChromiumWindow } from './chromiumWindow';

const CHECK_MS = 500;

export function watchForHanging(windows: () => Iterable<ChromiumWindow>): Off {
  const timer = setInterval(() => {
    for (const window of windows()) window.checkPage();
  }, CHECK_MS);
  // Otherwise this timer alone would keep the process alive.
  timer.unref();
  return () => clearInterval(timer);
}
