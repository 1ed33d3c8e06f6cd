/*
 * Keeps the computer awake while remote access wants it and the setting allows it. The wish is
 * remembered even while the setting is off, so that switching it on later takes effect at once.
 */
import { loadSettings, updateSettings } from '@brenvik/state';
import { currentShell } from '../currentShell';
import { STATE_DIR } from '../stateDir';
import { broadcastToRenderers } from '../windowManager';

let release: (() => void) | undefined;
let isWanted = false;

/** The computer does not go to sleep by itself while it can be reached from elsewhere. */
export function holdAwake(): void {
  isWanted = true;
  // Only an explicit false turns this off; an unset value allows it. A hold already taken is not
  // taken twice, as the first release function would be lost.
  if (release || loadSettings(STATE_DIR).remoteKeepAwake === false) return;
  release = currentShell().system.stayAwake('Remote access is on');
}
export function releaseAwake(): void {
  isWanted = false;
  letSleep();
}
function letSleep(): void {
  release?.();
  release = undefined;
}

export function setKeepAwake(on: boolean): void {
  const saved = updateSettings((settings) => ({ ...settings, remoteKeepAwake: on }), STATE_DIR);
  broadcastToRenderers('settings:changed', saved);
  if (!on) letSleep();
  else if (isWanted) holdAwake();
}
