import type { holdDefault } from './holdDefault';
import type { refuseWindows } from './refuseWindows';

/**
 * Runs in a site, among its own scripts. The frame page hears of a new window only when the browser has created it. So an
 * empty one is asked for, with the wanted address in its hash: nothing is requested twice. It must not reach its opener,
 * because the browser lets neither go on while a debugger is attached.
 */
export function openInPlace(refuse: typeof refuseWindows, hold: typeof holdDefault): void {
  const { open, setTimeout: later, encodeURIComponent: encode } = window;
  const apart = 500;
  let wanted: string | undefined;
  let isResting = false;
  function openLatest() {
    isResting = wanted !== undefined;
    if (wanted === undefined) return;
    open.call(window, `about:blank#${encode(wanted)}`, '_blank', 'noopener');
    wanted = undefined;
    later(openLatest, apart);
  }
  refuse(window, hold, (address) => {
    wanted = address;
    // Each window costs the browser a moment. After hundreds, it would show no site for minutes.
    if (!isResting) later(openLatest);
    isResting = true;
  });
  addEventListener(
    'submit',
    ({ target }) => {
      if (target instanceof HTMLFormElement && target.target) target.rel = 'noopener';
    },
    true,
  );
}
