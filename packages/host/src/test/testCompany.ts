/*
 * Starts a test host with the company as its one service, for a single project grant and with
 * scripted people. The log gets its company before the host starts on the same state folder. After
 * that the helpers go through the host's channels to file a ticket, read the office and poll until
 * a ticket reaches a stage.
 */
import { IPC, type OfficeTicket, type ProjectGrant, STARTER_TEAM } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect } from 'vitest';
import { openCompanyLog } from '../hq/companyLog';
import { startHq } from '../hq/startHq';
import { type Script, scriptedPeople } from './scriptedPeople';
import { startTestHost } from './testHost';

/**
 * The path is also the project's id, unless `changes`, which is spread last, says otherwise.
 */
export const grantOf = (path: string, changes: Partial<ProjectGrant> = {}): ProjectGrant => ({
  ...{ projectId: path, path, name: 'Garden', scope: 'propose', budgetUsdPerDay: 0 },
  team: STARTER_TEAM.map(({ id }) => id),
  ...{ branches: [], grantedAt: 0, ...changes },
});

/** A company that works in one project, with people who do what the script says. */
export function startCompany(
  grant: ProjectGrant,
  script: Script = () => undefined,
  stateDir = temporaryFolder(),
) {
  const log = openCompanyLog(stateDir);
  const company = { name: 'HQ', departments: [], grants: [grant], connections: [] };
  // On a state folder that already has a company nothing is written, so there the `grant` argument
  // does not enter the log.
  if (!log.record('company')) log.write([], { company, roster: STARTER_TEAM });
  log.close();
  const people = (its: typeof log) => scriptedPeople(its, script);
  const host = startTestHost({
    stateDir,
    services: [(core) => startHq(core, { people, engine: { retryMs: [20] } })],
  });

  const office = async () => (await host.invoke(IPC.hq.getState)).office;
  // The cast hides that a ticket may not be there yet, which is why `reaches` reads its stage with
  // `?.`.
  const ticket = async (key: string) =>
    (await office())?.tickets.find(({ ref }) => ref.key === key) as OfficeTicket;
  const file = (title: string, extras = {}) =>
    host.invoke(IPC.hq.createTicket, {
      ...{ projectId: grant.projectId, title, description: '', ...extras },
    });
  async function reaches(key: string, stage: OfficeTicket['stage']) {
    await expect
      .poll(async () => (await ticket(key))?.stage, { timeout: 55_000, interval: 20 })
      .toBe(stage);
    return ticket(key);
  }
  return { ...host, office, ticket, file, reaches };
}
