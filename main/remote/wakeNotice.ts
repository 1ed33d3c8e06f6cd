import { currentShell } from '../currentShell';
import { getTrackedWindows, sendToPage } from '../windowManager';
import { remoteState } from './remoteAccess';

const LOOK_MS = 10_000;
const LONG_SLEEP_MS = 5 * 60 * 1000;
const MINUTE_MS = 60_000;

/** "7 min", "1 h 30 min" */
export function sleptFor(ms: number): string {
  const minutes = Math.round(ms / MINUTE_MS);
  if (minutes < 60) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest > 0 ? ` ${rest} min` : ''}`;
}

/** Tells the user after a long sleep that the computer could not be reached meanwhile. */
export function watchSleep(): void {
  let wall = Date.now();
  let awake = performance.now();
  let wasOn = false;
  setInterval(() => {
    // The second clock stands still while the computer sleeps.
    const sleptMs = Date.now() - wall - (performance.now() - awake);
    wall = Date.now();
    awake = performance.now();
    const { isOn } = remoteState();
    if (wasOn && isOn && sleptMs >= LONG_SLEEP_MS) tell(sleptMs);
    wasOn = isOn;
  }, LOOK_MS).unref();
}

function tell(sleptMs: number): void {
  const notice = {
    title: `This computer was asleep for ${sleptFor(sleptMs)}`,
    body: 'Your phone and browsers could not reach it meanwhile. A cloud host keeps projects reachable while it sleeps.',
  };
  const shown = currentShell().system.notify(notice, () => {
    const [window] = getTrackedWindows();
    if (!window) return;
    if (window.state === 'minimized') void window.setState('normal');
    void window.focus();
    sendToPage(window, 'remote:showHosts');
  });
  shown.catch(() => {
    // The system shows no notices.
  });
}
