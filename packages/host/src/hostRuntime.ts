import type { Stop } from '@brenvik/shared-types';
import type { HostCore } from './hostCore';
import { startServices } from './startHost';

let stopServices: Stop | undefined;

/** Every channel of the host is answered when this returns. */
export function startHost(core: HostCore): void {
  stopServices ??= startServices(core);
}

export function stopHost(): void {
  stopServices?.();
  stopServices = undefined;
}

/*
 * Chat turns and voice sessions come with their own services. Until then nothing runs that quitting must wait for.
 */
export function beginHostShutdown(): void {}
export async function drainChatTurns(_atMostMs: number): Promise<void> {}
export function closeAllLiveSessions(): void {}
export function scheduleChatStorageSweep(): void {}
