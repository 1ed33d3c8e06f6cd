import { renameSync } from 'node:fs';
import {
  done,
  failure,
  type HqSnapshot,
  IPC,
  messageOf,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { AgentAdapter } from '../agents/agentOrder';
import { endAbandonedRuns } from '../agents/program/runProcesses';
import type { HostCore } from '../hostCore';
import { leaveWork } from './acts/leaveWork';
import { startStaff } from './acts/startStaff';
import { decideTicket, startTickets } from './acts/tickets';
import { startAgentFiles } from './agentFiles';
import type { AskAgent } from './askAgent';
import { type CompanyLog, openCompanyLog } from './companyLog';
import { startDelivery } from './delivery';
import { type DueSource, type Engine, type EngineOptions, startEngine } from './engine';
import { startInbox } from './inbox';
import { createRoad } from './road';
import { startSkills } from './skills/startSkills';
import { createErrands } from './startErrands';
import { startTurns } from './startTurns';

/** What tests put in place of models. */
interface HqOptions {
  readonly people?: (log: CompanyLog) => AskAgent;
  /** What works with the models. */
  readonly work?: AgentAdapter;
  readonly engine?: EngineOptions;
}

interface Company {
  readonly log: CompanyLog;
  readonly engine: Engine;
  readonly stop: Stop;
}

/** One company, from its log to all that works on it. */
function openCompany(core: HostCore, { people, work, engine: options }: HqOptions): Company {
  const log = openCompanyLog(core.stateDir);
  const stops: Stop[] = [log.close];
  const stop: Stop = () => stopAll(stops)();
  try {
    const turns = startTurns(core, log, work);
    stops.push(turns.stop);
    const ask = people?.(log) ?? turns.askAgent;
    const company = { core, log, ask, limits: turns.budgets };
    const errands = createErrands(core, log, ask, turns.budgets);
    // The agents and the git of a killed service would write into what is done again.
    const after = endAbandonedRuns().catch(() => {}); // this system does not list its processes
    /** All work of the company comes from these. */
    const sources: readonly DueSource[] = [createRoad(company), ...errands.sources];
    stops.push(
      startDelivery(core, log),
      startStaff(core, log),
      startAgentFiles(core, log),
      startSkills(core, log),
      startTickets(core, log),
      startInbox(core, log, [decideTicket(log), ...errands.deciders]),
      errands.start(),
    );
    const engine = startEngine(log, sources, { after, ...options });
    stops.push(engine.stop);
    running = { log, engine, stop };
    return running;
  } catch (error) {
    // The next try must not find half a company at work.
    stop();
    throw error;
  }
}

let running: Company | undefined;

/** Steps that are under way, for everyone who asks whether the service is at work. */
export const countCompanyWork = () => running?.engine.countRunning() ?? 0;

/** The company of agents. While it cannot be opened, pages hear why, and each question tries again. */
export function startHq(core: HostCore, options: HqOptions = {}): Stop {
  let stop: Stop = () => {};
  function begin(): string | undefined {
    try {
      stop = startCompany(core, options);
      return undefined;
    } catch (error) {
      const backendError = messageOf(error);
      stop = core.router.register(IPC.hq.getState, async (context) => {
        stop();
        const now = begin();
        if (now) return { backendError: now, agents: [], paused: false, events: [] };
        return (await core.router.invoke(context, IPC.hq.getState, [])) as HqSnapshot;
      });
      return backendError;
    }
  }
  begin();
  return () => stop();
}

function startCompany(core: HostCore, options: HqOptions): Stop {
  let company = openCompany(core, options);

  /** The old company is kept on the disk, where a person could still find what it had made. */
  async function reset(): Promise<Result> {
    const { log, engine, stop } = company;
    const isTidy = await leaveWork(log, engine);
    stop();
    try {
      const date = new Date().toISOString().replace(/\D/g, '').slice(0, 14);
      renameSync(log.folder, `${log.folder}-${date}`);
    } catch (error) {
      return failure(`The old company could not be put aside: ${messageOf(error)}`);
    } finally {
      company = openCompany(core, options);
      const snapshot = { origin: company.log.origin(), lastSeq: company.log.lastSeq() };
      core.events.emit(IPC.hq.event, { snapshot });
    }
    return isTidy
      ? done
      : failure('The company is empty, but some of its branches are still in your projects.');
  }
  return stopAll([() => company.stop(), core.router.register(IPC.hq.reset, reset)]);
}
