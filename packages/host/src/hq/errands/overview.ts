/*
 * Puts the state of the log into plain text for the briefs of agents: the whole company, what
 * ended lately, one ticket with its parts, or one person's work. Each call reads the log anew and
 * changes nothing. The exported functions wrap their text with `quoted` under a name and give an
 * empty string when that yields nothing. Lists and notes are cut to fixed limits.
 */
import {
  isResting,
  isSpaceRoom,
  type OfficeTicket,
  type ProjectGrant,
} from '@brenvik/shared-types';
import { quoted } from '../briefs/facts';
import type { CompanyLog } from '../companyLog';
import { agentOf, companyOf, isFree, isOpen, rosterOf, teamOf } from '../people';

/**
 * Holds for each project by itself, and once more for the list of what waits for the user.
 */
const MOST_TICKETS = 60;
const MOST_NOTE = 1500;

/**
 * Drops empty, missing and false entries, so callers can write a condition in place of a line. A
 * blank line cannot be passed for the same reason.
 */
const lines = (...texts: readonly (string | undefined | false)[]) =>
  texts.filter(Boolean).join('\n');
const usd = (amount: number) => `$${amount.toFixed(2)}`;

function spentToday(log: CompanyLog): ReadonlyMap<string, number> {
  // Times in the log count from its origin, so local midnight is moved to that scale. If the log
  // began at 22:00 yesterday, midnight is 7,200,000 and the first two hours are left out; if it
  // began today, midnight is negative and all of its usage counts.
  const midnight = new Date().setHours(0, 0, 0, 0) - log.origin();
  const sums = new Map<string, number>();
  for (const { ts, projectId, usd: amount } of log.office().usage)
    if (ts >= midnight) sums.set(projectId, (sums.get(projectId) ?? 0) + amount);
  return sums;
}

function ticketLine(log: CompanyLog, { ref, stage, assignee, history }: OfficeTicket): string {
  const person = agentOf(log, assignee)?.name;
  // Only a stopped ticket needs its reason here, and that is the note of its last move.
  const note = stage === 'stopped' ? history.at(-1)?.note : undefined;
  return [`${ref.key} "${ref.title}": ${stage}`, person && `with ${person}`, note]
    .filter(Boolean)
    .join(', ');
}

/** What the assistant sees: projects, people, work, what waits for the user, and what was spent. */
export function companyFacts(log: CompanyLog): string {
  const { tickets, inbox, decided, agents } = log.office();
  const { grants, dailyBudgetUsd = 0 } = companyOf(log);
  const spent = spentToday(log);
  // Sums over all usage of the day, also that of projects which have no grant any more, so it can
  // be more than the projects below add up to.
  const total = [...spent.values()].reduce((sum, amount) => sum + amount, 0);
  const doing = (id: string) => {
    const view = agents[id];
    return view && !isResting(view.phase) ? ` (${view.phase}: ${view.reason ?? ''})` : '';
  };
  const project = (grant: ProjectGrant) => {
    // Parts are left out of both the list and the count of done tickets; they show up in
    // `ticketStory`.
    const whole = tickets.filter(({ ref }) => ref.projectId === grant.projectId && !ref.parentId);
    // A stopped ticket that was started again is left out, because another ticket carries that
    // work on. Done tickets are only counted.
    const shown = [
      ...whole.filter(isOpen),
      ...whole.filter(({ stage, startedAgainAs }) => stage === 'stopped' && !startedAgainAs),
    ];
    const done = whole.filter(({ stage }) => stage === 'done').length;
    const team = teamOf(log, grant).map(({ id, name, role }) => `${name}, ${role}${doing(id)}`);
    return lines(
      `${isSpaceRoom(grant) ? 'Room' : 'Project'} "${grant.name}"${grant.purpose ? `: ${grant.purpose}` : ''}`,
      `  Agents may ${grant.scope === 'read' ? 'only read' : grant.scope === 'run' ? 'change files and run commands' : 'propose changes'}. Spent today: ${usd(spent.get(grant.projectId) ?? 0)}${grant.budgetUsdPerDay > 0 ? ` of ${usd(grant.budgetUsdPerDay)}` : ''}. Tickets done: ${done}.`,
      `  Team: ${team.join('; ') || 'nobody'}`,
      ...shown.slice(-MOST_TICKETS).map((ticket) => `  - ${ticketLine(log, ticket)}`),
    );
  };
  const free = rosterOf(log).filter((agent) => isFree(log, agent));
  // An inbox item waits as long as no decision is stored under its id.
  const waiting = inbox.filter(({ id }) => !decided[id]);
  return (
    quoted(
      'company',
      lines(
        `Spent today: ${usd(total)}${dailyBudgetUsd > 0 ? ` of ${usd(dailyBudgetUsd)}` : ''}.`,
        ...grants.map(project),
        `In the lounge, free for any project: ${free.map(({ name, role }) => `${name}, ${role}`).join('; ') || 'nobody'}`,
        waiting.length > 0 && 'Waits for the user:',
        ...waiting.slice(-MOST_TICKETS).map(({ kind, title }) => `- ${kind}: ${title}`),
      ),
    ) ?? ''
  );
}

const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/** What has come to an end in the last week, for those who report about the company. */
export function recentFacts(log: CompanyLog): string {
  // Everything that is no longer open counts, stopped tickets as well as done ones. `updatedAt` is
  // relative to the origin too, so the origin is added before comparing with the clock.
  const closed = log
    .office()
    .tickets.filter(
      (ticket) =>
        !ticket.ref.parentId &&
        !isOpen(ticket) &&
        log.origin() + ticket.updatedAt > Date.now() - WEEK_MS,
    )
    .map((ticket) => {
      // The Swedish locale writes year, month and day in that order with dashes, in local time.
      const day = new Date(log.origin() + ticket.updatedAt).toLocaleDateString('sv');
      return `${day} ${ticketLine(log, ticket)}`;
    });
  return quoted('ended-in-the-last-week', closed.join('\n')) ?? '';
}

/** A ticket's whole record: its moves, parts, reviews, tests and sign-off. */
export function ticketStory(log: CompanyLog, ticket: OfficeTicket): string {
  // Falls back to the bare id, so a move by someone who cannot be found still names its actor.
  const nameOf = (id?: string) => agentOf(log, id)?.name ?? id ?? 'nobody';
  const story = ({ ref, stage, detail, history }: OfficeTicket) => {
    const { review, qa, tests, signOff, files = [] } = detail;
    // Without a verdict this gives nothing, and `lines` leaves the row out. The notes are joined
    // first and cut together, so the limit holds for all of them and not for each.
    const checked = (name: string, verdict?: string, notes?: readonly (string | undefined)[]) =>
      verdict &&
      `  ${name}: ${verdict}. ${notes?.filter(Boolean).join(' ').slice(0, MOST_NOTE) ?? ''}`;
    return lines(
      `${ref.key} "${ref.title}": ${stage}`,
      ref.description?.slice(0, 4 * MOST_NOTE),
      ...history.map(
        ({ stage: to, actor, note }) =>
          `  ${nameOf(actor)} moved it to ${to}${note ? `: ${note.slice(0, MOST_NOTE)}` : ''}`,
      ),
      files.length > 0 && `  Changes ${files.map(({ path }) => path).join(', ')}`,
      checked('Checks', tests && (tests.ok ? 'passed' : 'failed'), [tests?.note]),
      checked('Review', review?.verdict, review?.comments),
      checked('Test', qa?.verdict, [qa?.note, qa?.unverified]),
      checked('Sign-off', signOff?.verdict, signOff?.notes),
    );
  };
  // A part leads to its whole: for `hq#T-1.1` the story covers `hq#T-1` and all of its parts,
  // while a ticket without a parent is its own whole.
  const wholeId = ticket.ref.parentId ?? ticket.ref.id;
  const all = log
    .office()
    .tickets.filter(({ ref }) => ref.id === wholeId || ref.parentId === wholeId);
  return quoted('ticket', all.map(story).join('\n\n')) ?? '';
}

/** What an agent says about its own work. */
export function personFacts(log: CompanyLog, agentId: string): string {
  const { tickets, agents } = log.office();
  const view = agents[agentId];
  // Reviewing or testing a ticket makes it the person's own as much as doing it.
  const own = tickets.filter(({ assignee, reviewer, tester }) =>
    [assignee, reviewer, tester].includes(agentId),
  );
  // A failed run is not a resting phase, but the person is not at work either, so it is excluded
  // by name.
  const isAtWork = view && !isResting(view.phase) && view.phase !== 'failed';
  // Open tickets are all listed, closed ones only up to ten from the end of the list.
  return (
    quoted(
      'your-work',
      lines(
        isAtWork
          ? `You are at work now: ${view.reason ?? ''}, ${view.phase} ${view.detail ?? ''}`
          : 'You are free now.',
        ...own.filter(isOpen).map((ticket) => `- ${ticketLine(log, ticket)}`),
        ...own
          .filter((ticket) => !isOpen(ticket))
          .slice(-10)
          .map((ticket) => `- ${ticketLine(log, ticket)}`),
      ),
    ) ?? ''
  );
}
