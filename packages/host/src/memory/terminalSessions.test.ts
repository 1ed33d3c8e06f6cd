/*
 * Runs sweeps over a made-up home folder holding Claude and Codex session files and compares what
 * reaches the learn callback. The sweeps share one state folder, so each depends on the settings
 * and read positions left by earlier ones. Their order therefore matters: switched off, too fresh,
 * quiet, repeated, then continued.
 */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { resolveProject, updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import type { FinishedWork } from './mineWork';
import { createTerminalSessions } from './terminalSessions';

/**
 * Longer than the five quiet minutes a sweep waits for, so adding it to the clock makes files
 * written just now count as paused.
 */
const LATER = 10 * 60 * 1000;

test('sessions in a terminal are learned from once, in known projects, and only when the user wants it', async () => {
  const [stateDir, home, project] = [temporaryFolder(), temporaryFolder(), temporaryFolder()];
  resolveProject(stateDir, project);
  const write = (name: string, ...entries: object[]) => {
    const path = join(home, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, entries.map((entry) => `${JSON.stringify(entry)}\n`).join(''));
    return path;
  };
  const claude = (role: string, content: unknown, more = {}) => ({
    ...{ type: role, message: { role, content }, cwd: project, entrypoint: 'cli' },
    ...more,
  });
  // The user text begins with "<", which the reader drops as a program's own message, so this
  // session yields an empty request and the reply "Watered.".
  const codex = (originator: string, cwd: string) => [
    { type: 'session_meta', payload: { cwd, originator } },
    {
      type: 'response_item',
      payload: { role: 'user', content: [{ type: 'input_text', text: '<environment>' }] },
    },
    {
      type: 'response_item',
      payload: { role: 'assistant', content: [{ type: 'output_text', text: 'Watered.' }] },
    },
  ];
  const path = write(
    '.claude/projects/garden/one.jsonl',
    claude('user', 'Which poles?'),
    claude('assistant', [{ type: 'text', text: 'Hazel.' }]),
  );
  write('.claude/projects/garden/ours.jsonl', claude('user', 'Ours.', { entrypoint: 'sdk-cli' }));
  write('.codex/sessions/2026/12/31/rollout.jsonl', ...codex('codex_cli', project));
  write('.codex/sessions/2026/12/31/ours.jsonl', ...codex('brenvik', project));
  // This folder was never given to resolveProject, so the session must not show up below.
  write('.codex/sessions/2026/12/31/else.jsonl', ...codex('codex_cli', temporaryFolder()));

  const learned: Partial<FinishedWork>[] = [];
  const { sweep } = createTerminalSessions({ stateDir }, home, ({ agent, request, reply }) =>
    learned.push({ agent, request, reply }),
  );
  await sweep(Date.now() + LATER);
  expect(learned).toEqual([]);

  const memory = { sources: { externalClis: true } };
  updateSettings((settings) => ({ ...settings, memory }), stateDir);
  await sweep();
  expect(learned).toEqual([]); // they may still go on
  await sweep(Date.now() + LATER);
  // The second sweep finds each size equal to the recorded one. Reading again would add duplicates
  // to the list.
  await sweep(Date.now() + LATER);
  expect(learned.splice(0)).toEqual([
    { agent: 'claude', request: 'Which poles?', reply: 'Hazel.' },
    { agent: 'codex', request: '', reply: 'Watered.' },
  ]);
  // Reading resumes after the recorded size, so the earlier question and "Hazel." do not come
  // back.
  appendFileSync(path, `${JSON.stringify(claude('user', 'And peas?'))}\n`);
  await sweep(Date.now() + LATER);
  expect(learned).toEqual([{ agent: 'claude', request: 'And peas?', reply: '' }]);
});
