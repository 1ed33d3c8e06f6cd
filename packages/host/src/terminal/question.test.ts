import { expect, test } from 'vitest';
import { isOnlyReport, questionIn, questionOfMenuIn } from './question';

test.each<[lines: string[], question: string | undefined]>([
  [['installing…', 'Ok to proceed? (y) '], 'Ok to proceed? (y)'],
  [['Need to install vite', 'Ok to proceed?'], 'Ok to proceed?'],
  [['Overwrite? [y/N]'], 'Overwrite? [y/N]'],
  [['[sudo] password for ada: '], '[sudo] password for ada:'],
  [['Press any key to continue'], 'Press any key to continue'],
  [
    ['? Select a framework:', '❯ Vanilla', '  React', 'use the arrow keys'],
    '? Select a framework:',
  ],
  [
    [
      '│ Do you want to run it? │',
      '│ ❯ 1. Yes            │',
      '│   2. No             │',
      'Esc to cancel',
    ],
    'Do you want to run it?',
  ],
  [['Compiled. Listening on port 3000'], undefined],
  [['What is new?', '- faster', '- smaller', 'watching for changes…'], undefined],
  [['> '], undefined],
  [[], undefined],
])('%j asks %j', (lines, question) => expect(questionIn(lines)).toBe(question));

test.each<[lines: string[], question: string | undefined]>([
  [
    ['Make this edit to notes.md?', '❯ 1. Yes', '  2. No', 'Esc to cancel'],
    'Make this edit to notes.md?',
  ],
  [['> Shall we water the beans?', '> Yes', '', 'notes.md'], undefined],
  [['Did you mean this?', '❯ git status', 'On branch main'], undefined],
  [['Why not?'], undefined],
])('%j, on a screen that a program fills, asks %j', (lines, question) =>
  expect(questionOfMenuIn(lines)).toBe(question),
);

test.each([
  ['\x1b[I', true],
  ['\x1b[?1;2c\x1b[24;80R', true],
  ['\x1b]11;rgb:0000/0000/0000\x1b\\', true],
  ['\x1b[A', false],
  ['\x1b[Iy', false],
])('%j is only a report: %s', (input, isReport) => expect(isOnlyReport(input)).toBe(isReport));
