import type { AssistantActivity, AssistantStatus } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

const KEPT_ACTIVITY = 60;
const STATUS_MS = 4000;
const NOTHING: AssistantStatus = {
  terminals: 0,
  busy: 0,
  running: [],
  servers: [],
  branch: null,
  project: null,
};

/** What the assistant looks at and uses, the latest last. Another key begins a new subscription. */
export function useAssistantActivity(key: string) {
  const [items, setItems] = useState<readonly AssistantActivity[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the conversation
  useEffect(
    () =>
      bridge.assistant?.onActivity?.((item) =>
        setItems((shown) => [...shown, item].slice(-KEPT_ACTIVITY)),
      ),
    [key],
  );
  return { items, clear: () => setItems([]) };
}

/** What runs in the workspace now. While the page is hidden nobody asks. */
export function useAssistantStatus(enabled: boolean, projectPath: string): AssistantStatus {
  const [status, setStatus] = useState(NOTHING);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project is asked about at once
  useEffect(() => {
    const visit = new AbortController();
    let isLate = false;
    async function look() {
      const answer = await bridge.assistant?.status?.().catch(() => undefined);
      if (answer && !visit.signal.aborted) setStatus(answer);
    }
    function tick() {
      isLate = document.hidden;
      if (!isLate) void look();
    }
    void look();
    if (!enabled) return () => visit.abort();
    const timer = setInterval(tick, STATUS_MS);
    document.addEventListener('visibilitychange', () => isLate && tick(), {
      signal: visit.signal,
    });
    return () => {
      visit.abort();
      clearInterval(timer);
    };
  }, [enabled, projectPath]);
  return status;
}
