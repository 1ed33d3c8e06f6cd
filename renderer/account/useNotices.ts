import type { ClientNotices } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { useAuthContext } from './AuthProvider';

/** The notices of the account service for the signed-in user. */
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
      // An event that came meanwhile is newer than the answer.
      (first) => !visit.signal.aborted && !isOld && setNotices(first),
      () => {}, // The next change event brings the notices.
    );
    return () => {
      visit.abort();
      stop?.();
      setNotices(undefined);
    };
  }, [isAuthenticated]);

  return notices;
}
