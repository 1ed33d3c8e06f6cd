import type { ProviderInfo, QuotaInfo } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { bridge } from './bridge';
import { useRepeated } from './useRepeated';

const REFRESH_MS = 60_000;

export interface ProviderRow extends Pick<ProviderInfo, 'id' | 'label'> {
  readonly connected: boolean;
  readonly plan?: string;
  readonly error?: string;
  /** The last known one, also while it is read again. */
  readonly quota?: QuotaInfo;
}

/** The providers with what is left of each quota. */
export function useProviders() {
  const [providers, setProviders] = useState<readonly ProviderRow[]>([]);
  const [isLoading, setLoading] = useState(true);
  const [isRefreshing, setRefreshing] = useState(true);
  const load = useRef<AbortController>(undefined);
  useEffect(() => () => load.current?.abort(), []);

  async function refresh() {
    load.current?.abort();
    const visit = new AbortController();
    load.current = visit;
    setRefreshing(true);
    const list = (await bridge.providers?.list?.().catch(() => [])) ?? [];
    if (visit.signal.aborted) return;
    setProviders((before) =>
      list.map(({ id, label, status }) => ({
        ...{ id, label, connected: status?.connected ?? false },
        ...{ plan: status?.plan, error: status?.error },
        quota: before.find((row) => row.id === id)?.quota,
      })),
    );
    setLoading(false);
    const connected = list.filter(({ status }) => status?.connected);
    await Promise.all(
      connected.map(async ({ id }) => {
        const quota = await bridge.providers.quota(id).catch(() => undefined);
        if (!quota || visit.signal.aborted) return;
        setProviders((rows) => rows.map((row) => (row.id === id ? { ...row, quota } : row)));
      }),
    );
    if (!visit.signal.aborted) setRefreshing(false);
  }
  useRepeated(refresh, REFRESH_MS);

  return { providers, isLoading, isRefreshing, refresh };
}
