import type {
  InboxItem,
  OfficeState,
  OfficeTicket,
  ProjectGrant,
  StaffAgent,
  TicketFile,
} from '@brenvik/shared-types';
import { hunksByFile } from '../store/diffs';
import { inboxTicketId } from '../store/stages';
import type { FindAgent } from './marks';

type Parts = readonly OfficeTicket[];

/** The open inbox item that lets the user decide about the ticket. */
export function waitingItem(
  { ref, stage, detail }: OfficeTicket,
  { inbox, decided }: OfficeState,
): InboxItem | undefined {
  if (stage !== 'awaiting-approval') return undefined;
  const open = inbox.filter(({ id }) => !Object.hasOwn(decided, id));
  const isReport = ({ id, projectId, task }: InboxItem) =>
    id.startsWith('inbox-space-') && projectId === ref.projectId && task?.title === ref.title;
  // Two tickets may have the same title, so a report is found by its title last.
  return (
    open.find(({ id }) => id === detail.inboxItemId) ??
    open.find(({ id }) => inboxTicketId(id) === ref.id) ??
    open.find(isReport)
  );
}

export interface TicketChanges {
  /** One entry for each path, with the lines of all parts. */
  readonly files: readonly TicketFile[];
  readonly added: number;
  readonly removed: number;
}

/** What a ticket has changed itself, or else what each of its parts has changed. */
const changeSets = ({ detail }: OfficeTicket, parts: Parts) =>
  [detail, ...(detail.files?.length ? [] : parts.map((part) => part.detail))].filter(
    ({ files = [] }) => files.length > 0,
  );

export function changesOf(ticket: OfficeTicket, parts: Parts): TicketChanges {
  const files = new Map<string, TicketFile>();
  let added = 0;
  let removed = 0;
  for (const file of changeSets(ticket, parts).flatMap((set) => set.files ?? [])) {
    const known = files.get(file.path);
    added += file.added;
    removed += file.removed;
    files.set(file.path, {
      ...file,
      added: file.added + (known?.added ?? 0),
      removed: file.removed + (known?.removed ?? 0),
    });
  }
  return { files: [...files.values()], added, removed };
}

/** The diffs of all changed files, by path. */
export function hunksOf(ticket: OfficeTicket, parts: Parts): ReadonlyMap<string, string> {
  const hunks = new Map<string, string>();
  for (const { patch = '' } of changeSets(ticket, parts)) {
    for (const [path, text] of hunksByFile(patch)) {
      const before = hunks.get(path);
      hunks.set(path, before === undefined ? text : `${before.replace(/\n$/, '')}\n${text}`);
    }
  }
  return hunks;
}

export const builderOf = (path: string, ticket: OfficeTicket, parts: Parts): string | undefined =>
  parts.find(({ detail }) => detail.files?.some((file) => file.path === path))?.assignee ??
  ticket.assignee;

/** Who has the part in hand now. */
export function holderOf({ stage, assignee, reviewer, tester }: OfficeTicket): string | undefined {
  if (stage === 'in-review') return reviewer;
  return stage === 'in-qa' ? tester : assignee;
}

export interface TicketPeople {
  /** The team of the project. */
  readonly team: readonly StaffAgent[];
  /** Who works on the ticket. */
  readonly involved: readonly StaffAgent[];
  /** Who answers for it. */
  readonly lead: StaffAgent | undefined;
}

export function peopleOf(
  ticket: OfficeTicket,
  parts: Parts,
  grant: ProjectGrant | undefined,
  byId: FindAgent,
): TicketPeople {
  const find = (ids: readonly (string | undefined)[]) =>
    [...new Set(ids)]
      .map((id) => (id ? byId(id) : undefined))
      .filter((agent) => agent !== undefined);
  const { detail, assignee, reviewer, tester } = ticket;
  const team = find(grant?.team ?? []);
  const withPosition = (position: string) => team.find((agent) => agent.position === position);
  return {
    team,
    involved: find([
      detail.lead,
      assignee,
      ...parts.flatMap((part) => [part.assignee, part.reviewer, part.tester]),
      reviewer,
      tester,
    ]),
    lead:
      withPosition('team-lead') ??
      withPosition('product-manager') ??
      (detail.lead ? byId(detail.lead) : undefined) ??
      team.find(({ position }) => position !== 'assistant'),
  };
}

/** The first list and those of the second that are not in it. */
export const joined = (first: readonly StaffAgent[], second: readonly StaffAgent[]) => [
  ...new Set([...first, ...second]),
];

/** The limit of the project, not of the company: only that one stops a ticket. */
export const hitSpendingLimit = (ticket: OfficeTicket, parts: Parts) =>
  [ticket, ...parts].some(({ history }) =>
    /daily spending limit/i.test(history.at(-1)?.note ?? ''),
  );
