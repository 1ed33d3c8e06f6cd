/*
 * Checks the rounding of ages and the names of shells, with a stubbed `localStorage` for the
 * stored lists.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { formatSince, terminalDisplayName, terminalTitlesFromStorage } from './assistantWords';

afterAll(() => {
  vi.unstubAllGlobals();
});

// Rounding comes before the choice of the unit: 59,600 ms are 60 seconds and so 1m. 90 minutes are
// 1.5 hours and round up to 2h.
test.each([
  [59_400, '59s'],
  [59_600, '1m'],
  [5_400_000, '2h'],
  [-5, '0s'],
])('%i ms are %s', (ms, text) => expect(formatSince(0, ms)).toBe(text));

test('a shell in the feed has the title of its row, or the end of its id', () => {
  const shell = { id: 'term-a-1-bcdef', title: 'tests', cwd: '/garden', createdAt: 1 };
  vi.stubGlobal('localStorage', {
    getItem: (key: string) =>
      key === 'brenvik-terminals:/garden' ? JSON.stringify({ sessions: [shell, { id: 3 }] }) : null,
  });
  const event = { kind: 'terminal-opened', id: '1', at: 1, terminalId: shell.id } as const;
  const titles = terminalTitlesFromStorage([
    { ...event, cwd: '/garden' },
    { ...event, cwd: '/elsewhere' },
  ]);
  // The second id has 19 characters, one over the limit, so its last 12 remain. The third is short
  // enough to stay whole.
  expect([
    terminalDisplayName(shell.id, titles),
    terminalDisplayName('term-1234567-12-abc', titles),
    terminalDisplayName('term-1', titles),
  ]).toEqual(['tests', '…34567-12-abc', 'term-1']);
});
