/*
 * Works out for each agent of the roster which project, lounge or office they belong to, and
 * whether they are busy, meeting or waiting. Work in progress outranks being sent somewhere, and a
 * project counts only while the company has a grant for it.
 */
import type { HqCompany, OfficeAgentView, OfficeState, StaffAgent } from '@brenvik/shared-types';
import type { Presence } from '../office/scene/officePeople';
import { isWorking } from '../status/agentStatus';
import { boundHomeProject } from '../store/hqState';
import { AGENT_WORKING_PHASES } from '../store/waiting';

/** Where each agent belongs on the floor, and what they do there. */
export const floorPresences = (
  roster: readonly StaffAgent[],
  agents: OfficeState['agents'],
  company: HqCompany,
): ReadonlyMap<string, Presence> =>
  new Map(roster.map((agent) => [agent.id, floorPresence(agent, agents[agent.id], company)]));

export function floorPresence(
  agent: StaffAgent,
  view: OfficeAgentView | undefined,
  company: HqCompany,
): Presence {
  const granted = (projectId: string | null | undefined) =>
    company.grants.some((grant) => grant.projectId === projectId) && projectId
      ? projectId
      : undefined;
  const works = view !== undefined && isWorking(view);
  // An order to go somewhere holds only until work starts; then the place of the work decides.
  if (view?.goTo && !works) {
    const { goTo } = view;
    const place = {
      projectId: granted(goTo),
      lounge: goTo === 'lounge',
      office: goTo === 'office',
    };
    return { ...place, busy: false, waiting: true };
  }
  const atWork = works ? view.projectId : view?.talking?.projectId;
  // The first place that is set wins, and the grant is checked afterwards, so a project that is
  // gone does not fall back to the home project.
  const place = atWork ?? view?.engaged ?? view?.visiting ?? boundHomeProject(agent, company);
  return {
    projectId: granted(place),
    busy: view !== undefined && AGENT_WORKING_PHASES.has(view.phase),
    meeting: view?.phase === 'meeting',
    waiting: !works && !view?.engaged && !view?.talking,
  };
}
