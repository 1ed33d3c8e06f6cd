import {
  done,
  failure,
  type HqRequests,
  IPC,
  type NewTicket,
  type OfficeTicket,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import type { CompanyLog, News } from '../companyLog';
import { type Decide, decided } from '../inbox';
import { exchangesOf } from '../questions';
import { type Records, recordAs } from '../records';
import { endRuns, openRuns } from '../runs';
import { CLOSED, moved, stepOf } from '../steps/ticketStep';
import { fileTickets } from './fileTickets';
import { misfitIn } from './misfit';

const find = (log: CompanyLog, test: (ticket: OfficeTicket) => boolean) =>
  log.office().tickets.find(test);
/** From "Apply" on, the change may be in the project already, so nothing else can be decided. */
const isApplying = (log: CompanyLog, ticket: OfficeTicket) =>
  log.record(`ticket:${ticket.ref.id}`)?.accepted === stepOf(ticket);
const APPLYING = failure('This change is being put into your project.');

/** Why a project takes no ticket. Anyone who files one is asked the same. */
export function refuseTicket(log: CompanyLog, { projectId, direct }: NewTicket) {
  const grant = log.record('company')?.grants.find((one) => one.projectId === projectId);
  if (!grant) return failure('The company does not work in this project.');
  if (grant.scope === 'read')
    return failure(`The company may only read ${grant.name}. Let it propose changes first.`);
  if (grant.team.length === 0 && !direct)
    return failure(`Nobody works on ${grant.name} yet. Put somebody on its team first.`);
  const isKnown = !direct || log.record('roster')?.some(({ id }) => id === direct);
  return isKnown ? undefined : failure('This person does not work here any more.');
}

export function createTicket(log: CompanyLog, asked: NewTicket): Result {
  const fault = misfitIn('ticket', asked);
  if (fault) return failure(fault);
  const { projectId, description, urgent, prefer, picked, typed, direct, context } = asked;
  const title = asked.title.trim();
  if (!title) return failure('Say in a few words what should be done.');
  // Field by field: the rest of what a page sends must not reach the ticket's file.
  const given = { urgent, prefer, picked, typed, direct, context };
  const extras = Object.entries(given).filter(([, value]) => value !== undefined);
  const ticket = { title, description, projectId, ...Object.fromEntries(extras) };
  const refused = refuseTicket(log, ticket);
  if (refused) return refused;
  const { news, records } = fileTickets(log, [ticket]);
  log.write(news, records);
  return done;
}

/** What ends a ticket with all its parts, and whoever works on them. */
export function endingOf(log: CompanyLog, whole: OfficeTicket, actor = 'user') {
  const isOpen = ({ stage }: OfficeTicket) => !CLOSED.has(stage);
  const parts = log.office().tickets.filter(({ ref }) => ref.parentId === whole.ref.id);
  const all = [...parts, whole].filter(isOpen);
  let records: Records = {};
  const questions = all.flatMap(({ ref }): News[] => {
    const open = exchangesOf(log, ref.id).filter(({ answer }) => answer === undefined);
    if (open.length > 0) records = { ...records, ...recordAs(`questions:${ref.id}`, undefined) };
    return open.map(({ itemId }) => decided(itemId, 'declined'));
  });
  const runs = all.flatMap((ticket) => openRuns(log, stepOf(ticket)));
  const stops = all.map((ticket) => moved(ticket, 'stopped', { actor }));
  return { news: [...endRuns(runs, 'Interrupted'), ...questions, ...stops], records };
}

/** An act only writes down facts, and the engine follows them. A part stops with its whole ticket. */
function stopTicket(log: CompanyLog, id: string): Result {
  const asked = find(log, ({ ref }) => ref.id === id);
  const whole = find(log, ({ ref }) => ref.id === (asked?.ref.parentId ?? id));
  if (!whole || CLOSED.has(whole.stage)) return failure('This ticket is closed already.');
  if (isApplying(log, whole)) return APPLYING;
  const { news, records } = endingOf(log, whole);
  log.write(news, records);
  return done;
}

/** The same again, under a new key. The office sees by the title that it replaces the old one. */
function retryTicket(log: CompanyLog, id: string): Result {
  const ticket = find(log, ({ ref }) => ref.id === id);
  if (ticket?.stage !== 'stopped' || ticket.startedAgainAs || ticket.ref.parentId)
    return failure('Only a stopped ticket can be started again.');
  return createTicket(log, sameAgain(log, ticket));
}
export function sameAgain(log: CompanyLog, { ref }: OfficeTicket): NewTicket {
  const { title, description = '', projectId } = ref;
  const { urgent, prefer, picked, typed, direct, context } = log.record(`ticket:${ref.id}`) ?? {};
  const extras = { urgent, prefer, picked, typed, direct, context };
  return { title, description, projectId, ...extras };
}

const SYNC =
  'Bring the change up to date with the project.\n\nThe project has moved on since this was built, and the change no longer fits. Keep what both sides meant.';

function requestChanges(
  log: CompanyLog,
  { ticketId, text, title, to, sync }: Parameters<HqRequests['hq:requestChanges']>[0],
): Result {
  const ticket = find(log, ({ ref }) => ref.id === ticketId);
  const itemId = ticket?.detail.inboxItemId;
  if (ticket?.stage !== 'awaiting-approval' || !itemId)
    return failure('This ticket has no change that waits for you.');
  if (isApplying(log, ticket)) return APPLYING;
  const note = sync ? SYNC : text?.trim();
  if (!note) return failure('Say what should change.');
  const requested = { kind: 'inbox.decided', itemId, decision: 'changes', ok: true } as const;
  const move = { actor: 'user', note, ...(to && { assignee: to }) };
  const file = { ...log.record(`ticket:${ticketId}`), askedFor: title?.trim() || undefined };
  const record = recordAs(`ticket:${ticketId}`, file);
  log.write([requested, moved(ticket, 'changes-requested', move)], record);
  return done;
}

function setPaused(log: CompanyLog, paused: boolean): Result {
  // The engine begins the steps again, and each goes on with its run.
  const held = endRuns(openRuns(log)).map((news) => ({ ...news, phase: 'paused' }) as News);
  // Other pages read the state of the company again when its record has changed.
  log.write([...(paused ? held : []), { kind: 'duties.changed' }], { paused });
  return done;
}

/** Ends a person's turn, and the ticket that it was for. */
function stopAgent(log: CompanyLog, agentId: string): Result {
  const run = openRuns(log).find(({ id }) => id === agentId);
  if (!run) return done; // it has just ended by itself
  const step = run.runId?.replace(/\/[^/]*$/, '') ?? '';
  // Some steps have several runs, which add a name of their own.
  const isOf = (id: string) => `${step}:`.startsWith(`${id}:`);
  const ticket = find(log, (one) => isOf(stepOf(one)));
  if (ticket) return stopTicket(log, ticket.ref.id);
  const errand = log.names('errand:').find((name) => isOf(name.slice('errand:'.length)));
  log.write(endRuns([run], 'Interrupted by you'), errand && recordAs(errand, undefined));
  return done;
}

/** What the user decides about a finished ticket. */
export const decideTicket =
  (log: CompanyLog): Decide =>
  (item, decision) => {
    const ticket = find(log, ({ detail }) => detail.inboxItemId === item.id);
    if (ticket?.stage !== 'awaiting-approval') return undefined;
    if (decision === 'applied' && item.kind === 'patch') return apply(log, ticket, item.id);
    if (isApplying(log, ticket)) return APPLYING;
    const stage = decision === 'applied' ? 'done' : 'declined';
    log.write([decided(item.id, decision), moved(ticket, stage, { actor: 'user' })]);
    return done;
  };

/** Answers when the change is in the project, or does not fit. Whoever asks twice waits for the same answer. */
function apply(log: CompanyLog, ticket: OfficeTicket, itemId: string): Promise<Result> {
  const { id } = ticket.ref;
  const accepted = stepOf(ticket);
  return new Promise((resolve) => {
    const stop = log.onWrite(() => {
      const now = find(log, ({ ref }) => ref.id === id);
      if (now && stepOf(now) === accepted) return;
      stop();
      const { decided: all, unapplied } = log.office();
      const error = unapplied[itemId]?.error ?? 'This ticket was stopped in the meantime.';
      resolve(all[itemId] ? done : failure(error));
    });
    if (!isApplying(log, ticket))
      log.write([], recordAs(`ticket:${id}`, { ...log.record(`ticket:${id}`), accepted }));
  });
}

/** What the user can do with tickets and with the people who work on them. */
export function startTickets({ router }: Pick<HostCore, 'router'>, log: CompanyLog): Stop {
  return stopAll([
    router.register(IPC.hq.createTicket, (_, ticket) => createTicket(log, ticket)),
    router.register(IPC.hq.cancelTicket, (_, id) => stopTicket(log, id)),
    router.register(IPC.hq.retryTicket, (_, id) => retryTicket(log, id)),
    router.register(IPC.hq.requestChanges, (_, request) => requestChanges(log, request)),
    router.register(IPC.hq.setPaused, (_, paused) => setPaused(log, paused)),
    router.register(IPC.hq.stopAgent, (_, id) => stopAgent(log, id)),
  ]);
}
