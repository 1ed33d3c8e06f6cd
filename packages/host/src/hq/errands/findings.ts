/*
 * Settles what duties have found and brings the ideas to the user. The lead gets the findings
 * numbered from 1, and the decisions are matched to them by position. Each finding then becomes a
 * ticket, an idea or nothing, and leaves one event in any case. Ideas gather in one record per
 * project until ideaRoad moves them into an inbox report, which needs no run.
 */
import { randomUUID } from 'node:crypto';
import type { InboxIdea, ProjectGrant } from '@brenvik/shared-types';
import { fileTickets } from '../acts/fileTickets';
import { actionsOf, answerForm } from '../briefs/answer';
import { quoted, READING, sections } from '../briefs/facts';
import type { CompanyLog, News } from '../companyLog';
import type { DueSource, Outcome } from '../engine';
import { agentOf, grantOf, leadOf } from '../people';
import { recordAs } from '../records';
import type { ErrandKind } from './errandKind';
import type { Finding, Findings } from './errands';

type Decision = 'ticket' | 'idea' | 'drop';
/**
 * Typed as unknown so that includes takes any value a model sends, while satisfies still checks
 * the entries.
 */
const DECISIONS: readonly unknown[] = ['ticket', 'idea', 'drop'] satisfies Decision[];
const isDecision = (value: unknown): value is Decision => DECISIONS.includes(value);

/** A bug becomes a ticket, and its change waits for the user. An idea is kept for the next report. */
const usual = ({ type }: Finding): Decision => (type === 'bug' ? 'ticket' : 'idea');

/**
 * Writes nothing itself. The decisions may have gaps: with [undefined, 'drop'] the first finding
 * gets its usual decision and the second is dropped.
 */
export function settleFindings(
  log: CompanyLog,
  { projectId, scope }: ProjectGrant,
  by: string,
  findings: readonly Finding[],
  decisions: readonly (Decision | undefined)[] = [],
): Outcome {
  const decided = findings.map((finding, index) => {
    const decision = decisions[index] ?? usual(finding);
    // Nobody builds where the team may only read. The user hears of it anyway.
    return { ...finding, decision: decision === 'ticket' && scope === 'read' ? 'idea' : decision };
  });
  const bugs = decided.filter(({ decision }) => decision === 'ticket');
  // An empty detail falls back to the title, so the ticket still has a description.
  const filed = fileTickets(
    log,
    bugs.map(({ title, detail }) => ({
      ...{ projectId, title, description: detail || title, isOwnIdea: true as const },
    })),
  );
  // Keyed by the object itself, which works because bugs holds the same objects as decided. The
  // keys are matched to the bugs by order.
  const keyOf = new Map(bugs.map((bug, index) => [bug, filed.keys[index]]));
  const ideas = decided
    .filter(({ decision }) => decision === 'idea')
    .map(({ title, detail }): InboxIdea => ({ id: `idea-${randomUUID()}`, title, detail }));
  // Ideas that were not reported yet stay in front of the new ones.
  const kept = log.record(`ideas:${projectId}`) ?? [];
  return {
    news: [
      ...filed.news,
      ...decided.map((finding): News => {
        const { type, title, decision } = finding;
        const ticket = keyOf.get(finding);
        const told = { projectId, by, type, title, decision, ...(ticket && { ticket }) };
        return { kind: 'duty.finding', ...told };
      }),
    ],
    records: {
      ...(bugs.length > 0 && filed.records),
      ...(ideas.length > 0 && recordAs(`ideas:${projectId}`, [...kept, ...ideas])),
    },
  };
}

const EXAMPLE = {
  reply: 'The first is worth a ticket, the second is how it should be.',
  actions: [
    { type: 'decide', finding: 1, decision: 'ticket' },
    { type: 'decide', finding: 2, decision: 'drop' },
  ],
};

/** The lead looks at what a duty has found. */
export const findings: ErrandKind<Findings> = {
  // The numbers start at 1, and finish takes the 1 off again. Both must change together.
  ask: ({ log, errand }) => ({
    may: READING,
    brief: sections(
      `${agentOf(log, errand.from)?.name ?? 'A colleague'} has found this in the project. Decide for each number: "ticket" when it is real and worth mending now, "idea" when the user should decide about it, "drop" when it is wrong, a matter of taste, or known.`,
      quoted(
        'findings',
        errand.findings
          .map(({ type, title, detail }, index) => `${index + 1}. (${type}) ${title}\n${detail}`)
          .join('\n\n'),
      ),
      answerForm(EXAMPLE),
    ),
  }),
  finish({ log, errand, answer }) {
    const grant = grantOf(log, errand.projectId);
    if (!grant) return {};
    const decisions: (Decision | undefined)[] = [];
    for (const { finding, decision } of actionsOf(answer, 'decide')) {
      // Finding 2 with "drop" sets index 1. A later decision on the same number wins, an unknown
      // word is skipped, and a number outside the list is never read.
      if (isDecision(decision)) decisions[Number(finding) - 1] = decision;
    }
    return settleFindings(log, grant, errand.from, errand.findings, decisions);
  },
  // When the lead gives no usable answer, the usual decisions apply, so the findings are not lost.
  giveUp({ log, errand }) {
    const grant = grantOf(log, errand.projectId);
    return grant ? settleFindings(log, grant, errand.from, errand.findings) : {};
  },
};

/** One report holds all ideas. The next one comes when the user has decided about it. */
export const ideaRoad: DueSource = (log) =>
  log.names('ideas:').flatMap((name) => {
    const projectId = name.slice('ideas:'.length);
    const { inbox, decided } = log.office();
    // While a report with ideas is undecided, new ideas only gather in the record.
    const isOpen = inbox.some(
      (item) => item.ideas && item.projectId === projectId && !decided[item.id],
    );
    if (isOpen || log.record('paused')) return [];
    const act = async () => suggest(log, projectId);
    // There is no agentId, since act only builds the report, and giving up builds the same one.
    return [{ id: name, subject: name, rank: 0, act, giveUp: () => suggest(log, projectId) }];
  });

/**
 * The record is removed in the same outcome that adds the report, or the same ideas would be due
 * again after the user's decision. Without a project, a lead or any ideas, the record goes without
 * a report.
 */
function suggest(log: CompanyLog, projectId: string): Outcome {
  const name = `ideas:${projectId}` as const;
  const ideas = log.record(name) ?? [];
  const grant = grantOf(log, projectId);
  const from = leadOf(log, grant);
  const records = recordAs(name, undefined);
  if (!grant || !from || ideas.length === 0) return { records };
  const count = ideas.length === 1 ? 'One idea' : `${ideas.length} ideas`;
  return {
    news: [
      {
        kind: 'inbox.added',
        item: {
          ...{
            id: `inbox-auto-${randomUUID()}`,
            kind: 'report',
            agentId: from.id,
            projectId,
            ideas,
          },
          ...{ title: `${grant.name} · ${count} from the team`, body: '' },
          summary: 'Pick what should be done. It becomes a ticket.',
        },
      },
      { kind: 'duty.suggested', projectId, findingIds: ideas.map(({ id }) => id) },
    ],
    records,
  };
}
