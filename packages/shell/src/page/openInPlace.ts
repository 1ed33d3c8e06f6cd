import type { holdDefault } from './holdDefault';
import type { refuseWindows } from './refuseWindows';

/**
 * Runs in a site, among its own scripts. The frame page hears of a new window only when the browser has created it. So an
 * empty one is asked for, with the wanted address in its hash: nothing is requested twice. It must not reach its opener,
 * because the browser lets neither go on while a debugger is attached.
 */
export function openInPlace(refuse: typeof refuseWindows, hold: typeof holdDefault): void {
  const { open } = window;
  refuse(window, hold, (address) => {
    Reflect.apply(open, window, [
      `about:blank#${encodeURIComponent(address)}`,
      '_blank',
      'noopener',
    ]);
  });
  addEventListener(
    'submit',
    ({ target }) => {
      if (target instanceof HTMLFormElement && target.target) target.rel = 'noopener';
    },
    true,
  );
}
