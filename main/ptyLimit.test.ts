/*
 * Runs the offer to raise the terminal cap on a made-up Mac, so no real dialog, password or system
 * setting is involved. The helper builds the tools over a temporary home and records the title of
 * each question. The tests compare those titles with what the chosen answers should lead to, and
 * read the state file that the code really wrote.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { maybePromptPtyLimitRaise, type PtyLimitTools } from './ptyLimit';

const RAISE = 0;
const NOT_NOW = 1;
const NEVER = 2;

/** A Mac with a cap of 511, whose user answers each question with the next answer. */
function mac(answers: number[], raise = { code: 0, stderr: '' }) {
  const home = temporaryFolder();
  const asked: string[] = [];
  const tools: PtyLimitTools = {
    platform: 'darwin',
    home,
    plist: join(home, 'ptmx.plist'),
    // Only the sysctl program reports the cap, and it stays 511 even after a raise. The other
    // program, osascript, ends the way the test case says.
    run: async (program) =>
      program.endsWith('sysctl')
        ? { code: 0, stdout: '511\n', stderr: '' }
        : { stdout: '', ...raise },
    ask: async ({ title }) => {
      asked.push(title);
      return answers.shift() ?? 0;
    },
  };
  const state = async () =>
    JSON.parse(await readFile(join(home, '.brenvik/pty-limit-state.json'), 'utf8'));
  return { tools, asked, state };
}

test.each([
  ['raised', [RAISE], undefined, ['Terminal limit raised']],
  ['cancelled at the password', [RAISE], { code: 1, stderr: 'User canceled. (-128)' }, []],
  ['refused by the system', [RAISE], { code: 1, stderr: 'no' }, ["Couldn't raise PTY limit"]],
  ['put off', [NOT_NOW], undefined, []],
])('the cap is %s, and the user hears what they need to', async (_case, answers, raise, told) => {
  // The answers are copied because asking takes them out of the array.
  const { tools, asked } = mac([...answers], raise);
  await maybePromptPtyLimitRaise(tools);
  expect(asked).toEqual(['Increase macOS Terminal Limit', ...told]);
});

test('two calls share one question, and "Don’t Ask Again" is kept', async () => {
  const { tools, asked, state } = mac([NEVER]);
  await Promise.all([maybePromptPtyLimitRaise(tools), maybePromptPtyLimitRaise(tools)]);
  // The shared call is over by now, so this one must find the refusal in the file. A second
  // question would show up in the recorded titles.
  await maybePromptPtyLimitRaise(tools);
  expect(asked).toHaveLength(1);
  expect(await state()).toMatchObject({ declined: true });
});
