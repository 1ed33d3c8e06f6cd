import type { AssistantActivity, AssistantStatus } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useVisibleInterval } from '../../app/useVisibleInterval';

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

/** What the assistant reads and uses, the latest last. Another key starts a new subscription. */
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

/** What runs in the workspace now. A hidden page does not ask. */
export function useAssistantStatus(enabled: boolean, projectPath: string): AssistantStatus {
  const [status, setStatus] = useState(NOTHING);
  async function look() {
    const answer = await bridge.assistant?.status?.().catch(() => undefined);
    if (answer) setStatus(answer);
  }
  const lookNow = useEffectEvent(look);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project is read at once
  useEffect(() => {
    void lookNow();
  }, [projectPath]);
  useVisibleInterval(look, STATUS_MS, enabled);
  return status;
}
