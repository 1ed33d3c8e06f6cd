import { randomUUID } from 'node:crypto';
import type { CompanyLog } from './companyLog';
import type { Outcome } from './engine';
import { recordAs } from './records';

/** What an agent has asked the user during one piece of work. */
export interface Exchange {
  readonly itemId: string;
  readonly agentId: string;
  readonly question: string;
  /** Missing until the user has decided. Empty when the agent is to decide by itself. */
  readonly answer?: string;
}

interface Question {
  /** The id of the ticket or errand. */
  readonly subject: string;
  readonly agentId: string;
  readonly text: string;
  readonly projectId?: string;
  /** The ticket's key. Its card then says that it waits for the user. */
  readonly key?: string;
}

export const exchangesOf = (log: CompanyLog, subject: string): readonly Exchange[] =>
  log.record(`questions:${subject}`) ?? [];

/** Work that waits for the user is not due. Its step ended with the question, and no process is held. */
export const isAsking = (log: CompanyLog, subject: string): boolean =>
  exchangesOf(log, subject).some(({ answer }) => answer === undefined);

/** The outcome of a step whose agent needs the user's word. The step is due again when the user has decided. */
export function askUser(log: CompanyLog, question: Question): Outcome {
  const { subject, agentId, text, projectId, key } = question;
  const itemId = `inbox-auto-${randomUUID()}`;
  const firstLine = text.trim().split('\n', 1)[0] ?? '';
  const title = [key, firstLine.slice(0, 90)].filter(Boolean).join(' · ');
  const item = { id: itemId, kind: 'question', agentId, projectId, title, body: text } as const;
  const asked: Exchange = { itemId, agentId, question: text };
  return {
    news: [{ kind: 'inbox.added', item }],
    records: recordAs(`questions:${subject}`, [...exchangesOf(log, subject), asked]),
  };
}

/** For the brief of the work that goes on. */
export const tellExchanges = (exchanges: readonly Exchange[]): string =>
  exchanges
    .map(({ question, answer }) => {
      const said = answer || 'Decide this yourself, and say what you chose.';
      return `You asked the user: ${question}\nThe answer: ${said}`;
    })
    .join('\n\n');
