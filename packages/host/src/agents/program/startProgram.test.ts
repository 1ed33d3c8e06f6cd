/*
 * Runs real shell scripts through startProgram and checks which messages arrive, how the end is
 * reported and which processes are left. messagesOf reads the messages until the output closes and
 * then awaits the end. The last test starts its processes itself, to imitate runs of two hosts.
 */
import { spawn, spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { endAbandonedRuns, RUN_VARIABLE } from './runProcesses';
import { type Patience, startProgram, type Waiting } from './startProgram';

const folder = await mkdtemp(join(tmpdir(), 'brenvik-program-'));
afterAll(() => rm(folder, { recursive: true }));

/**
 * Silence is checked every 375 ms, a quarter of 1500. SIGKILL follows an ignored SIGTERM after 300
 * ms.
 */
const patience: Patience = {
  silenceMs: { model: 1500, command: 60_000, user: 60_000 },
  stepMs: 300,
};
async function messagesOf(script: string, waiting: Waiting = 'command') {
  const call = { command: 'sh', args: ['-c', script], folder };
  const program = await startProgram(call, () => waiting, patience);
  const messages: object[] = [];
  for await (const message of program.messages) messages.push(message);
  return { messages, end: await program.ended };
}

test('warnings between the messages and a half last line are left out', async () => {
  // The second object arrives in two pieces around the sleep and is joined. An array passes as a
  // message, too.
  const script = `printf '{"a":1}\\nwarning: old\\n\\n[3]\\n{"b":'; sleep 0.1; printf '2}\\n{"c":'`;
  const { messages, end } = await messagesOf(script);
  expect(messages).toEqual([{ a: 1 }, [3], { b: 2 }]);
  expect(end).toMatchObject({ how: 'ended', code: 0 });
});

test('a flood without a line break is forgotten, and what follows is read', async () => {
  // 100,000,000 characters exceed the limit of 67,108,864, so the line comes out empty and is no
  // message.
  const { messages } = await messagesOf(
    `head -c 100000000 /dev/zero | tr '\\0' x; printf '\\n{"a":1}\\n'`,
  );
  expect(messages).toEqual([{ a: 1 }]);
});

test('a program that says nothing more is ended', async () => {
  // The sleeps inherit the ignored SIGTERM, so only SIGKILL ends them.
  const { messages, end } = await messagesOf(
    `trap '' TERM; echo '{"a":1}'; sleep 30; sleep 30`,
    'model',
  );
  expect(messages).toEqual([{ a: 1 }]);
  expect(end.how).toBe('silent');
});

test('when a program is killed, the commands that it left behind end, too', async () => {
  const command = 'trap "" TERM; while :; do echo x >> log; sleep 0.02; done';
  // In its own session the command is out of reach of a group signal, and is found by its
  // environment.
  const { end } = await messagesOf(`setsid sh -c '${command}' & sleep 0.5; kill -9 $$`);
  expect(end).toMatchObject({ how: 'ended', code: null });
  const { size } = await stat(join(folder, 'log'));
  // A writer still alive would add about 25 lines in this time.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect((await stat(join(folder, 'log'))).size).toBe(size);
});

test('what a killed host left behind ends at the next start, and the work of others goes on', async () => {
  // spawnSync returns after the process has ended, so its pid stands for a dead host.
  const { pid: dead } = spawnSync('true');
  const start = (host: number | undefined) => {
    const env = { ...process.env, [RUN_VARIABLE]: `${host}-${randomUUID()}` };
    return spawn('sleep', ['60'], { env, detached: true });
  };
  const [left, other] = [start(dead), start(process.pid)];
  await endAbandonedRuns();
  await expect.poll(() => left.signalCode).toBe('SIGTERM');
  expect(other.exitCode ?? other.signalCode).toBeNull();
  other.kill();
});
