import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type ConnectedModel, messageOf } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import type { AskAgent } from '../askAgent';
import { questionOf } from '../briefs/answer';
import type { CompanyLog } from '../companyLog';
import type { Due, DueSource, Outcome, StepWork } from '../engine';
import { agentOf, folderOf, grantOf } from '../people';
import { askUser, exchangesOf, isAsking } from '../questions';
import { recordAs } from '../records';
import { openRuns } from '../runs';
import { crew } from './crew';
import { duty } from './duty';
import type { ErrandKind } from './errandKind';
import type { Errand } from './errands';
import { findings } from './findings';
import { reply } from './reply';
import { task } from './task';

export interface ErrandTools {
  readonly askAgent: AskAgent;
  readonly models: () => Promise<readonly ConnectedModel[]>;
  /** At the daily limit of the company or of a project, no run begins. */
  readonly isCompanySpent: () => boolean;
  readonly isProjectSpent: (projectId: string) => boolean;
}

const KINDS: {
  readonly [Kind in Errand['kind']]: ErrandKind<Extract<Errand, { readonly kind: Kind }>>;
} = { reply, task, duty, findings, crew };
/** Each kind reads only its own errands, which the compiler cannot follow through the table. */
const kindOf = (errand: Errand) => KINDS[errand.kind] as ErrandKind<Errand>;

/** The user waits for a reply and for a new team. Everything else comes after the tickets. */
const RANKS: Readonly<Record<Errand['kind'], number>> = {
  ...{ reply: -1, crew: 0 },
  ...{ task: 3_000_000, findings: 3_000_000, duty: 3_000_001 },
};
const RUNNING = -2;

/** An empty folder, for work that concerns no project. */
export function deskFolder(log: CompanyLog): string {
  const folder = join(log.folder, 'desk');
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  return folder;
}

/** Why no run may begin today. */
function spentBy(tools: ErrandTools, log: CompanyLog, projectId = ''): string | undefined {
  const name = tools.isCompanySpent()
    ? 'The company'
    : tools.isProjectSpent(projectId) && grantOf(log, projectId)?.name;
  return name
    ? `${name} has reached its daily spending limit. It goes on tomorrow, or when you raise the limit.`
    : undefined;
}

/** All work that is no ticket. */
export const errandRoad =
  (tools: ErrandTools): DueSource =>
  (log) =>
    log.record('paused')
      ? []
      : log.names('errand:').flatMap((name) => {
          const errand = log.record(name);
          return errand && !isAsking(log, errand.id) ? dueOf(tools, log, errand) : [];
        });

function dueOf(tools: ErrandTools, log: CompanyLog, errand: Errand): Due[] {
  const { id: errandId, agentId, projectId, why, kind } = errand;
  const isReply = errand.kind === 'reply';
  const id = isReply ? `${errandId}:${errand.messageId}` : errandId;
  const agent = agentOf(log, agentId);
  const { ask, finish, giveUp } = kindOf(errand);
  const end = ({ news = [], records }: Outcome): Outcome => ({
    news,
    records: {
      ...records,
      ...recordAs(`errand:${errandId}`, undefined),
      ...recordAs(`questions:${errandId}`, undefined),
    },
  });
  const fail = (reason: string): Outcome =>
    end((agent && giveUp?.({ log, errand, agent }, reason)) ?? report(errand, reason));
  const rank = openRuns(log, id).length > 0 ? RUNNING : RANKS[kind];
  const due = { id, subject: errandId, rank, giveUp: fail };
  if (!agent) return [{ ...due, act: async () => end({}) }];

  // A run that has begun may end, whatever it costs.
  const spent = rank === RUNNING ? undefined : spentBy(tools, log, projectId);
  // The user gets an answer in any case. Everything else waits for tomorrow.
  if (spent) return isReply ? [{ ...due, act: async () => fail(spent) }] : [];

  const isAtWork = openRuns(log).some(
    (view) => view.id === agentId && !view.runId?.startsWith(`${id}/`),
  );
  const isAside = isReply && isAtWork;
  async function act({ runId, signal, insist }: StepWork): Promise<Outcome> {
    if (!agent) return end({});
    const connected = await tools.models();
    const { isProjectSpent } = tools;
    const facts = { log, errand, agent, connected, isProjectSpent };
    const asked = ask(facts);
    const grant = asked.isOutsider ? undefined : grantOf(log, projectId);
    const said = exchangesOf(log, errandId).at(-1)?.answer;
    insist();
    const answer = await tools.askAgent({
      ...{ agent, runId, reason: why, projectId, signal, ...asked },
      folder: folderOf(grant) ?? deskFolder(log),
      ...(said !== undefined && { userReply: said || 'Decide this yourself.' }),
      ...(isAside && { isAside, isSmall: true }),
    });
    const question = isReply ? undefined : questionOf(answer);
    return question
      ? askUser(log, { subject: errandId, agentId, text: question, projectId })
      : end(finish({ ...facts, answer }));
  }
  /** All models were tried. Somebody who waits for an answer wants to know why there is none. */
  const answerAnyway = (work: StepWork) =>
    act(work).catch((error) => {
      if (work.signal.aborted) throw error;
      return fail(messageOf(error));
    });
  return [{ ...due, ...(!isAside && { agentId }), act: isReply ? answerAnyway : act }];
}

function report({ agentId, projectId, text, why }: Errand, reason: string): Outcome {
  const title = `Could not be done: ${why}`.slice(0, 120);
  const body = `${text}\n\n${reason}`.trim();
  const id = `inbox-auto-${randomUUID()}`;
  const item = { id, kind: 'report', agentId, title, body, summary: reason } as const;
  return { news: [{ kind: 'inbox.added', item: { ...item, ...(projectId && { projectId }) } }] };
}
