import { desktopServices } from './desktopServices';
import { hostBus } from './host';
import { STATE_DIR } from './stateDir';

let host: typeof import('@brenvik/host') | undefined;

/** Undefined as long as the host runs in the background service. */
export const inAppHost = () => host;

/**
 * Loads the host for this process and answers the function that starts it. An ordinary start never comes here, because
 * the host brings the native parts of the terminals and of the file watcher with it.
 */
export async function loadInAppHost(): Promise<() => void> {
  const loaded = await import('@brenvik/host');
  return () => {
    host = loaded;
    host.startHost({ ...hostBus, desktop: desktopServices, stateDir: STATE_DIR });
  };
}
