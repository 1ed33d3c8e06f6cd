import type { AssistantActivity, AssistantStatus } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useBridgeEvent } from '../../app/useBridgeEvent';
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

/** The tools that the assistant has used since the caller appeared, the latest last. */
export function useAssistantActivity() {
  const [items, setItems] = useState<readonly AssistantActivity[]>([]);
  useBridgeEvent(bridge.assistant?.onActivity, (item) =>
    setItems((shown) => [...shown, item].slice(-KEPT_ACTIVITY)),
  );
  return { items, clear: () => setItems([]) };
}

/** What runs in the workspace now. A hidden page does not ask. */
export function useAssistantStatus(projectPath: string): AssistantStatus {
  const [status, setStatus] = useState(NOTHING);
  const isShown = useEffectEvent((path: string) => path === projectPath);
  async function look() {
    const answer = await bridge.assistant?.status?.(projectPath).catch(() => undefined);
    // The user may have gone to another project meanwhile.
    if (answer && isShown(projectPath)) setStatus(answer);
  }
  const lookNow = useEffectEvent(look);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project is read at once
  useEffect(() => {
    void lookNow();
  }, [projectPath]);
  useVisibleInterval(look, STATUS_MS);
  return status;
}
