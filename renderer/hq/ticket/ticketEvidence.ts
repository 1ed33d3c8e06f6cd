/*
 * Gathers what stands behind a ticket from the office state and puts it in one line.
 * buildTicketEvidence finds the ticket and its parts, lets evidenceOf describe each part, and adds
 * up open points and usage from the same state. The model of a developer or reviewer is read back
 * from the events by modelForTicketRun, which relies on seen being in the order in which things
 * happened. evidenceSummary then works on the finished evidence alone.
 */
import type {
  AgentModelRef,
  OfficeEvent,
  OfficeState,
  OfficeTicket,
  TicketFile,
  TicketSignOff,
} from '@brenvik/shared-types';
import { hasWord } from '../store/labels';
import { partsOf, providerLabel } from '../store/stages';

export interface EvidencePart {
  readonly key: string;
  readonly title: string;
  readonly files: readonly TicketFile[];
  readonly developer?: { readonly id: string; readonly model?: AgentModelRef };
  readonly checks?: {
    readonly command?: string;
    readonly ok: boolean;
    readonly qaRun?: 'reused' | 'rerun';
  };
  readonly review?: {
    readonly verdict: string;
    readonly by?: string;
    readonly model?: AgentModelRef;
    readonly comments: number;
  };
  readonly qa?: {
    readonly verdict: string;
    readonly appStarted: boolean;
    readonly clicked: number;
    readonly typed: number;
    readonly screenshots: number;
    readonly unverified?: string;
  };
}

/** What stands behind a finished change. */
interface TicketEvidence {
  readonly request: { readonly title: string; readonly description: string };
  readonly parts: readonly EvidencePart[];
  readonly files: readonly TicketFile[];
  readonly signOff?: TicketSignOff;
  readonly openPoints: readonly string[];
  readonly totals: { readonly turns: number; readonly tokens: number; readonly costUsd: number };
}

/** The model of the person's latest run for this part, also when the run went on with another one. */
export function modelForTicketRun(
  seen: readonly OfficeEvent[],
  agentId: string | undefined,
  key: string,
  kind: 'build' | 'review',
  fallback: AgentModelRef | undefined,
): AgentModelRef | undefined {
  if (!agentId) return undefined;
  // A review run must have "review" in its reason; a build run must have none of the four words,
  // so that other work on the same key is not taken for building.
  const isWanted = (reason: string) =>
    hasWord(reason, key) &&
    (kind === 'review' ? /review/i.test(reason) : !/review|test|demo|meeting/i.test(reason));
  const start = seen.findLastIndex(
    (event) => event.kind === 'run.started' && event.agentId === agentId && isWanted(event.reason),
  );
  const run = seen[start];
  // Without a fitting run start is -1 and run is undefined, and the caller's fallback is the
  // answer.
  if (run?.kind !== 'run.started') return fallback;
  let { model } = run;
  // Follows the run until it ends or the person starts another. Fallback events are matched by
  // person and not by run, so without these stops a later one would change the model of this run.
  for (const event of seen.slice(start + 1)) {
    if (event.kind === 'run.started' && event.agentId === agentId) break;
    const isEnd =
      event.kind === 'run.phase' &&
      event.runId === run.runId &&
      (event.phase === 'done' || event.phase === 'failed');
    if (isEnd) break;
    if (event.kind === 'run.fallback' && event.agentId === agentId) model = event.to;
  }
  return model;
}

function evidenceOf(
  { ref, assignee, detail }: OfficeTicket,
  { seen, agents }: OfficeState,
): EvidencePart {
  const { files = [], tests, review, qa } = detail;
  // The agent's model in the office state is used when the events hold no such run.
  const modelOf = (id: string | undefined, kind: 'build' | 'review') =>
    modelForTicketRun(seen, id, ref.key, kind, id ? agents[id]?.model : undefined);
  // A result that is not there leaves its key out. For a review, reviewedOn goes before the model
  // found in the events.
  return {
    key: ref.key,
    title: ref.title,
    files,
    ...(assignee && { developer: { id: assignee, model: modelOf(assignee, 'build') } }),
    ...(tests && {
      checks: { command: tests.command, ok: tests.ok === true, qaRun: qa?.projectChecks },
    }),
    ...(review && {
      review: {
        verdict: review.verdict,
        by: review.by,
        model: review.reviewedOn ?? modelOf(review.by, 'review'),
        comments: review.comments?.length ?? 0,
      },
    }),
    ...(qa && {
      qa: {
        verdict: qa.verdict,
        appStarted: qa.app?.started ?? false,
        clicked: qa.app?.actions?.clicked ?? 0,
        typed: qa.app?.actions?.typed ?? 0,
        screenshots: qa.app?.screenshots?.length ?? 0,
        unverified: qa.unverified,
      },
    }),
  };
}

/**
 * Review comments count as open only on an approval. The history adds notes that speak of quick
 * work and, further on, of a full review, also across lines. Missing values are dropped by the
 * caller.
 */
const openPointsOf = ({ detail: { qa, review }, history }: OfficeTicket) => [
  qa?.unverified,
  ...(review?.verdict === 'approve' ? (review.comments ?? []) : []),
  ...history.map(({ note }) => note).filter((note) => /quick work.*full review/is.test(note ?? '')),
];

export function buildTicketEvidence(
  office: OfficeState,
  ticketId: string,
): TicketEvidence | undefined {
  const ticket = office.tickets.find(({ ref }) => ref.id === ticketId);
  if (!ticket) return undefined;
  const { ref, detail } = ticket;
  const ownParts = partsOf(office.tickets, ticketId);
  // A ticket without parts is its own single part.
  const parts = ownParts.length > 0 ? ownParts : [ticket];
  // The ticket's own list wins, even an empty one; only without it are those of the parts joined.
  const files = detail.files ?? parts.flatMap((part) => part.detail.files ?? []);
  const notes = detail.signOff?.verdict === 'approve' ? (detail.signOff.notes ?? []) : [];
  const points = [...parts.flatMap(openPointsOf), ...notes].filter((text) => text !== undefined);

  const totals = { turns: 0, tokens: 0, costUsd: 0 };
  for (const event of office.seen) {
    if (event.kind !== 'run.usage') continue;
    // The dot keeps T-11 out of T-1, while T-1.2 counts. Usage without a ticket is passed over.
    if (event.ticket !== ref.key && !event.ticket?.startsWith(`${ref.key}.`)) continue;
    totals.turns += 1;
    totals.tokens += event.tokens;
    totals.costUsd += event.costUsd ?? 0;
  }
  // Map and Set let each path and each point stand once, at its first place: a.ts, a.ts and b.ts
  // make two files.
  return {
    request: { title: ref.title, description: ref.description?.split('\n', 1)[0] ?? '' },
    parts: parts.map((part) => evidenceOf(part, office)),
    files: [...new Map(files.map((file) => [file.path, file])).values()],
    signOff: detail.signOff,
    openPoints: [...new Set(points.filter(Boolean))],
    totals,
  };
}

/** "Claude / opus". */
export const modelLabel = (model: AgentModelRef | undefined): string =>
  model?.provider ? [providerLabel(model.provider), model.model].filter(Boolean).join(' / ') : '—';

/** The evidence in one line. */
export function evidenceSummary({ files, parts, openPoints }: TicketEvidence): string {
  const count = (number: number, word: string) => `${number} ${word}${number === 1 ? '' : 's'}`;
  // Only checks with a command count. The empty list is asked about first below, because every is
  // true of it.
  const checks = parts.flatMap((part) => (part.checks?.command ? [part.checks] : []));
  // The first approved part gives the model for the whole line.
  const approved = parts.find(({ review }) => review?.verdict === 'approve')?.review;
  const tests = parts.flatMap(({ qa }) => qa ?? []);
  return [
    count(files.length, 'file'),
    checks.length === 0
      ? 'no project checks'
      : `checks ${checks.every(({ ok }) => ok) ? 'passed' : 'failed'}`,
    approved
      ? `reviewed on ${approved.model ? providerLabel(approved.model.provider) : '—'}`
      : 'review skipped',
    tests.some(({ clicked, typed }) => clicked + typed > 0)
      ? 'QA tried it in the app'
      : tests.some(({ appStarted }) => appStarted)
        ? 'QA opened the app'
        : 'QA not in the app',
    count(openPoints.length, 'open point'),
  ].join(' · ');
}
