import {
  type HqCompany,
  isSpaceRoom,
  type OfficeTicket,
  type ProjectGrant,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { CompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';

const CLOSED: ReadonlySet<string> = new Set(['done', 'declined', 'stopped']);

export const companyOf = (log: CompanyLog): HqCompany => log.record('company') ?? EMPTY_COMPANY;
export const rosterOf = (log: CompanyLog): readonly StaffAgent[] => log.record('roster') ?? [];
export const agentOf = (log: CompanyLog, id?: string) =>
  rosterOf(log).find((agent) => agent.id === id);
export const grantOf = (log: CompanyLog, projectId?: string) =>
  companyOf(log).grants.find((grant) => grant.projectId === projectId);
export const assistantOf = (log: CompanyLog) =>
  rosterOf(log).find(({ position }) => position === 'assistant');
export const isOpen = ({ stage }: OfficeTicket) => !CLOSED.has(stage);

/** In the order of the grant. */
export const teamOf = (log: CompanyLog, { team }: ProjectGrant): readonly StaffAgent[] =>
  team.flatMap((id) => agentOf(log, id) ?? []);

/** The person who answers for a project. Pages show the same one beside a ticket. */
export function leadOf(log: CompanyLog, grant: ProjectGrant | undefined, ticket?: OfficeTicket) {
  const team = grant ? teamOf(log, grant) : [];
  const at = (position: string) => team.find((agent) => agent.position === position);
  return (
    at('team-lead') ??
    at('product-manager') ??
    agentOf(log, ticket?.detail.lead) ??
    team.find(({ position }) => position !== 'assistant')
  );
}

/** Who does work in a room when nobody is named. Someone in the mode "plan" could only read there. */
export function makerOf(team: readonly StaffAgent[]): StaffAgent | undefined {
  const makers = team.filter(({ position, reviews }) => position !== 'assistant' && !reviews);
  return makers.find(({ mode }) => mode !== 'plan') ?? makers[0];
}

/** A project's own people work only there. An agent whose project is gone is free again. */
export const isFree = (log: CompanyLog, { id, position, homeProject }: StaffAgent) =>
  position !== 'assistant' &&
  !grantOf(log, homeProject) &&
  !log.office().agents[id]?.visiting &&
  !companyOf(log).grants.some(({ team }) => team.includes(id));

/** Where an agent works when nobody names a project. */
export const homeOf = (log: CompanyLog, { id, homeProject }: StaffAgent) =>
  grantOf(log, homeProject) ??
  grantOf(log, log.office().agents[id]?.visiting) ??
  companyOf(log).grants.find(({ team }) => team.includes(id));

export const folderOf = (grant: ProjectGrant | undefined): string | undefined =>
  grant && (grant.path ?? (isSpaceRoom(grant) ? undefined : grant.projectId));
