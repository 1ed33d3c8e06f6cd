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

export { listAgentRuns } from './agents/runs/startAgentRuns';
export { countChatTurns, drainChatTurns } from './chat/startChatTurns';
export { countCompanyWork } from './hq/startHq';

/* Nothing is left for these two: chats end in `drainChatTurns`, and a call of the assistant in `stopHost`. */
export function beginHostShutdown(): void {}
export function closeAllLiveSessions(): void {}
/** The host cleans up by itself, some minutes after its start and then daily. */
export function scheduleChatStorageSweep(): void {}
