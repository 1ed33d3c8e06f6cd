import { type Stop, stopAll } from '@brenvik/shared-types';
import { endAbandonedRuns } from '../agents/program/runProcesses';
import type { HostCore } from '../hostCore';
import { startStaff } from './acts/startStaff';
import { decideTicket, endingOf, startTickets } from './acts/tickets';
import { startAgentFiles } from './agentFiles';
import type { AskAgent } from './askAgent';
import { type CompanyLog, openCompanyLog } from './companyLog';
import { startDelivery } from './delivery';
import { type DueSource, type EngineOptions, startEngine } from './engine';
import { startInbox } from './inbox';
import { createRoad } from './road';
import { startSkills } from './skills/startSkills';
import { createErrands } from './startErrands';
import { startTurns } from './startTurns';

/** What tests put in place of models. */
export interface HqOptions {
  readonly people?: (log: CompanyLog) => AskAgent;
  readonly engine?: EngineOptions;
}

/** The company of agents. */
export function startHq(core: HostCore, { people, engine }: HqOptions = {}): Stop {
  const log = openCompanyLog(core.stateDir);
  const turns = startTurns(core, log);
  const ask = people?.(log) ?? turns.askAgent;
  const company = { core, log, ask, limits: turns.budgets };
  const errands = createErrands(core, log, ask, turns.budgets);
  // The agents and the git of a killed service would write into what is done again.
  const after = endAbandonedRuns().catch(() => {}); // this system does not list its processes
  /** All work of the company comes from these. */
  const sources: readonly DueSource[] = [createRoad(company), ...errands.sources];
  return stopAll([
    log.close,
    turns.stop,
    startDelivery(core, log),
    startStaff(core, log, (ticket) => endingOf(log, ticket).news),
    startAgentFiles(core, log),
    startSkills(core, log),
    startTickets(core, log),
    startInbox(core, log, [decideTicket(log), ...errands.deciders]),
    errands.start(),
    startEngine(log, sources, { after, ...engine }).stop,
  ]);
}
