import { createHash } from 'node:crypto';
import { dutyTrigger, isSpaceRoom, nextCronAt, type Stop } from '@brenvik/shared-types';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import { gather } from '../gather';
import { companyOf, grantOf, rosterOf } from '../people';
import { titleFrom } from '../staffing/lending';
import { callAgent, callForDuty } from './callAgent';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

const short = (...parts: readonly unknown[]) =>
  createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 16);

interface Schedule {
  readonly id: string;
  readonly spec: string;
  /** What becomes due. The cause makes the id of an errand. */
  readonly wake: (log: CompanyLog, cause: string) => Outcome;
}

function schedulesOf(log: CompanyLog): readonly Schedule[] {
  const own = rosterOf(log).flatMap((agent) =>
    agent.triggers.flatMap((trigger): Schedule[] => {
      if (trigger.kind !== 'cron') return [];
      const { spec, task } = trigger;
      const text = task?.trim() || agent.description || 'Do your regular work';
      return [
        {
          ...{ id: `agent-${short(agent.id, spec, task)}`, spec },
          wake: (now, id) => callAgent(now, agent, { id, why: titleFrom(text), text }),
        },
      ];
    }),
  );
  const duties = companyOf(log).grants.flatMap((grant) =>
    (grant.duties ?? []).flatMap((duty): Schedule[] => {
      const trigger = dutyTrigger(duty);
      if (!duty.on || trigger.kind !== 'cron' || isSpaceRoom(grant)) return [];
      const { projectId } = grant;
      return [
        {
          ...{ id: `duty-${short(projectId, duty.id, trigger.spec)}`, spec: trigger.spec },
          wake(now, cause) {
            const current = grantOf(now, projectId);
            return current ? callForDuty(now, current, duty, cause) : {};
          },
        },
      ];
    }),
  );
  return [...own, ...duties];
}

/**
 * What the clock has made due. The record says up to when each schedule was looked at, so that a minute counts once.
 * After a night without the service one errand stands for all that were missed. What falls into a pause is left out.
 */
export function lookAtClock(log: CompanyLog, now: number): Outcome {
  const before = log.record('schedules') ?? {};
  const acts = gather(log);
  const schedules: Record<string, number> = {};
  for (const { id, spec, wake } of schedulesOf(log)) {
    const known = before[id] ?? now;
    // The computer's clock may have been ahead. Without this, nobody is called until it is there again.
    const since = known - now > HOUR_MS ? now : known;
    const next = now > since ? nextCronAt(spec, since, now - since) : undefined;
    // The record changes only now and then: each write costs the disk something.
    schedules[id] = next === undefined && now - since < HOUR_MS ? since : now;
    // Whoever has not come to the last one yet gets no second.
    const isWaiting = log.names('errand:').some((name) => name.startsWith(`errand:${id}-`));
    if (next === undefined || isWaiting || log.record('paused')) continue;
    acts.add(wake(acts.log, `${id}-${next / MINUTE_MS}`));
  }
  const isSame = JSON.stringify(schedules) === JSON.stringify(before);
  if (!isSame) acts.add({ records: { schedules } });
  return acts.outcome();
}

/** Looks at the clock at the start of every minute. */
export function startSchedules(log: CompanyLog): Stop {
  let timer = setTimeout(look, 0);
  function look() {
    timer = setTimeout(look, MINUTE_MS - (Date.now() % MINUTE_MS) + 50);
    timer.unref();
    const { news = [], records = {} } = lookAtClock(log, Date.now());
    if (news.length > 0 || Object.keys(records).length > 0) log.write(news, records);
  }
  return () => clearTimeout(timer);
}
