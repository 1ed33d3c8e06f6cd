/*
 * Takes a whole company record from a client and turns its difference from the stored one into
 * events and records. Checks and folder creation come first, because they wait on the disk. Then
 * the stored record is read afresh, joined with what was sent, and the result goes out in a single
 * write with no await in between. Projects missing from the joined record are wound up by a helper
 * that only collects news and records, so their ending lands in that same write.
 */
import { mkdir } from 'node:fs/promises';
import {
  failure,
  type HqCompany,
  isSpaceRoom,
  type ProjectGrant,
  type Result,
} from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { isAgentId } from '../agentFiles';
import type { CompanyLog, News, Records } from '../companyLog';
import type { createCompanyVersions } from '../companyVersions';
import { EMPTY_COMPANY } from '../delivery';
import { checkFolder } from '../folders';
import { roomFolder } from '../rooms/openRoom';
import { misfitIn } from './misfit';
import { endingOf } from './tickets';

interface CompanyActs {
  readonly log: CompanyLog;
  readonly stateDir: string;
  readonly versions: ReturnType<typeof createCompanyVersions>;
}

/** Stores the record and does what follows from the difference: rooms open, projects leave. */
export async function saveCompany(
  { log, stateDir, versions }: CompanyActs,
  client: string,
  sent: HqCompany,
): Promise<Result> {
  // Comes first, because the code below reads grants and their fields without further checks.
  const fault = misfitIn('company', sent);
  if (fault) return failure(fault);
  // Serves the checks and tells which rooms are new. It may be out of date after the awaits, so
  // the join uses a second read.
  const before = log.record('company') ?? EMPTY_COMPANY;
  const isNew = (grant: ProjectGrant) =>
    !before.grants.some(({ projectId }) => projectId === grant.projectId);

  // This loop finishes before any folder is made, so a room refused here leaves nothing on disk.
  for (const room of sent.grants.filter(isSpaceRoom)) {
    if (!isAgentId(room.projectId)) return failure(`"${room.name}" has no id that can be used.`);
    const known = before.grants.find(({ projectId }) => projectId === room.projectId)?.folders;
    for (const { path } of room.folders ?? []) {
      // A path that this same room already holds, spelled the same way, is not checked again.
      if (known?.some((folder) => folder.path === path)) continue;
      const checked = await checkFolder(room.projectId, path, { stateDir, grants: before.grants });
      // A check that succeeds with a different path is still refused: the path must be sent in the
      // form that the check returns.
      if (checked.ok && checked.path === path) continue;
      const reason = checked.ok ? 'it leads to another folder' : checked.reason;
      return failure(`"${path}" can't be given to a room: ${reason}.`);
    }
  }
  for (const room of sent.grants.filter((grant) => isSpaceRoom(grant) && isNew(grant))) {
    await mkdir(roomFolder(log, room.projectId), { recursive: true, mode: PRIVATE_FOLDER });
  }

  // From here to the write nothing else runs, so no other change comes between.
  const stored = log.record('company') ?? EMPTY_COMPANY;
  // A failed join is handed back as it is, and nothing is written.
  const answer = versions.join(client, sent, stored);
  if (!answer.success) return answer;
  // A room's path is set here whatever the client sent, so it can't be pointed elsewhere through
  // this field.
  const grants = answer.company.grants.map((grant) =>
    isSpaceRoom(grant) ? { ...grant, path: roomFolder(log, grant.projectId) } : grant,
  );
  const company = { ...answer.company, grants };
  const opened = grants.filter((grant) => isSpaceRoom(grant) && isNew(grant));
  // Compared with the joined grants, not with the sent ones, so the join has the last word on
  // which projects leave.
  const gone = stored.grants.filter(
    ({ projectId }) => !grants.some((grant) => grant.projectId === projectId),
  );
  const left = gone.map((grant) => leave(log, grant));
  const homeless = gone.map(({ projectId }) => projectId);
  const roster = log.record('roster') ?? [];
  const moving = roster.filter(({ homeProject = '' }) => homeless.includes(homeProject));
  // The records of leaving projects are spread first, so company and roster win if a name occurs
  // twice. The roster is written only when somebody loses their home project.
  log.write(
    [
      ...left.flatMap(({ news }) => news),
      ...moving.map(({ id: agentId }): News => ({ kind: 'agent.updated', agentId })),
      ...opened.map(
        ({ projectId, name }): News => ({ kind: 'room.opened', projectId, name, by: 'user' }),
      ),
      // Other windows read the company again.
      { kind: 'duties.changed' },
    ],
    {
      ...Object.assign({}, ...left.map(({ records }) => records)),
      company,
      ...(moving.length > 0 && {
        roster: roster.map((agent) => {
          // Compares by identity, which works because moving was filtered from this very roster.
          if (!moving.includes(agent)) return agent;
          const { homeProject: _, ...rest } = agent;
          return rest;
        }),
      }),
    },
  );
  return { success: true };
}

/** A project that is taken back keeps its files. Its tickets stop, its visitors go home, and its records are put away. */
function leave(
  log: CompanyLog,
  { projectId }: ProjectGrant,
): { readonly news: readonly News[]; readonly records: Records } {
  const { tickets, agents, inbox } = log.office();
  const own = tickets.filter(({ ref }) => ref.projectId === projectId);
  // Only tickets without a parent get an ending of their own, while the clearing event below names
  // the children too.
  const endings = own.filter(({ ref }) => !ref.parentId).map((ticket) => endingOf(log, ticket));
  const items = inbox.filter((item) => item.projectId === projectId);
  const visitors = Object.values(agents).filter(({ visiting }) => visiting === projectId);
  // Pairs each errand of the project with undefined, the form in which leaveWork also drops
  // records.
  const errands = log
    .names('errand:')
    .filter((name) => log.record(name)?.projectId === projectId)
    .map((name) => [name, undefined]);
  return {
    news: [
      ...endings.flatMap(({ news }) => news),
      ...visitors.map(({ id: agentId }): News => ({ kind: 'staff.returned', agentId, projectId })),
      ...cleared(
        'tickets',
        own.map(({ ref }) => ref.id),
      ),
      ...cleared(
        'inbox',
        items.map(({ id }) => id),
      ),
    ],
    records: Object.assign(Object.fromEntries(errands), ...endings.map(({ records }) => records)),
  };
}

/**
 * Gives no event for an empty list, so callers can spread the answer without a check. Unless told
 * otherwise, the records count as archived, not forgotten.
 */
export const cleared = (
  scope: 'tickets' | 'inbox',
  ids: readonly string[],
  forgotten = false,
): News[] => (ids.length > 0 ? [{ kind: 'records.cleared', scope, ids, forgotten }] : []);
