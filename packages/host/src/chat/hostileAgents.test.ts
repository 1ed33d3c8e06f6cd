/*
 * Runs chat turns against a real child program that misbehaves in a chosen way, and checks that
 * each turn ends clearly. A small shell script named claude is put first on the search path, so
 * the host starts it as its agent. The user's message names the behaviour, and a listener plays
 * the user by answering questions or stopping the turn. Afterwards the answer, the events, the
 * journal and the logged errors are compared.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ChatStreamEvent } from '@brenvik/shared-types';
import { afterAll, expect, test, vi } from 'vitest';
import { storeProviderKey } from '../providers/providerKeys';
import { startState } from '../state/startState';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startChatTurns } from './startChatTurns';

const KEY = 'made-up-key-of-32-characters-00';

const programs = mkdtempSync(join(tmpdir(), 'brenvik-hostile-'));
afterAll(() => rmSync(programs, { recursive: true }));
const agent = join(import.meta.dirname, '../test/hostileAgent.mjs');
// Hands all arguments on to the test agent, run by the same Node that runs the tests.
writeFileSync(join(programs, 'claude'), `#!/bin/sh\nexec "${process.execPath}" "${agent}" "$@"\n`);
chmodSync(join(programs, 'claude'), 0o755);
// The startup files of a login shell would set another search path.
Object.assign(process.env, { PATH: `${programs}:${process.env.PATH}`, SHELL: '/bin/false' });

/**
 * One "allow" for each of the ten questions, so a lost answer would break the match.
 */
const allow = 'allow '.repeat(10).trim();
const endless = /went on without end/;
// Each row holds the behaviour, the pattern for the words that must survive, and the expected end.
test.each([
  ['hangs', /^I begin. $/, { errorKind: 'cancelled' }],
  [
    'floods',
    /^I begin. beans and peas/,
    { errorKind: 'unknown', error: expect.stringMatching(endless) },
  ],
  ['calls tools without end', /^I begin. $/, { error: expect.stringMatching(endless) }],
  ['writes half a line', /^I begin. $/, { errorKind: 'killed' }],
  ['asks ten questions at once', new RegExp(`^I begin. ${allow}$`), { success: true }],
  ['edits outside its folder', /^I begin. deny$/, { success: true }],
  ['is signed out', /^I begin. $/, { errorKind: 'auth-expired' }],
  ['tells its key', /^I begin. false <secret> $/, { error: 'No access with <secret>' }],
])(
  'an agent that %s comes to a clear end, with its words and without its key',
  async (behaviour, words, end) => {
    const host = startTestHost({ services: [startState, (core) => startChatTurns(core)] });
    // Records what is logged, so that the key can be looked for there too.
    const errors = vi.spyOn(console, 'error');
    const project = repository();
    project.commit({ 'notes.md': 'water\n' });
    storeProviderKey(host.stateDir, 'anthropic', KEY);
    host.events.subscribe(({ channel, args: [event] }) => {
      if (channel !== 'providers:chatEvent') return;
      const { kind, requestId, ...rest } = event as ChatStreamEvent;
      if (kind === 'permission') {
        const { questionId, tool } = rest as { questionId: string; tool: string };
        // Allows Bash and refuses every other tool, which is why the edit outside the folder
        // reports "deny".
        void host.invoke('providers:answerChatPermission', requestId, questionId, tool === 'Bash');
      }
      // This agent does not finish by itself, so its first words trigger the stop.
      if (kind === 'text' && behaviour === 'hangs')
        void host.invoke('providers:cancelChat', requestId);
    });

    const result = await host.invoke('providers:chat', {
      ...{ requestId: 'one', sessionId: 'chat', providerId: 'anthropic', modelId: 'opus' },
      ...{ cwd: project.path, projectPath: project.path, permissionMode: 'ask-before-change' },
      messages: [{ role: 'user', content: behaviour }],
    });

    expect(result).toMatchObject({ content: expect.stringMatching(words), ...end });
    const events = host.heard
      .filter(({ channel }) => channel === 'providers:chatEvent')
      .map(({ args: [event] }) => event as ChatStreamEvent);
    // The numbers must run from 1 without a gap or a repeat.
    expect(events.map(({ seq }) => seq)).toEqual(events.map((_, at) => at + 1));
    expect(await host.invoke('providers:chatJournal', 'chat')).toMatchObject([
      { content: result.content },
    ]);
    expect(existsSync(join(project.path, '../outside.md'))).toBe(false);
    const journal = join(host.stateDir, 'chat-turns');
    const stored = readdirSync(journal).map((name) => readFileSync(join(journal, name), 'utf8'));
    // Looks for the key in what clients heard, in the stored turns and in the logged errors.
    expect(JSON.stringify([host.heard, stored, errors.mock.calls])).not.toContain(KEY);
  },
);
