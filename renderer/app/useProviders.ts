/*
 * Lists the providers in two steps: `refresh` first replaces the rows, then fills in the quota of
 * each connected one as it arrives. It runs at once, every minute and when the models change; a
 * newer run aborts the signal of the older one, whose late answers are then dropped.
 * `refreshProvider` takes a single row instead, and ends either with a message that goes away by
 * itself or with a new quota and an invalidated model cache. Unmounting aborts both paths and
 * stops the message timers.
 */
import type { ProviderInfo, ProviderStatus, QuotaInfo } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { bridge } from './bridge';
import { invalidateModelCache } from './connectedModels';
import { refreshErrorText, TimeLimitError } from './refreshErrorText';
import { useBridgeEvent } from './useBridgeEvent';
import { useRepeated } from './useRepeated';

const REFRESH_MS = 60_000;
const MODELS_LIMIT_MS = 30_000;
const QUOTA_LIMIT_MS = 15_000;
const ERROR_SHOWN_MS = 5000;

export interface ListedProvider
  extends Pick<ProviderInfo, 'id' | 'label'>,
    Partial<Pick<ProviderInfo, 'beta' | 'authMethod' | 'installable'>>,
    Pick<ProviderStatus, 'connected' | 'installed' | 'plan' | 'error'> {
  /** The last known one, also while it is read again. */
  readonly quota?: QuotaInfo;
}

/**
 * A failure is a value here, so `Promise.all` in `refreshProvider` waits for both attempts instead
 * of rejecting at the first failure.
 */
type Attempt<T> = { readonly value: T } | { readonly error: string };

/**
 * The limit ends the waiting, not the work: a call that loses the race runs on, and its result is
 * ignored.
 */
async function attempt<T>(
  kind: 'models' | 'quota',
  limitMs: number,
  work: () => Promise<T>,
): Promise<Attempt<T>> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimeLimitError()), limitMs);
  });
  try {
    return { value: await Promise.race([work(), late]) };
  } catch (failure) {
    return { error: refreshErrorText(kind, failure) };
  } finally {
    // After a quick answer the timer would otherwise stay pending for the rest of the limit.
    clearTimeout(timer);
  }
}

/**
 * The models themselves are not handed on. The caller only needs to know that some came, and an
 * empty list counts as a failure.
 */
async function readModels(id: string): Promise<void> {
  const models = await bridge.providers.refreshModels(id);
  if (!models?.length) throw new Error('No models came back');
}
async function readQuota(id: string): Promise<QuotaInfo> {
  const quota = await bridge.providers.quota(id);
  // A stale answer is an error here, with its note as the message, whereas `refresh` puts it into
  // the row as it is.
  if (quota?.stale) throw new Error(quota.note || 'The provider did not answer');
  return quota;
}

const without = <T>(record: Readonly<Record<string, T>>, id: string) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => key !== id));

/** The providers with what is left of each quota. */
export function useProviders() {
  const [providers, setProviders] = useState<readonly ListedProvider[]>([]);
  // The first list to arrive ends this for good, while `isRefreshing` comes back with each run.
  const [isLoading, setLoading] = useState(true);
  const [isRefreshing, setRefreshing] = useState(true);
  const [refreshingIds, setRefreshingIds] = useState<Readonly<Record<string, true>>>({});
  const [refreshErrors, setRefreshErrors] = useState<Readonly<Record<string, string>>>({});
  const load = useRef<AbortController>(undefined);
  const errorTimers = useRef(new Map<string, ReturnType<typeof setTimeout>>());
  // Lasts as long as the mount, unlike `load`, which each `refresh` replaces. So a periodic
  // refresh does not cancel a running `refreshProvider`.
  const life = useRef<AbortController>(undefined);
  useEffect(() => {
    const timers = errorTimers.current;
    const visit = new AbortController();
    life.current = visit;
    return () => {
      visit.abort();
      load.current?.abort();
      for (const timer of timers.values()) clearTimeout(timer);
    };
  }, []);

  const setQuota = (id: string, quota: QuotaInfo) =>
    setProviders((rows) => rows.map((row) => (row.id === id ? { ...row, quota } : row)));

  async function refresh() {
    load.current?.abort();
    const visit = new AbortController();
    load.current = visit;
    setRefreshing(true);
    // A failed call and a client without one both give an empty list, so loading still ends.
    const list = (await bridge.providers?.list?.().catch(() => [])) ?? [];
    if (visit.signal.aborted) return;
    // The list brings no quota, so it is carried over by id. Taking it from `before` inside the
    // updater also keeps one that `refreshProvider` stored while the list was on its way.
    setProviders((before) =>
      list.map(({ id, label, beta, authMethod, installable, status }) => ({
        ...{ id, label, beta, authMethod, installable: installable ?? false },
        ...{ connected: status?.connected ?? false, installed: status?.installed },
        ...{ plan: status?.plan, error: status?.error },
        quota: before.find((row) => row.id === id)?.quota,
      })),
    );
    setLoading(false);
    const connected = list.filter(({ status }) => status?.connected);
    await Promise.all(
      connected.map(async ({ id }) => {
        // Each answer goes into its own row, so a slow provider does not hold back the others, and
        // a failed one keeps its former quota.
        const quota = await bridge.providers.quota(id).catch(() => undefined);
        if (quota && !visit.signal.aborted) setQuota(id, quota);
      }),
    );
    // An overtaken run leaves the flag alone, since it now belongs to the newer run.
    if (!visit.signal.aborted) setRefreshing(false);
  }
  useRepeated(refresh, REFRESH_MS);
  // A slow program has answered, or another account is in use.
  useBridgeEvent(bridge.providers?.onModelsChanged, () => void refresh());

  function showError(id: string, error: string | undefined): void {
    // The old timer must go first. With errors at 0 s and 3 s it would otherwise remove the second
    // one at 5 s, after only 2 s, instead of at 8 s.
    clearTimeout(errorTimers.current.get(id));
    errorTimers.current.delete(id);
    setRefreshErrors((errors) => (error ? { ...errors, [id]: error } : without(errors, id)));
    if (!error) return;
    const timer = setTimeout(() => showError(id, undefined), ERROR_SHOWN_MS);
    errorTimers.current.set(id, timer);
  }

  /** Reads the models and the usage of one provider again, and tells for a moment what went wrong. */
  async function refreshProvider(id: string): Promise<void> {
    const visit = life.current;
    const isConnected = providers.some((row) => row.id === id && row.connected);
    setRefreshingIds((ids) => ({ ...ids, [id]: true }));
    const [models, quota] = await Promise.all([
      attempt('models', MODELS_LIMIT_MS, () => readModels(id)),
      isConnected ? attempt('quota', QUOTA_LIMIT_MS, () => readQuota(id)) : undefined,
    ]);
    if (visit?.signal.aborted) return;
    setRefreshingIds((ids) => without(ids, id));
    // There is one message per provider, and a failure of the models goes before one of the quota.
    // Only when neither failed are the quota stored and the cache invalidated.
    if ('error' in models) showError(id, models.error);
    else if (quota && 'error' in quota) showError(id, quota.error);
    else {
      if (quota) setQuota(id, quota.value);
      invalidateModelCache();
      showError(id, undefined);
    }
  }

  return {
    ...{ providers, isLoading, isRefreshing, refresh },
    ...{ refreshProvider, refreshingIds, refreshErrors },
  };
}
