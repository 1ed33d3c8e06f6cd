/*
 * Checks how a model's text is read into a reply and actions, and how a plan, a verdict and a
 * question are then taken from those actions. The texts hold their record bare, fenced, repeated,
 * cut short or not at all.
 */
import { expect, test } from 'vitest';
import { questionOf, readAnswer } from './answer';
import { planOf } from './plan';
import { verdictOf } from './verdict';

/**
 * The 7 is no action and is absent from `read`, so each row that expects `read` also checks that
 * it is dropped.
 */
const record = '{"reply": "Done.", "actions": [{"type": "ask_user", "question": "Which one?"}, 7]}';
const read = { reply: 'Done.', actions: [{ type: 'ask_user', question: 'Which one?' }] };

test.each([
  ['a bare record', record, { answer: read }],
  [
    'a record in a fence after words',
    `I looked.\n\n\`\`\`json\n${record}\n\`\`\``,
    { answer: read },
  ],
  ['the last of several records', `{"actions": x}\n${record}`, { answer: read }],
  [
    'words without a record',
    ' All { fine }. ',
    { answer: { reply: 'All { fine }.', actions: [] } },
  ],
  [
    'a record without a reply, after words',
    'I sorted it.\n{"actions": []}',
    { answer: { reply: 'I sorted it.', actions: [] } },
  ],
  [
    'a record that breaks off',
    '{"reply": "Do',
    { answer: { reply: '{"reply": "Do', actions: [] }, isBroken: true },
  ],
])('an answer is read from %s', (_, text, answer) => expect(readAnswer(text)).toEqual(answer));

test.each([
  ['spaces', ' '],
  ['beginnings of records', '{"reply":'],
])('an answer with a flood of %s is read at once', (_, text) => {
  // The beginnings of records add up to 1.8 million characters, so a reader that starts over at
  // each one would overrun the limit.
  const began = performance.now();
  expect(readAnswer(`Well${text.repeat(200_000)} ${record}`)).toEqual({ answer: read });
  expect(performance.now() - began).toBeLessThan(5000);
});

test('of the actions only what has the right form is taken', () => {
  const actions = [
    {
      type: 'plan',
      criteria: ['It is sorted', 4],
      parts: [{ title: ' Sort\nit ', area: 'root' }, 0],
    },
    { type: 'verdict', verdict: 'LGTM', comments: 'None' },
    { type: 'ask_user', question: ['  '] },
  ];
  const approved = { reply: 'Fine.', actions: [{ type: 'verdict', verdict: 'Approve' }] };
  expect(verdictOf(approved)).toEqual({ isFine: true, verdict: 'approve', comments: [] });
  const answer = { reply: 'Sorted.', actions };
  expect([planOf(answer), verdictOf(answer), questionOf(answer)]).toEqual([
    [{ title: 'Sort it', description: 'It is done when:\n- It is sorted' }],
    { isFine: false, verdict: 'changes', comments: ['None'] },
    undefined,
  ]);
});
