import { desktopServices } from './desktopServices';
import { hostBus } from './host';
import { setInAppHost } from './inAppHost';
import { STATE_DIR } from './stateDir';

/**
 * Loads the host for this process and answers the function that starts it. An ordinary start never comes here, because
 * the host brings the native parts of the terminals and of the file watcher with it.
 */
export async function loadInAppHost(): Promise<() => void> {
  const loaded = await import('@brenvik/host');
  return () => {
    setInAppHost(loaded);
    loaded.startHost({ ...hostBus, desktop: desktopServices, stateDir: STATE_DIR });
  };
}
