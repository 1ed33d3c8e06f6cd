/*
 * Runs finished tickets through a started company and checks what the two people learn from them.
 * The answers are scripted in `says`: arda gives a map, anyone else a lesson. Both tickets share
 * one log, so the second run builds on the map that the first left in the roster.
 */
import type { TicketRef } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { GARDEN, person, startErrandCompany } from '../../test/errandCompany';
import type { CompanyLog } from '../companyLog';

const grant = { ...GARDEN, team: ['deniz', 'arda'] };
const { projectId } = grant;

/** A part that was reviewed and is done, after it came back some times. */
function finish(log: CompanyLog, key: string, cameBack = 0) {
  const parentId = 'hq#T-1';
  const ticket: TicketRef = { id: `hq#${key}`, key, title: 'Sort', projectId, parentId };
  const move = { kind: 'ticket.moved', ticketId: ticket.id, actor: 'ines' } as const;
  // With `cameBack` 0 this is empty and the ticket goes straight from in-progress to done; with 1
  // it is sent back once.
  const backs = Array.from({ length: cameBack }, () => ({
    ...{ ...move, stage: 'changes-requested' as const, note: 'The empty list fails' },
  }));
  // The approval has to be there before the ticket is done, because praise is given only for
  // checked work.
  log.write([
    { kind: 'ticket.created', ticket },
    { ...move, stage: 'in-progress', assignee: 'arda' },
    ...backs,
    { kind: 'ticket.detail', ticketId: ticket.id, detail: { review: { verdict: 'approve' } } },
    { ...move, stage: 'done' },
  ]);
}

test('the first work on a project gives a map of it, a clean pass praise, and what came back a lesson', async () => {
  const { log, tasks, event, written } = startErrandCompany({
    ...{ grants: [grant], roster: [person('deniz'), person('arda')] },
    says: ({ agent }) => ({
      actions:
        agent.id === 'arda'
          ? [{ type: 'map', text: 'src: all code\n\nnpm test', lesson: 'Dates are UTC' }]
          : [{ type: 'lesson', text: 'Try the empty list first' }],
    }),
  });
  finish(log(), 'T-1.1');
  const praise = await event('agent.feedback');
  expect(praise).toMatchObject({
    agentId: 'arda',
    from: 'deniz',
    tone: 'praise',
    tickets: ['T-1.1'],
  });
  // The text has three lines, but the blank one does not count.
  expect(await event('agent.learned')).toMatchObject({ mapLines: 2, lesson: 'Dates are UTC' });

  finish(log(), 'T-1.2', 1);
  const feedback = () => written().filter(({ kind }) => kind === 'agent.feedback');
  // The praise for the first ticket is still among the feedback, so this waits for a second entry.
  await expect.poll(() => feedback().length).toBe(2);
  expect(feedback()[1]).toMatchObject({ tone: 'improve', note: 'Try the empty list first' });
  expect(log().record('roster')?.[1]).toMatchObject({
    maps: { [projectId]: { text: 'src: all code\n\nnpm test', lessons: ['Dates are UTC'] } },
    lessons: ['Try the empty list first'],
  });
  // Two tickets make four steps but only two questions: the praise needs no answer, and the second
  // ticket finds a map already there.
  expect(tasks.map(({ agent }) => agent.id)).toEqual(['arda', 'deniz']);
});
