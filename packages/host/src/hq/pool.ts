import {
  type ConnectedModel,
  IPC,
  type PoolProvider,
  type QuotaInfo,
  type Stop,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import type { CompanyLog } from './companyLog';
import { type Records, recordAs } from './records';

type PoolUsage = PoolProvider['usage'];
/** What each provider did for the company in one month. */
export interface MonthUsage {
  /** "2026-12" */
  readonly month: string;
  readonly providers: Readonly<Record<string, PoolUsage>>;
}

const NOTHING: PoolUsage = {
  ...{ turns: 0, tokens: 0, costUsd: 0 },
  ...{ fallbacksTo: 0, fallbacksFrom: 0, crossReviews: 0 },
};
const NEAR = 0.9;
/** Pages ask again in a moment. */
const PATIENCE_MS = 1000;

function thisMonth(): string {
  const now = new Date();
  return `${now.getFullYear()}-${String(now.getMonth() + 1).padStart(2, '0')}`;
}
const usageOf = (log: CompanyLog): MonthUsage['providers'] => {
  const stored = log.record('usage');
  return stored?.month === thisMonth() ? stored.providers : {};
};

/** To be stored together with what is counted. */
export function countUse(
  log: CompanyLog,
  uses: readonly (readonly [provider: string, Partial<PoolUsage>])[],
): Records {
  const providers = { ...usageOf(log) };
  for (const [provider, more] of uses) {
    const before = providers[provider] ?? NOTHING;
    const sums = Object.entries(before).map(([name, value]) => [
      name,
      value + (more[name as keyof PoolUsage] ?? 0),
    ]);
    providers[provider] = Object.fromEntries(sums) as unknown as PoolUsage;
  }
  return recordAs('usage', { month: thisMonth(), providers });
}

/** A user who signs in again, or pastes a new key, wants the work to go on. */
export function forgetAbsences({ events }: HostCore, log: CompanyLog): Stop {
  return events.subscribe(({ channel, args: [provider] }) => {
    if (channel !== IPC.providerModels.changed) return;
    const names = log.names('away:').filter((name) => name.startsWith(`away:${provider}/`));
    if (names.length > 0)
      log.write([], Object.assign({}, ...names.map((name) => recordAs(name, undefined))));
  });
}

/** The providers that the company can work with, how much of their limits is used, and what they did this month. */
export function startPool({ router }: HostCore, log: CompanyLog): Stop {
  /** Programs need seconds to tell their limits, so the last known ones are answered. */
  const quotas = new Map<string, QuotaInfo>();
  const look = async (id: string) =>
    void quotas.set(id, (await router.invoke(OWN_REQUEST, IPC.providers.quota, [id])) as QuotaInfo);

  return router.register(IPC.hq.poolStatus, async (context) => {
    const connected = (await router.invoke(
      context,
      IPC.providers.listConnectedModels,
      [],
    )) as readonly ConnectedModel[];
    const ids = [...new Set(connected.map(({ providerId }) => providerId))];
    const looking = Promise.allSettled(ids.map(look));
    await Promise.race([looking, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
    const usage = usageOf(log);
    const providers = ids.map((providerId): PoolProvider => {
      const { label, windows = [] } = quotas.get(providerId) ?? {};
      return {
        ...{ providerId, windows, ...(label && { label }) },
        nearLimit: windows.some(({ utilization = 0 }) => utilization >= NEAR),
        usage: usage[providerId] ?? NOTHING,
        models: connected
          .filter((one) => one.providerId === providerId)
          .map(({ model: { id, tier } }) => ({ id, tier })),
      };
    });
    return { providers };
  });
}
