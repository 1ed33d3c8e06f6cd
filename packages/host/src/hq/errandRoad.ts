/*
 * Turns each stored errand into at most one step for the engine. dueOf builds that step: the
 * errand's kind says what to ask and what to make of the answer, askAgent does the run, and the
 * outcome either removes the errand or puts a question to the user. Nothing is remembered here
 * between two looks. An errand is due because its record is there, so an outcome that left the
 * record in place would bring the same step again.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ConnectedModel } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import type { AskAgent } from './askAgent';
import { questionOf } from './briefs/answer';
import type { CompanyLog } from './companyLog';
import { crew } from './crew';
import { duty } from './duty';
import type { Due, DueSource, Outcome } from './engine';
import type { ErrandKind } from './errandKind';
import type { Errand } from './errands';
import { findings } from './findings';
import { agentOf, folderOf, grantOf } from './people';
import { askUser, exchangesOf, isAsking } from './questions';
import { recordAs } from './records';
import { reply } from './reply';
import { openRuns } from './runs';
import { task } from './task';

export interface ErrandTools {
  readonly askAgent: AskAgent;
  readonly models: () => Promise<readonly ConnectedModel[]>;
  /** At the company's daily limit, no run begins. */
  readonly isSpent: () => boolean;
}

const KINDS: {
  readonly [Kind in Errand['kind']]: ErrandKind<Extract<Errand, { readonly kind: Kind }>>;
} = { reply, task, duty, findings, crew };
/** Each kind reads only its own errands, which the compiler cannot follow through the table. */
const kindOf = (errand: Errand) => KINDS[errand.kind] as ErrandKind<Errand>;

/** The user waits for a reply. Everything else comes after the tickets that are under way. */
const RANK = { reply: -1, crew: 0 } as const satisfies Partial<Record<Errand['kind'], number>>;

/** An empty folder, for work that concerns no project. */
export function deskFolder(log: CompanyLog): string {
  const folder = join(log.folder, 'desk');
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  return folder;
}

/** All work that is no ticket. */
export const errandRoad =
  (tools: ErrandTools): DueSource =>
  (log) => {
    if (log.record('paused')) return [];
    const isSpent = tools.isSpent();
    return log.names('errand:').flatMap((name) => {
      const errand = log.record(name);
      return errand ? dueOf(tools, log, errand, isSpent) : [];
    });
  };

function dueOf(tools: ErrandTools, log: CompanyLog, errand: Errand, isSpent: boolean): Due[] {
  const { id: errandId, agentId, projectId, why, kind } = errand;
  // A reply's step carries its message: errand "e" with message "m1" gives "e:m1". When the record
  // moves on to another message, the engine finds the old step no longer due and drops its
  // outcome. The subject stays "e", so the two never run side by side.
  const id = errand.kind === 'reply' ? `${errandId}:${errand.messageId}` : errandId;
  // A run that has begun may end, whatever it costs.
  if (isAsking(log, errandId) || (isSpent && openRuns(log, id).length === 0)) return [];
  const agent = agentOf(log, agentId);
  const over: Outcome['records'] = {
    ...recordAs(`errand:${errandId}`, undefined),
    ...recordAs(`questions:${errandId}`, undefined),
  };
  // The removals are spread last, so no record that a kind returns can bring back the errand or
  // its questions.
  const end = ({ news = [], records }: Outcome): Outcome => ({
    news,
    records: { ...records, ...over },
  });
  // Kinds without a rank get the present time in milliseconds, far behind -1 and 0. It has to be
  // `??`, since `||` would also replace the 0 of crew.
  const common = { id, subject: errandId, rank: RANK[kind as keyof typeof RANK] ?? Date.now() };
  // The person has left the roster. The errand is removed without a run, and without an agentId
  // this waits for nobody.
  if (!agent) return [{ ...common, act: async () => end({}), giveUp: () => end({}) }];

  // Run ids begin with the step's id and a slash, so this errand's own run does not count as other
  // work. Otherwise a reply under way would seem to be an aside at the next look.
  const isAtWork = openRuns(log).some(
    (view) => view.id === agentId && !view.runId?.startsWith(`${id}/`),
  );
  // A reply to someone at work leaves out agentId, so the engine does not hold it back until that
  // person is free.
  const isAside = kind === 'reply' && isAtWork;
  const { ask, finish, giveUp } = kindOf(errand);
  return [
    {
      ...common,
      ...(!isAside && { agentId }),
      async act({ runId, signal, insist }) {
        const connected = await tools.models();
        const facts = { log, errand, agent, connected };
        const asked = ask(facts);
        // Without a grant, an outsider works in the desk folder and not in the project's.
        const grant = asked.isOutsider ? undefined : grantOf(log, projectId);
        const said = exchangesOf(log, errandId).at(-1)?.answer;
        // The errand may have ended while the models were looked up. Then this throws before a run
        // begins.
        insist();
        // What the kind asks for replaces the values before it, but not the folder after it. An
        // empty answer still counts as an answer and becomes "Decide this yourself.", while
        // undefined means that there is none.
        const answer = await tools.askAgent({
          ...{ agent, runId, reason: why, projectId, signal, ...asked },
          folder: folderOf(grant) ?? deskFolder(log),
          ...(said !== undefined && { userReply: said || 'Decide this yourself.' }),
          ...(isAside && { isAside, isSmall: true }),
        });
        const question = kind === 'reply' ? undefined : questionOf(answer);
        // This outcome does not pass through `end`, so the errand stays. isAsking keeps it from
        // being due until the user has answered, and the next run gets that answer as userReply.
        if (question) {
          return askUser(log, { subject: errandId, agentId, text: question, projectId });
        }
        return end(finish({ ...facts, answer }));
      },
      giveUp: (reason) => end(giveUp?.({ log, errand, agent }, reason) ?? report(errand, reason)),
    },
  ];
}

/**
 * Used when the kind has no ending of its own for a step given up, so that the errand does not
 * vanish without a word.
 */
function report({ agentId, projectId, text, why }: Errand, reason: string): Outcome {
  const title = `Could not be done: ${why}`.slice(0, 120);
  const body = `${text}\n\n${reason}`.trim();
  const id = `inbox-auto-${randomUUID()}`;
  const item = { id, kind: 'report', agentId, title, body, summary: reason } as const;
  return { news: [{ kind: 'inbox.added', item: { ...item, ...(projectId && { projectId }) } }] };
}
