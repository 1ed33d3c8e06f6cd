/*
 * Plays whole turns of the provider "kimi" against an installed test program, and checks what the
 * rights of an order let it do to real files and processes. `follow` passes the steps to the
 * program as JSON in the user's message, and returns the retold events together with the questions
 * that were asked. The search path and shell are set once for all tests, while each test gets a
 * folder of its own below `base`.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { retell, work } from '../../test/agentPlayer';
import { installAcpAgent } from '../../test/installAcpAgent';
import type { AgentEvent, AgentOrder } from '../agentOrder';

// The sandbox has an empty folder for temporary files, so the project lies elsewhere.
const base = await mkdtemp('/var/tmp/brenvik-acp-');
const programs = await mkdtemp(join(tmpdir(), 'brenvik-acp-'));
await installAcpAgent(programs);
// Ours comes first in the search path, so that it is found before an installed program of the same
// name.
process.env.PATH = `${programs}:${process.env.PATH}`;
// The startup files of a login shell would set another search path.
process.env.SHELL = '/bin/false';
afterAll(async () => {
  await Promise.all([base, programs].map((path) => rm(path, { recursive: true })));
});

let folder: string;
beforeEach(async () => {
  folder = join(base, String(Math.random()).slice(2));
  await mkdir(folder);
});

async function follow(
  steps: readonly object[],
  order: Partial<AgentOrder> = {},
  watch?: (event: AgentEvent) => void,
) {
  const asked: string[] = [];
  const messages = [{ role: 'user' as const, content: JSON.stringify(steps) }];
  // Says yes to everything and keeps a record, so `asked` shows whether a question was put at all.
  // A test can replace it through `order`.
  const ask: AgentOrder['ask'] = async ({ tool, detail }) => {
    asked.push(`${tool}: ${detail}`);
    return true;
  };
  const worked = await work({ providerId: 'kimi', folder, messages, ask, ...order }, watch);
  return { ...worked, steps: retell(worked.events), asked };
}

test('a command that the user allowed runs once, and its output comes while it runs', async () => {
  const { end, steps, asked } = await follow([{ run: 'echo one; sleep 0.3; echo two' }]);
  expect({ end, steps, asked }).toEqual({
    end: { success: true },
    steps: ['Bash echo one; sleep 0.3; echo two', 'output one\ntwo\n', 'ended one\ntwo\n'],
    asked: ['Bash: echo one; sleep 0.3; echo two'],
  });
});

test('a command that nobody was asked about changes only the folder', async () => {
  const outside = join(base, 'outside');
  // `outside` lies next to the project folder. With the right to run freely there is no question,
  // so only the sandbox keeps this file from being made.
  const command = `touch made; touch ${outside}; echo "$BRENVIK_STATE_DIR"`;
  const may = { edit: true, run: 'freely', network: false } as const;
  const { asked } = await follow([{ run: command }], { may });
  expect([asked, existsSync(join(folder, 'made')), existsSync(outside)]).toEqual([[], true, false]);
});

test.each([
  ['inside the folder', 'notes.md', { edit: true, run: 'ask' }, 0, true],
  ['outside, when the user allows it', '../outside.md', { edit: true, run: 'ask' }, 1, true],
  ['outside, where nobody can be asked', '../never.md', { edit: true, run: 'never' }, 0, false],
  ['where it may only read', 'notes.md', { edit: false, run: 'never' }, 0, false],
] as const)('a file %s', async (_, name, rights, questions, isWritten) => {
  // "../outside.md" lands in `base`, which lives until all tests are over. The row that must not
  // write therefore needs another name, or it would find the file of the row before.
  const path = join(folder, name);
  const may = { ...rights, network: false };
  const { asked, steps } = await follow([{ write: [path, 'new\n'] }], { may });
  expect([asked.length, existsSync(path)]).toEqual([questions, isWritten]);
  expect(steps.at(-1)).toMatch(isWritten ? /^ended/ : /^failed You may/);
});

test('an edited file keeps its line breaks and its mark, and what is no text in UTF-8 stays', async () => {
  const [windows, latin] = [join(folder, 'windows.txt'), join(folder, 'latin.txt')];
  await writeFile(windows, '\uFEFFone\r\ntwo\r\n');
  await writeFile(latin, Buffer.from([0x66, 0xfc, 0x72]));
  await follow([{ write: [windows, 'one\nthree\n'] }, { write: [latin, 'f\uFFFDr and more'] }]);
  expect(await readFile(windows, 'utf8')).toBe('\uFEFFone\r\nthree\r\n');
  expect(await readFile(latin)).toEqual(Buffer.from([0x66, 0xfc, 0x72]));
});

test('stopping ends a command with all that it started', async () => {
  const stop = new AbortController();
  const loop = 'while :; do echo x >> log; sleep 0.02; done';
  // `setsid` takes the loop out of the process group of the command, and the trap makes it ignore
  // TERM. Ending the group, or asking politely, would leave it running.
  const command = `setsid sh -c 'trap "" TERM; ${loop}' & sleep 0.3; echo started; sleep 60`;
  const { end } = await follow([{ run: command }], { signal: stop.signal }, (event) => {
    // The first output is "started", after 0.3 seconds in which the loop has begun its log.
    if ('phase' in event && event.phase === 'tool-output') stop.abort();
  });
  expect(end).toMatchObject({ errorKind: 'cancelled' });
  const log = await readFile(join(folder, 'log'), 'utf8');
  // A loop still alive would add a line about every 20 milliseconds, so an unchanged log after 300
  // shows that it is gone.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await readFile(join(folder, 'log'), 'utf8')).toBe(log);
});

test('warnings, half lines and a sudden end leave what was said', async () => {
  // The last printed line is cut off in the middle of its JSON and never completed. Neither it nor
  // the warning may show up among the steps.
  const half = [{ say: 'Half ' }, { print: 'warning\n[]\n{"id":' }, { exit: 137 }];
  const { end, steps } = await follow(half);
  const error = 'Kimi Code ended before it had finished.';
  expect({ end, steps }).toEqual({
    end: { success: false, errorKind: 'killed', error },
    steps: ['says Half '],
  });
});
