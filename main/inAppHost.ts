type Host = typeof import('@brenvik/host');

let host: Host | undefined;

/** Undefined as long as the host runs in the background service. */
export const inAppHost = () => host;
export function setInAppHost(loaded: Host): void {
  host = loaded;
}
