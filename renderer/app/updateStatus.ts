import type { UpdateStatus } from '@brenvik/shared-types';
import { bridge } from './bridge';
import { createStore, useStore } from './store';

const UNKNOWN: UpdateStatus = { status: 'idle' };

const updateStatus = createStore<UpdateStatus>(UNKNOWN, async () => {
  if (!bridge.update) return; // the web client has no updater
  bridge.update.onStatus?.(updateStatus.set);
  const first = await bridge.update.getStatus?.().catch(() => UNKNOWN);
  // No answer leaves it idle; an event that came while we asked is newer than the answer.
  if (first && updateStatus.snapshot() === UNKNOWN) updateStatus.set(first);
});

export const useUpdateStatus = () => useStore(updateStatus);

/** There is another version, here or on its way. */
export const isUpdatePending = ({ status }: UpdateStatus) =>
  status === 'available' || status === 'downloading' || status === 'downloaded';

export function updateStatusLabel(update: UpdateStatus): string {
  switch (update.status) {
    case 'checking':
      return 'Checking…';
    case 'available':
      return `Version ${update.version} available`;
    case 'downloading':
      return `Downloading ${update.version}… ${update.progress ?? 0}%`;
    case 'downloaded':
      return `Version ${update.version} ready — installs on quit`;
    case 'not-available':
      return 'Up to date';
    case 'error':
      return update.error || 'Update check failed';
    case 'idle':
      return 'Not checked yet';
  }
}
