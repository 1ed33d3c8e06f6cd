import type { BrowserState } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { useBridgeEvent } from '../app/useBridgeEvent';

const CLOSED: BrowserState = {
  url: '',
  title: '',
  canGoBack: false,
  canGoForward: false,
  loading: false,
  devtoolsOpen: false,
};

/** What the built-in browser shows in this window. */
export function useBrowserState(): BrowserState {
  const [state, setState] = useState<BrowserState>();
  useBridgeEvent(bridge.browser?.onState, setState);
  useEffect(() => {
    const visit = new AbortController();
    bridge.browser?.status?.().then(
      // A state that was pushed meanwhile is newer.
      (first) => !visit.signal.aborted && setState((now) => now ?? first),
      () => undefined,
    );
    return () => visit.abort();
  }, []);
  return state ?? CLOSED;
}
