/*
 * Checks the texts that terminals hand to the chat: first how a long output is cut to its end,
 * then the prompt for a whole terminal and the prompt for one command. The inputs sit just past
 * the default limits of `tailLines` and the prompts, so changing a limit there means working out
 * the numbers here again.
 */
import { expect, test } from 'vitest';
import { commandContextPrompt, tailLines, terminalContextPrompt } from './terminalContext';

const numbered = (count: number) =>
  Array.from({ length: count }, (_, line) => `line ${line + 1}`).join('\n');

test('a long text keeps its end, from the start of a line', () => {
  // Eighty lines come to 8079 characters, over the 6000 allowed. The last 6000 begin with 41
  // characters of a broken line, which goes with its newline; 59 whole lines stay, 59 × 101 − 1 =
  // 5958 characters.
  const text = Array.from({ length: 100 }, () => 'x'.repeat(100)).join('\n');
  const tail = tailLines(text);
  expect([tail.text.length, tail.text.startsWith(`${'x'.repeat(100)}\n`), tail.omitted]).toEqual([
    5958,
    true,
    41,
  ]);
  // A single line has no newline to cut at, so it is kept from its middle, and no line counts as
  // omitted.
  expect(tailLines('y'.repeat(5000), 24, 2000)).toEqual({ text: 'y'.repeat(2000), omitted: 0 });
});

test('a terminal tells its last commands, and what it left out', () => {
  const quiet = Array.from({ length: 9 }, () => ({ command: 'true', exitCode: 0, output: '' }));
  // Eleven blocks against a limit of eight: three quiet ones drop out, six stay. The backticks in
  // the last output force a fence of four.
  const blocks = [
    ...quiet,
    { command: 'make', exitCode: 2, output: numbered(30) },
    { command: '', output: '```\n' },
  ];
  const terminal = { id: 't', title: 'tests', cwd: '/garden', tail: 'unused' };
  const kept = numbered(30).split('\n').slice(6).join('\n');

  expect(terminalContextPrompt({ ...terminal, blocks })).toBe(
    [
      'Context from my terminal “tests” (cwd `/garden`):',
      '',
      'Recent commands (last 8, 3 earlier omitted):',
      '````',
      ...Array.from({ length: 6 }, () => '$ true\n'),
      `$ make  [exit 2]\n… (6 earlier lines omitted)\n${kept}\n`,
      '$ (unknown)\n```',
      '````',
    ].join('\n'),
  );
});

test.each([
  ['  \n', 'The terminal is empty.'],
  ['$ vim', 'The screen currently shows:\n```\n$ vim\n```'],
])('without commands the screen %j speaks', (tail, text) => {
  const snapshot = { id: 't', title: 'Terminal', cwd: '/', blocks: [], tail };
  expect(terminalContextPrompt(snapshot)).toBe(
    `Context from my terminal “Terminal” (cwd \`/\`):\n\n${text}`,
  );
});

// Code 0 goes unmentioned in a plain heading but is named in a failed one; only an undefined code
// is left out there.
test.each([
  [0, false, 'Context from my terminal (ran in `/a`):'],
  [2, false, 'Context from my terminal (ran in `/a`, exit code 2):'],
  [0, true, 'The command below failed in `/a` with exit code 0. Diagnose the failure and fix it.'],
  [undefined, true, 'The command below failed in `/a`. Diagnose the failure and fix it.'],
])('a command that ended with %s, to be mended: %s', (exitCode, failed, heading) => {
  const command = {
    command: 'make',
    cwd: '/a',
    output: '',
    ...(exitCode !== undefined && { exitCode }),
  };
  expect(commandContextPrompt(command, failed)).toBe(
    `${heading}\n\nCommand: \`make\`\nThe command printed no output.`,
  );
});

test('a command says how much of its output it shows', () => {
  // One line over the limit of 80, and far below the character limit, so only the first line goes.
  const record = { command: 'make', cwd: '/a', exitCode: 0, output: numbered(81) };
  expect(commandContextPrompt(record, false)).toContain(
    'Output (last 80 lines, 1 earlier omitted):\n```\nline 2\n',
  );
});
