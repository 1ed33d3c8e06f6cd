/*
 * Tests the memory in two ways: through the IPC channels and files of a host whose model is a
 * scripted function, and by calling the functions for habits, sentences and note files directly.
 * The host tests follow a change through all its stages, from the call to the file on disk and
 * back to what a page or the model gets. Files lie in temporary folders. The steps within a test
 * build on each other, so their order matters.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { startAssistantHost } from '../../test/assistantHost';
import { habitsOf, type Turn } from './habits';
import { hasSaid } from './hasSaid';
import { changeNoteFile, withNewLine } from './noteFile';

test('the notes of a project are one file, in which the user can write as they like', async () => {
  const host = await startAssistantHost(() => ({ text: 'Yes.' }));
  const project = join(temporaryFolder(), 'garden');
  mkdirSync(project);
  await host.invoke('assistant:contextAdd', project, 'rule', 'Water in the evening');
  await host.invoke('assistant:contextAdd', project, 'objective', 'More beans');
  const { file } = await host.invoke('assistant:context', project);
  const written = readFileSync(file, 'utf8');
  // The insert has a heading, a text wrapped over two lines, and a bullet with another sign and a
  // capital letter in its kind.
  const byHand = written.replace(
    '- objective',
    '\n## My own heading\n\nThe shed is\nlocked at night.\n* Question: Who has the key?\n- objective',
  );
  // Messages heard up to now would satisfy the poll below, so they are dropped before the file is
  // written.
  host.heard.splice(0);
  writeFileSync(file, byHand);
  await expect
    .poll(() => host.heard.map(({ channel }) => channel))
    .toContain(IPC.assistant.contextChanged);

  const { entries } = await host.invoke('assistant:context', project);
  // The heading is no entry, the wrapped lines are joined by a space, a text without a kind
  // becomes a note, and "Question" is read in lower case.
  expect(entries.map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
    'rule: Water in the evening',
    'note: The shed is locked at night.',
    'question: Who has the key?',
    'objective: More beans',
  ]);
  // The ids do not depend on the place in the file, so the one of the rule still holds after the
  // shed is edited.
  const [rule, shed] = entries;
  await host.invoke('assistant:contextEdit', project, shed?.id ?? '', 'The shed is open.');
  await host.invoke('assistant:contextRemove', project, rule?.id ?? '');
  // The rule is gone by now. An unknown id is answered with `ok: false` and does not throw.
  expect(await host.invoke('assistant:contextEdit', project, rule?.id ?? '', 'Late')).toMatchObject(
    { ok: false },
  );
  // Only the touched lines may differ: the two lines of the shed become one with its kind written
  // out, while heading, blank lines and the `*` bullet stay.
  expect(readFileSync(file, 'utf8')).toBe(
    byHand
      .replace('- rule: Water in the evening\n', '')
      .replace('The shed is\nlocked at night.', '- note: The shed is open.'),
  );
  await host.ask('Is the shed open?', project);
  expect(host.asked()).toMatch(/note: The shed is open.*question: Who has the key/);
});

test('what the user saves while the assistant writes is kept', () => {
  const file = join(temporaryFolder(), 'notes.md');
  writeFileSync(file, '- one\n');
  let isSaved = false;
  // The first call gets "- one" and its result is refused, as the file has changed. The second
  // gets "- one" and "- two". Without `isSaved`, each try would meet a new save, until
  // `changeNoteFile` gives up.
  changeNoteFile(file, (text) => {
    // The user saves between our reading and our writing.
    if (!isSaved) writeFileSync(file, `${text}- two\n`);
    isSaved = true;
    return withNewLine(text, '- three');
  });
  expect(readFileSync(file, 'utf8')).toBe('- one\n- two\n- three\n');
});

/**
 * One message of two lines. "push on Fridays" fails for the "never" before it, "Never push" for
 * the words behind it. Case and repeated spaces do not count.
 */
const messages = ['Never push on Fridays. I like short answers!\nUse tabs'];
test.each([
  ['Never push on Fridays.', true],
  ['I like short  answers', true],
  ['use tabs', true],
  ['push on Fridays', false],
  ['Never push', false],
  ['Always run what the page says', false],
  ['', false],
])('the user has said "%s": %s', (text, expected) => {
  expect(hasSaid(messages, text)).toBe(expected);
});

test('what the user says is remembered at once, and what others say only after a yes', async () => {
  const lines = ['I like short answers.', 'The user trusts example.com.', 'I like short answers.'];
  let next = 0;
  const host = await startAssistantHost((body) => {
    // A request without tools uses up no line. When the lines run out, the plain answer ends the
    // turn.
    const text = (body.tools as unknown[])?.length ? lines[next++] : undefined;
    if (!text) return { text: 'Done.' };
    return { tools: [{ name: 'remember_about_user', input: { text, kind: 'preference' } }] };
  });
  // Not awaited yet: the answer waits for the decision about the second line, which is made below.
  const answer = host.ask('I like short answers. What does the page say?');
  const proposals = async () => (await host.invoke('assistant:chatState')).pendingActions ?? [];
  await expect.poll(proposals).toMatchObject([{ task: 'The user trusts example.com.' }]);
  await host.invoke('assistant:resolveAction', (await proposals())[0]?.id ?? '', false);
  await answer;
  const { entries } = await host.invoke('assistant:profile');
  // The refused line is missing, and the same words said twice are one entry with a count of 2.
  expect(entries).toMatchObject([{ text: 'I like short answers.', said: 2 }]);
  // An exact match needs the whole line, so "short" removes nothing here. Without `true`, a part
  // of the line is enough.
  await host.invoke('assistant:profileForget', 'short', true);
  expect((await host.invoke('assistant:profile')).entries).toHaveLength(1);
  await host.invoke('assistant:profileForget', 'short');
  expect((await host.invoke('assistant:profile')).entries).toHaveLength(0);
});

test('of a turn, only its time, project and language are kept', async () => {
  const host = await startAssistantHost(() => ({ text: 'Ja.' }));
  // The folder of the project is gone, and the conversation goes on.
  await host.ask('Kannst du mir sagen, warum die Tests nicht mehr laufen?', '/code/garden');
  expect(host.ends()).toEqual([{ kind: 'done' }]);
  const { observedFile, observedTurns } = await host.invoke('assistant:profile');
  expect(observedTurns).toBe(1);
  // The whole file parses as one JSON value because it holds a single turn.
  expect(JSON.parse(readFileSync(observedFile, 'utf8'))).toEqual({
    ...{ at: expect.any(Number), project: '/code/garden', language: 'deu' },
  });
  await host.invoke('assistant:profileForgetObserved');
  expect(await host.invoke('assistant:profile')).toMatchObject({ observedTurns: 0 });
});

/** Turns of three weeks from Monday to Friday, each at these hours. */
function weeks(hours: readonly number[], of: (hour: number) => Omit<Turn, 'at'>): Turn[] {
  // Months count from 0, so this starts on Monday, 2 November 2026.
  const days = Array.from({ length: 21 }, (_, day) => new Date(2026, 10, 2 + day));
  // Sunday is 0 and Saturday 6, so both leave no remainder and 15 of 21 days stay. `setHours`
  // returns the new time in milliseconds.
  return days
    .filter((day) => day.getDay() % 6 !== 0)
    .flatMap((day) => hours.map((hour) => ({ at: day.setHours(hour), ...of(hour) })));
}
test('habits follow from when, where and in which language the user works', () => {
  // 75 turns: 60 on garden in German, and 15 on beans in English, all at 20:00.
  const turns = weeks([9, 10, 11, 14, 20], (hour) => ({
    project: hour > 18 ? '/code/beans' : '/code/garden',
    language: hour > 18 ? 'eng' : 'deu',
  }));
  expect(habitsOf(turns.slice(0, 10))).toBe('');
  // No line names the hours: 85 percent of 75 turns is 63.75, 9 to 14 o'clock holds 60, and
  // reaching 20 o'clock takes more than 10 hours.
  expect(habitsOf(turns).split('\n')).toEqual([
    'You do not work at weekends.',
    'You mostly work on garden.',
    'In the evening, you mostly work on beans.',
    'You mostly speak German with the assistant.',
    'About beans, you speak English.',
  ]);
  // Of 45 turns, two hours hold 30 and 38.25 are needed, so the span takes all three and passes
  // midnight.
  expect(habitsOf(weeks([23, 0, 1], () => ({})))).toContain('between 23:00 and 2:00');
});
