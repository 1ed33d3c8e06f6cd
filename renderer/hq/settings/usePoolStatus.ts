import { messageOf, type PoolProvider } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { useVisibleInterval } from '../../app/useVisibleInterval';
import { hqBridge } from '../store/hqState';

/** The host may only just be asking the providers when it is asked first. */
const SECOND_LOOK_MS = 1500;
const EVERY_MS = 60_000;
const NOT_AVAILABLE = 'Models are not available right now.';

interface PoolStatus {
  /** Kept when a later reading fails. */
  readonly providers?: readonly PoolProvider[];
  readonly error?: string;
}

async function readPool(): Promise<PoolStatus> {
  try {
    const answer: PoolStatus | undefined = await hqBridge()?.poolStatus?.();
    return answer?.providers ? answer : { error: answer?.error || NOT_AVAILABLE };
  } catch (error) {
    return { error: messageOf(error) };
  }
}

/** The connected providers and what is left of their quotas, while the component is shown. */
export function usePoolStatus(): PoolStatus {
  const [status, setStatus] = useState<PoolStatus>({});
  const visit = useRef<AbortSignal>(null);

  async function look() {
    const during = visit.current;
    const next = await readPool();
    if (during && !during.aborted)
      setStatus(({ providers }) => (next.error ? { providers, error: next.error } : next));
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that it is shown
  useEffect(() => {
    const shown = new AbortController();
    visit.current = shown.signal;
    void look();
    const second = setTimeout(look, SECOND_LOOK_MS);
    return () => {
      shown.abort();
      clearTimeout(second);
    };
  }, []);
  useVisibleInterval(look, EVERY_MS);
  return status;
}
