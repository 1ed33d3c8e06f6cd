/*
 * Checks the feed's one-line descriptions. The shared parts of the events stand in constants, and
 * the table adds what makes a case differ.
 */
import type { WorkspaceFeedEvent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { describeFeedEvent } from './describeFeedEvent';

const titles = new Map([['t', 'tests']]);
const shell = { id: '1', at: 1, terminalId: 't' };
const project = { id: '1', at: 1, projectPath: '/code/garden' };
/**
 * 2,499 ms round down to 2s. The 1,499 and 1,500 in the table lie on either side of a half second.
 */
const turn = { ...project, kind: 'chat-turn-settled', durationMs: 2499 } as const;
const git = { ...project, kind: 'git-op', durationMs: 1 } as const;
/**
 * It has no `projectPath`, so the place stays empty in the first case that uses it and the
 * brackets hold nothing.
 */
const acted = {
  ...{ id: '1', at: 1, tool: 'x', durationMs: 1, kind: 'assistant-acted' as const },
  ...{ summary: 'Ran ls', success: true },
} as const;

// An agent's time is given in minutes: 90,000 ms are 1.5 and round up to 2m. With no changed files
// the count is left out, and without an error code so are its parentheses.
test.each<[WorkspaceFeedEvent, string]>([
  [
    { ...shell, kind: 'command-finished', command: 'make check', exitCode: 0, durationMs: 1499 },
    'ok: make check — exit 0 · 1s [tests]',
  ],
  [
    { ...shell, kind: 'command-finished', exitCode: 2, durationMs: 1500 },
    'fail: command — exit 2 · 2s [tests]',
  ],
  [
    { ...shell, kind: 'terminal-waiting', question: 'Yes?' },
    'fail: waiting for an answer — Yes? [tests]',
  ],
  [
    { ...shell, kind: 'agent-finished', command: 'claude', durationMs: 90_000 },
    'info: claude stopped after 2m [tests]',
  ],
  [{ ...turn, outcome: 'done', changedFiles: 3 }, 'ok: chat turn done · 2s · 3 files [garden]'],
  [{ ...turn, outcome: 'cancelled', changedFiles: 0 }, 'info: chat turn cancelled · 2s [garden]'],
  [{ ...git, label: 'push', success: false }, 'fail: git push failed [garden]'],
  [
    { ...git, label: 'push', success: false, errorCode: 'AUTH' },
    'fail: git push failed (AUTH) [garden]',
  ],
  [{ ...acted, consent: 'approved' }, 'ok: Ran ls []'],
  [
    { ...acted, consent: 'auto', projectPath: '/code/garden' },
    'ok: Ran ls · without asking [garden]',
  ],
])('%o', (event, expected) => {
  const { icon, text, where } = describeFeedEvent(event, titles);
  // Icon, text and place are joined, so that one comparison covers the whole row.
  expect(`${icon}: ${text} [${where}]`).toBe(expected);
});
