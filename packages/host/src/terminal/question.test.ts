/*
 * Checks how a program's question is read off the end of its terminal's screen, and how a
 * terminal's own reports are told from typed input. Screens are written as lines with "█" where
 * the cursor stands, and a helper parts them there, so no real terminal buffer is needed. The
 * first cases expect an exact question. Those after them hold look-alikes that must stay silent,
 * then the stricter reading for programs that fill the screen.
 */
import { expect, test } from 'vitest';
import { isOnlyReport, questionIn, questionOfNumberedMenu } from './question';

/** What programs showed when they had fallen silent, with the cursor where they left it. */
const SCREENS: Readonly<Record<string, readonly string[]>> = {
  // Asked in one line
  "Username for 'https://example.com':": [
    "Cloning into 'garden'...",
    "Username for 'https://example.com': █",
  ],
  '[sudo] password for ada:': ['[sudo] password for ada: █'],
  'Enter file in which to save the key (/home/ada/.ssh/id_rsa):': [
    'Generating public/private rsa key pair.',
    'Enter file in which to save the key (/home/ada/.ssh/id_rsa): █',
  ],
  'Are you sure you want to continue connecting (yes/no/[fingerprint])?': [
    'Are you sure you want to continue connecting (yes/no/[fingerprint])? █',
  ],
  "rm: remove write-protected regular file 'notes.md'?": [
    "rm: remove write-protected regular file 'notes.md'? █",
  ],
  '(1/1) Stage this hunk [y,n,q,a,d,e,?]?': [
    '@@ -1 +1,2 @@',
    '+b',
    '(1/1) Stage this hunk [y,n,q,a,d,e,?]? █',
  ],
  'package name: (garden)': ['Press ^C at any time to quit.', 'package name: (garden) █'],
  'Ok to proceed? (y)': [
    'Need to install the following packages:',
    'vite',
    '',
    'Ok to proceed? (y) █',
  ],
  'Press any key to continue . . .': ['Press any key to continue . . . █'],
  'Delete everything? [y/N]': ['Delete everything? [y/N]', '█'],
  'Project name: (garden)': ['? Project name: (garden) █'],
  'Which one: (y/N) ‣ false': ['? Which one: (y/█N) ‣ false'],

  // Menus
  'Select a package manager:': [
    '? Select a package manager:',
    '❯ npm',
    '  yarn',
    '',
    '↑↓ navigate • ⏎ select█',
  ],
  'Pick a preset: (Use arrow keys)': [
    '? Pick a preset: (Use arrow keys)',
    '❯ Default (Vue 3) ',
    '  Manually select features █',
  ],
  'Pick a colour › - Use arrow-keys. Return to submit.': [
    '? Pick a colour › - Use arrow-keys. Return to submit.',
    '    Red',
    '❯   Green',
    '█',
  ],
  'Pick colours ›': [
    '? Pick colours ›',
    'Instructions:',
    '    a: Toggle all',
    '◯   Red',
    '◯   Green█',
  ],
  'Select a framework:': [
    '◇  Project name:',
    '│  garden',
    '│',
    '◆  Select a framework:',
    '│  ● Vanilla',
    '│  ○ Vue',
    '│  ↑/↓ to navigate • Enter: confirm',
    '└',
    '█',
  ],
  'Do you want to run it?': [
    '╭────────────────────────╮',
    '│ Do you want to run it? │',
    '│ ❯ 1. Yes               │',
    '│   2. No                │',
    '╰────────────────────────╯',
    ' Esc to cancel█',
  ],
};

// Each key is the exact text expected, without the "? " that some libraries put before it. With
// the cursor inside the line, as in "(y/█N)", both halves must be joined again: "? Which one: (y/"
// and "N) ‣ false" give "Which one: (y/N) ‣ false".
test.each(Object.entries(SCREENS))('a program asks "%s"', (question, lines) =>
  expect(questionIn(screen(lines))).toBe(question),
);

function screen(lines: readonly string[]) {
  // Only the first two parts are kept, so a screen needs exactly one "█": text behind a second one
  // would be lost. A "█" on a line of its own leaves "before" ending in a line break, which makes
  // the cursor's line empty and has the line above it looked at.
  const [before = '', after = ''] = lines.join('\n').split('█');
  return { before, after };
}

// Each screen comes close to a pattern. "press h + enter" would pass as a prompt on the cursor's
// line, but the line above the cursor is only tested for a question. "Downloading:" is taken for
// progress. In the failed test, "❯ sum.test.ts:1:40" looks like a chosen entry with two more below
// it, but four lines with text follow, and a menu may have three.
test.each([
  [
    'a dev server',
    [
      'Ok to proceed? (y) ',
      '> garden@1.0.0 dev',
      '> vite',
      '',
      '  VITE v8.4.6  ready in 310 ms',
      '',
      '  ➜  Local:   http://localhost:5173/',
      '  ➜  press h + enter to show help',
      '█',
    ],
  ],
  [
    'a server that says nothing',
    ['Install them? (Y/n) ', '', '> garden@1.0.0 start', '> node server.js', '', '█'],
  ],
  [
    'a test runner that watches',
    [
      '● does it add?',
      '',
      'Watch Usage',
      ' › Press q to quit watch mode.',
      ' › Press Enter to trigger a test run.',
      '█',
    ],
  ],
  [
    'a failed test',
    [
      ' FAIL  does it add?',
      ' ❯ sum.test.ts:1:40',
      '      1| test(',
      '       |     ^',
      '',
      ' Test Files  1 failed (1)',
      '      Tests  1 failed (1)',
      '',
      ' FAIL  Tests failed. Watching for file changes...',
      '       press h to show help, press q to quit',
      '█',
    ],
  ],
  ['an answered question', ['? Pick a preset: Default (Vue 3)', '█']],
  ['a step of its work', ['Downloading: █']],
  ['a pager', ['filler', ':█']],
  ['a prompt of its own', ['Type ".help" for more information.', '> █']],
  ['a notebook', ['In [1]: █']],
  ['nothing at all', ['█']],
])('%s asks nothing', (_, lines) => expect(questionIn(screen(lines))).toBeUndefined());

// The three undefined cases would each count as a question for questionIn; here an entry needs a
// sign and a number, as in "❯ 1. Yes".
test.each<[question: string | undefined, lines: string[]]>([
  [
    'Make this edit to notes.md?',
    ['Make this edit to notes.md?', '❯ 1. Yes', '  2. No', 'Esc to cancel█', '', '[0] 0:agent*'],
  ],
  [undefined, ['> Shall we water the beans?', '> Yes', '  No', '█', 'notes.md']],
  [undefined, ['Did you mean this?', '❯ git status', '  git stash', '█', 'On branch main']],
  [undefined, ['Why not?█']],
])('a program that fills the screen asks %j', (question, lines) =>
  expect(questionOfNumberedMenu(screen(lines))).toBe(question),
);

// One input can carry several reports, as in the second case, but a single typed "y" after a
// report makes it an answer. An arrow key also starts with an escape, yet somebody pressed it.
test.each([
  ['\x1b[I', true],
  ['\x1b[?1;2c\x1b[24;80R', true],
  ['\x1b]11;rgb:0000/0000/0000\x1b\\', true],
  ['\x1b[A', false],
  ['\x1b[Iy', false],
])('%j is only a report: %s', (input, isReport) => expect(isOnlyReport(input)).toBe(isReport));
