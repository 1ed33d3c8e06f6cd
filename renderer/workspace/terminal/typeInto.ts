import type { Stop } from '@brenvik/shared-types/stop';
import { bridge } from '../../app/bridge';
import { showToast } from '../../app/controls/Toasts';

let hideLast: Stop | undefined;

/** Hands keys to a shell. The user is told when they do not arrive, once for all that are lost together. */
export async function typeInto(id: string, data: string, hasEnded = () => false): Promise<void> {
  const hasArrived = await bridge.terminal?.write?.(id, data).catch(() => false);
  if (hasArrived !== false || hasEnded()) return;
  hideLast?.();
  hideLast = showToast({ tone: 'warn', text: 'Your last keys did not reach the shell.' });
}
