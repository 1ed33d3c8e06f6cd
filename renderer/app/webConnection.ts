import type { WebConnection } from '@brenvik/shared-types';
import { createStore, useStore } from './store';

/** How this page is connected to the user's computer. Undefined in a window of the desktop. */
const connection = createStore<WebConnection | undefined>(
  globalThis.__brenvikConnection?.current(),
  async () => {
    addEventListener('brenvik:connection', ({ detail }: CustomEventInit<WebConnection>) =>
      connection.set(detail),
    );
    connection.set(globalThis.__brenvikConnection?.current());
  },
);
export const useWebConnection = () => useStore(connection);

export const webConnectionControl = () => globalThis.__brenvikConnection;
