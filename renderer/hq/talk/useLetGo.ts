import { useEffect } from 'react';
import { useIsCovered } from '../../app/coveredScreen';
import { hqActions } from '../store/hqActions';

const READ_MS = 1500;

/** An agent who has answered goes back to work when the user has had the answer before them for a moment. */
export function useLetGo(agentId: string, isShown: boolean): void {
  const isRead = !useIsCovered() && isShown;
  useEffect(() => {
    if (!isRead) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      clearTimeout(timer);
      if (!document.hidden) timer = setTimeout(() => void hqActions.endChat(agentId), READ_MS);
    };
    wait();
    document.addEventListener('visibilitychange', wait);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', wait);
    };
  }, [agentId, isRead]);
}
