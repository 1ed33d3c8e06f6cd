import type { ClientNotices } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { useAuthContext } from './AuthProvider';

/** What the account service wants its users to see; nothing while nobody is signed in. */
export function useNotices(): ClientNotices | undefined {
  const { isAuthenticated } = useAuthContext();
  const [notices, setNotices] = useState<ClientNotices>();

  useEffect(() => {
    if (!isAuthenticated || !bridge.app?.getNotices) return;
    const visit = new AbortController();
    let isOld = false;
    const stop = bridge.app.onNoticesChanged?.((changed) => {
      isOld = true;
      setNotices(changed);
    });
    bridge.app.getNotices().then(
      // News that came while we asked is newer than the answer.
      (first) => !visit.signal.aborted && !isOld && setNotices(first),
      () => {}, // The next change brings them.
    );
    return () => {
      visit.abort();
      stop?.();
      setNotices(undefined);
    };
  }, [isAuthenticated]);

  return notices;
}
