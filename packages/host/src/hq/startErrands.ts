/*
 * Gathers the parts of the company that work beside code tickets and returns them in three groups:
 * sources of due work, deciders for the inbox and a start function. The sources share one set of
 * tools, with the model lookup and the spending limits in it. Creating the groups registers none
 * of the routes in start, so the caller chooses when these begin and gets one Stop for them all.
 */
import { type ConnectedModel, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import type { AskAgent } from './askAgent';
import type { Budgets } from './budgets';
import { startSchedules } from './calls/startSchedules';
import { startTriggers } from './calls/startTriggers';
import type { CompanyLog } from './companyLog';
import type { DueSource } from './engine';
import { errandRoad } from './errands/errandRoad';
import { ideaRoad } from './errands/findings';
import { growthRoad } from './errands/growth';
import type { Decide } from './inbox';
import { createRoomRoad } from './rooms/roomRoad';
import { createRoomStates } from './rooms/roomStates';
import { returnRoad } from './staffing/lending';
import { decideOffer } from './staffing/offers';
import { staffingRoad } from './staffing/staffingRoad';
import { startStaffing } from './staffing/startStaffing';
import { startTalk } from './startTalk';

type Limits = Pick<Budgets, 'isCompanySpent' | 'isProjectSpent'>;

/** All that the company does besides the tickets of code projects. */
export function createErrands(core: HostCore, log: CompanyLog, askAgent: AskAgent, limits: Limits) {
  // Handed on as a function and not as a list, so each call asks the router again and a model
  // connected later can be found without a restart.
  const models = async () =>
    (await core.router.invoke(
      OWN_REQUEST,
      IPC.providers.listConnectedModels,
      [],
    )) as readonly ConnectedModel[];
  const { isCompanySpent, isProjectSpent } = limits;
  const tools = { askAgent, models, isCompanySpent, isProjectSpent };
  const states = createRoomStates(core);
  const sources: readonly DueSource[] = [
    errandRoad(tools),
    createRoomRoad({ ...tools, states }),
    ideaRoad,
    returnRoad,
    staffingRoad(models),
    growthRoad(tools),
  ];
  const deciders: readonly Decide[] = [decideOffer(log, models)];
  const start = (): Stop =>
    stopAll([
      startTalk(core, log),
      startStaffing(core, log, models),
      startSchedules(log),
      startTriggers(core, log),
    ]);
  return { sources, deciders, start };
}
