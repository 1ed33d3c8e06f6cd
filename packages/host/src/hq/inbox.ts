import {
  done,
  failure,
  type InboxItem,
  IPC,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import type { CompanyLog, News } from './companyLog';
import { recordAs } from './records';

export type Decision = 'applied' | 'declined';
/** Carries out a decision and writes "inbox.decided". Undefined when the item is not one of its own. */
export type Decide = (item: InboxItem, decision: Decision) => Result | Promise<Result> | undefined;

const YES = /^\W*(yes|yeah|yep|ok|okay|sure)\b/i;

export const decided = (itemId: string, decision: Decision): News => ({
  ...{ kind: 'inbox.decided', itemId, decision, ok: true },
});

/** What the user decides in the inbox. Each kind of item has its own `Decide`; a plain report is only marked. */
export function startInbox(
  { router }: Pick<HostCore, 'router'>,
  log: CompanyLog,
  deciders: readonly Decide[],
): Stop {
  const itemOf = (id: string) => log.office().inbox.find((item) => item.id === id);

  /** Gives the answer to the work that waits for it. */
  function answer(item: InboxItem, text: string, decision: Decision) {
    const { id: itemId, agentId } = item;
    const told: News[] = text
      ? [
          {
            kind: 'crew.message',
            message: {
              ...{ id: `answer-${itemId}`, from: 'user', to: agentId, kind: 'answer', body: text },
            },
          },
        ]
      : [];
    const name = log
      .names('questions:')
      .find((known) => log.record(known)?.some((asked) => asked.itemId === itemId));
    const exchanges = name && log.record(name);
    const answered = exchanges?.map((asked) =>
      asked.itemId === itemId ? { ...asked, answer: text } : asked,
    );
    log.write([...told, decided(itemId, decision)], name && recordAs(name, answered));
  }

  return stopAll([
    router.register(IPC.hq.decide, async (_, { itemId, decision }) => {
      const item = itemOf(itemId);
      if (!item) return failure('This is no longer in your inbox.');
      if (log.office().decided[itemId]) return failure('You have decided this already.');
      for (const decide of deciders) {
        const outcome = decide(item, decision);
        if (outcome) return outcome;
      }
      if (item.kind === 'question') answer(item, '', decision);
      else log.write([decided(itemId, decision)]);
      return done;
    }),
    router.register(IPC.hq.answer, (_, { itemId, text }) => {
      const item = itemOf(itemId);
      if (item?.kind !== 'question') return failure('This question is no longer in your inbox.');
      if (log.office().decided[itemId]) return failure('You have answered this already.');
      // The company may have asked for a permission.
      const decision = YES.test(text) ? 'applied' : 'declined';
      for (const decide of deciders) {
        const outcome = decide(item, decision);
        if (outcome) return outcome;
      }
      answer(item, text.trim(), 'applied');
      return done;
    }),
  ]);
}
