import type { Bridge } from '@brenvik/shared-types';

/**
 * The one road from this page to the rest of the system. In an ordinary browser some of its methods are missing:
 * look whether such a method is there before you call it. It is looked up at each use, so a test can put another there.
 */
export const bridge = new Proxy({} as Bridge, {
  get: (_none, name) => (globalThis.platform ?? globalThis.bridge)?.[name as keyof Bridge],
});
