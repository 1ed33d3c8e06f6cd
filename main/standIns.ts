import type { Picture } from '@brenvik/host';

/**
 * What other parts of the app will bring. Each member keeps to their interface and says honestly that it is not there
 * yet; a part that is built takes its lines out of here.
 */

/** The floating orb of the voice assistant. */
export function closePuckWindow(): void {}

/** A picture of the editor for the assistant. */
export const captureEditor = async (): Promise<Picture | null> => null;

export async function callBrowser(method: string): Promise<unknown> {
  if (method === 'previewStatus') return null;
  return { ok: false, text: 'The built-in browser is not part of this version yet.' };
}

/** Paired clients hear of a changed state through the remote access. */
export function refreshStateSync(): void {}
export function relayIfRemoteOn(): void {}
export function restoreRemoteFromDaemon(): void {}
export function cleanupRemote(): void {}
