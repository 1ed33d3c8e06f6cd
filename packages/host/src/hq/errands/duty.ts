/*
 * Turns a standing duty of a project's team into a brief for one agent, and the agent's answer
 * into events and records. The duty kind picks the task text, the permissions and the example
 * answers. Findings are read out of the answer, and those with a known title are dropped. The rest
 * goes to the lead as a new errand, or is settled at once when there is no lead or the lead did
 * the work.
 */
import { type DutyKind, textOf } from '@brenvik/shared-types';
import type { AgentAnswer } from '../askAgent';
import { ASK_USER, actionsOf, answerForm } from '../briefs/answer';
import { quoted, READING, sections, TRYING } from '../briefs/facts';
import type { CompanyLog } from '../companyLog';
import { grantOf, isOpen, leadOf } from '../people';
import { recordAs } from '../records';
import type { ErrandKind } from './errandKind';
import type { Duty, Finding } from './errands';
import { settleFindings } from './findings';

/**
 * Applied after known and repeated titles are gone, so these take no place among the ten.
 */
const MOST_FINDINGS = 10;
/**
 * 90 days. An older finding may be reported again, unless an open ticket has its title.
 */
const MONTHS_MS = 90 * 24 * 60 * 60 * 1000;

const FINDING = {
  reply: 'I found one fault in the search.',
  actions: [
    {
      ...{ type: 'finding', kind: 'bug', title: 'Search finds nothing after a blank' },
      text: 'src/search.ts:20 compares the text as it was typed. Typing "bean " shows it.',
    },
  ],
};
const IDEA = {
  reply: 'Two similar products can do this, and people ask for it.',
  actions: [
    { type: 'finding', kind: 'idea', title: 'Remind of watering', text: 'Why, and for whom.' },
  ],
};
const NOTHING = { reply: 'I found nothing.', actions: [] };

/**
 * Kind and text come from FINDING. The second action holds the totals that auditRan reads.
 */
const AUDIT = {
  reply: 'One hole is confirmed.',
  actions: [
    { ...FINDING.actions[0], title: 'Anyone can delete a note', state: 'confirmed' },
    { type: 'audit', rejected: 3, isComplete: true },
  ],
};

const TASKS: Readonly<Record<DutyKind, string>> = {
  inspect:
    'Look this app over for bugs, beginning with what changed last. Report only what you have confirmed in the code or by trying it: what goes wrong, when, and where.',
  tests:
    'Run the tests of this project. For each failure, find out why it fails and where to mend it. Tests with the same cause are one finding.',
  research:
    'Find out how this product could become better for its users. Search the web for what people want of such products and what others do. You do not see the project itself: what is written here is all you know of it. Each finding is an idea, with the source that speaks for it.',
  audit:
    'Audit the security of this project. "state" of a finding is "confirmed" when you can name the way from an attacker to the damage, else "needs-validation". "rejected" counts what turned out to be harmless. "isComplete" says whether you have looked at everything.',
  custom: 'This is one of your standing duties. Do it, and report what you found.',
};

/** What is on the board or was found before. It is not told again. */
function knownTitles(log: CompanyLog, projectId?: string): readonly string[] {
  // settleFindings writes this event for dropped findings too, so what the lead refused is not
  // told again within the 90 days.
  const found = log
    .eventsOfKind('duty.finding', Date.now() - MONTHS_MS)
    .flatMap((event) =>
      event.kind === 'duty.finding' && event.projectId === projectId ? event.title : [],
    );
  const open = log
    .office()
    .tickets.filter((ticket) => isOpen(ticket) && ticket.ref.projectId === projectId)
    .map(({ ref }) => ref.title);
  return [...new Set([...found, ...open])];
}

/**
 * The model may ignore the list of known titles, so they are filtered here again. With "Sort
 * notes" known, "sort   Notes" becomes "sort Notes" and is dropped, because case and runs of
 * blanks do not count.
 */
function findingsOf(answer: AgentAnswer, known: readonly string[]): readonly Finding[] {
  const titles = new Set(known.map((title) => title.toLowerCase()));
  return actionsOf(answer, 'finding')
    .flatMap((action): Finding[] => {
      const title = textOf(action.title)?.replace(/\s+/g, ' ').trim().slice(0, 150);
      if (!title || titles.has(title.toLowerCase())) return [];
      // Drops a second finding with the same title in this answer.
      titles.add(title.toLowerCase());
      // A missing or unknown kind counts as a bug, which by default becomes a ticket.
      const type = action.kind === 'idea' ? 'idea' : 'bug';
      return [{ type, title, detail: textOf(action.text)?.trim().slice(0, 4000) ?? '' }];
    })
    .slice(0, MOST_FINDINGS);
}

/** Work that a project's team does regularly. What it finds goes to the lead. */
export const duty: ErrandKind<Duty> = {
  ask({ log, errand }) {
    const isResearch = errand.duty === 'research';
    // Only inspect, tests and custom show how to ask the user. NOTHING is added for every duty, so
    // an empty result has a form too.
    const examples = isResearch ? [IDEA] : errand.duty === 'audit' ? [AUDIT] : [FINDING, ASK_USER];
    return {
      may: isResearch ? READING : TRYING,
      ...(isResearch && { isOutsider: true }),
      brief: sections(
        TASKS[errand.duty],
        quoted('duty', errand.text),
        isResearch &&
          quoted('product', grantOf(log, errand.projectId)?.purpose || 'Not described.'),
        !isResearch && quoted('known-already', knownTitles(log, errand.projectId).join('\n')),
        answerForm(...examples, NOTHING),
      ),
    };
  },
  finish({ log, errand, agent, answer }) {
    const { projectId, id, why } = errand;
    const grant = grantOf(log, projectId);
    // An empty outcome still ends the errand, because errandRoad removes its record around
    // whatever comes back.
    if (!grant || !projectId) return {};
    const found = findingsOf(answer, knownTitles(log, projectId));
    // Built before the early return, so an audit that finds nothing new is recorded as well.
    const news = errand.duty === 'audit' ? [auditRan(log, projectId, agent.id, answer)] : [];
    if (found.length === 0) return { news };
    const lead = leadOf(log, grant);
    // Nobody else could judge these findings, so the usual decision for each type applies.
    if (!lead || lead.id === agent.id) {
      const settled = settleFindings(log, grant, agent.id, found);
      return { news: [...news, ...(settled.news ?? [])], records: settled.records };
    }
    // The id follows from this errand: "x" gives "found-x". The duty.finding events come later,
    // when the lead's errand is settled.
    const next = {
      id: `found-${id}`,
      agentId: lead.id,
      projectId,
      from: agent.id,
      findings: found,
    };
    const reason = `What ${agent.name} found`;
    return {
      news,
      records: recordAs(`errand:${next.id}`, { kind: 'findings', ...next, why: reason, text: why }),
    };
  },
};

/**
 * Counts all findings of the answer, also known ones and those beyond ten. Five findings with
 * three confirmed give needsValidation 2, and after two earlier audits of the project this is run
 * 3.
 */
function auditRan(log: CompanyLog, projectId: string, by: string, answer: AgentAnswer) {
  const all = actionsOf(answer, 'finding');
  // Only the first summary counts. Without one, rejected is 0 and the status is incomplete; a
  // rejected of "many" or -1 also gives 0.
  const [summary] = actionsOf(answer, 'audit');
  const earlier = log
    .eventsOfKind('audit.ran', 0)
    .filter((event) => event.kind === 'audit.ran' && event.projectId === projectId);
  const confirmed = all.filter(({ state }) => state === 'confirmed').length;
  return {
    ...({ kind: 'audit.ran', projectId, by, run: earlier.length + 1, confirmed } as const),
    needsValidation: all.length - confirmed,
    rejected: Math.max(0, Math.round(Number(summary?.rejected) || 0)),
    status: summary?.isComplete === true ? 'complete' : 'incomplete',
  };
}
