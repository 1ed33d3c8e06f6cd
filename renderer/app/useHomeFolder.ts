import { bridge } from './bridge';
import { createStore, useStore } from './store';

const homeFolder = createStore<string | undefined>(undefined, async () => {
  const app: Partial<typeof bridge.app> | undefined = bridge.app;
  // Without an answer, paths are shown whole.
  homeFolder.set(await app?.getHomeDir?.().catch(() => undefined));
});

/** For `tildePath`. Unknown at first, and in a page without the desktop. */
export const useHomeFolder = () => useStore(homeFolder);
