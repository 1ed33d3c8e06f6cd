/*
 * Starts a test host around a company log, with errands, inbox, delivery and engine, where a
 * callback of the test answers for the people. The engine takes work from the sources of the
 * errands, each task reaches that callback, and its answer goes back to the errands. Tests follow
 * along through the events in the log and through the list of tasks. Both waiting helpers poll the
 * log, so they need the services to have opened it.
 */
import {
  type ConnectedModel,
  type HqCompany,
  IPC,
  type OfficeEvent,
  type ProjectGrant,
  STARTER_SPECIALIST,
  STARTER_TEAM,
  type StaffAgent,
  stopAll,
} from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect } from 'vitest';
import type { AgentAnswer, AgentTask } from '../hq/askAgent';
import { type CompanyLog, openCompanyLog } from '../hq/companyLog';
import { startDelivery } from '../hq/delivery';
import { startEngine } from '../hq/engine';
import { startInbox } from '../hq/inbox';
import { createErrands } from '../hq/startErrands';
import { startTestHost } from './testHost';

export const GARDEN: ProjectGrant = {
  ...{ projectId: '/code/garden', name: 'Garden', path: '/code/garden', scope: 'run', team: [] },
  ...{ budgetUsdPerDay: 0, branches: [], grantedAt: Date.now() },
};
/**
 * Later spreads win: first the fields of the starter, then id and name, then what the caller
 * passes. An id outside the starter team gets the specialist's fields, but still its own id as its
 * name.
 */
export const person = (id: string, more: Partial<StaffAgent> = {}): StaffAgent => ({
  ...(STARTER_TEAM.find((agent) => agent.id === id) ?? STARTER_SPECIALIST),
  ...{ id, name: id, ...more },
});
export const ASSISTANT = person('ada', { position: 'assistant', mode: 'ask' });

const MODELS: readonly ConnectedModel[] = ['fast', 'balanced', 'max'].map((tier) => ({
  ...{ providerId: 'p', providerLabel: 'P' },
  model: { id: `m-${tier}`, label: tier, tier: tier as 'fast' },
}));

interface Options {
  readonly grants?: readonly ProjectGrant[];
  readonly roster?: readonly StaffAgent[];
  readonly company?: Partial<HqCompany>;
  readonly stateDir?: string;
  /** The company has spent what it may spend today. */
  readonly isSpent?: () => boolean;
  /** What the people of the company answer. */
  readonly says?: (task: AgentTask) => Partial<AgentAnswer> | Promise<Partial<AgentAnswer>>;
}

/** A company without tickets of code: the people do what the test says. */
export function startErrandCompany(options: Options = {}) {
  const { grants = [], roster = [ASSISTANT], says = () => ({}), stateDir } = options;
  const isCompanySpent = options.isSpent ?? (() => false);
  const tasks: AgentTask[] = [];
  // Stays undefined until the second service below runs, which is why callers get a function that
  // reads it and not the value.
  let log = undefined as unknown as CompanyLog;
  const host = startTestHost({
    stateDir: stateDir ?? temporaryFolder(),
    services: [
      ({ router }) => router.register(IPC.providers.listConnectedModels, () => MODELS),
      (core) => {
        log = openCompanyLog(core.stateDir);
        const company = { name: 'HQ', departments: [], connections: [], grants };
        // A stateDir that already holds a company keeps it, and the grants, roster and company of
        // the options are then ignored. So a test can start the same company a second time.
        if (!log.record('company'))
          log.write([], { company: { ...company, ...options.company }, roster });
        const limits = { isCompanySpent, isProjectSpent: () => false };
        const errands = createErrands(
          core,
          log,
          async (task) => {
            const { agent, runId, reason, projectId } = task;
            const run = { agentId: agent.id, runId, reason, projectId, model: agent.model };
            tasks.push(task);
            // An aside shows up in tasks but writes no run.started event here, so a test should
            // look for it in tasks.
            if (!task.isAside) log.write([{ kind: 'run.started', ...run }]);
            const said = await says(task);
            // The callback may not heed the signal, so a run that was stopped meanwhile fails here
            // instead of handing in a late answer.
            task.signal.throwIfAborted();
            return { reply: '', actions: [], ...said };
          },
          limits,
        );
        return stopAll([
          log.close,
          startDelivery(core, log),
          startInbox(core, log, errands.deciders),
          errands.start(),
          startEngine(log, errands.sources, { retryMs: [20] }).stop,
        ]);
      },
    ],
  });
  const written = () => log.eventsAfter(0, -1);
  /** Waits until an event of this kind is there, and answers the newest one. */
  async function event<Kind extends OfficeEvent['kind']>(kind: Kind) {
    // An event written before the call counts too, so a second wait for the same kind can answer
    // at once with the old one.
    const find = () => written().findLast((one) => one.kind === kind);
    await expect.poll(find, { timeout: 20_000, interval: 10 }).toBeDefined();
    return find() as Extract<OfficeEvent, { kind: Kind }>;
  }
  const quiet = async () => {
    // Zero also holds before the first errand has opened, so wait first for something that this
    // errand writes.
    const open = () => log.names('errand:').length;
    await expect.poll(open, { timeout: 20_000, interval: 10 }).toBe(0);
  };
  return { ...host, log: () => log, tasks, written, event, quiet };
}
