/*
 * Tests `serveTools` from outside, as an agent program meets it: `use` serves the tools, starts
 * the given command as a child process and speaks MCP with it. Calls thus pass through the pipe,
 * the socket and the password check before they reach a tool of this process. The last test goes
 * to the socket directly.
 */
import { readFileSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { expect, onTestFinished, test } from 'vitest';
import type { HostTool } from '../hostTool';
import { serveTools } from './serveTools';

const tool = (name: string, run: HostTool['run']): HostTool => ({
  ...{ name, description: '', input: {} },
  run,
});

async function use(tools: readonly HostTool[]) {
  const served = await serveTools(tools);
  onTestFinished(served.close);
  const { command, args, env } = served.server;
  const client = new Client({ name: 'test', version: '1' });
  await client.connect(new StdioClientTransport({ command, args: [...args], env: { ...env } }));
  onTestFinished(() => client.close());
  // The last argument is the path of the file with address and password, which the password test
  // reads.
  return { ...served, client, file: args.at(-1) ?? '' };
}

test('a program reaches the tools of this process, and reads what went wrong', async () => {
  const picture = { base64: 'AAAA', mimeType: 'image/png', width: 1, height: 1 };
  const { client } = await use([
    tool('look', async ({ at }) => ({ text: `A bean at ${at}`, picture })),
    tool('fall', () => Promise.reject(new Error('The pole broke.'))),
    tool('tell', async () => ({ text: 'a'.repeat(1_000_000) })),
  ]);
  const call = (name: string) => client.callTool({ name, arguments: { at: 'the pole' } });
  expect(await call('look')).toEqual({
    content: [
      { type: 'text', text: 'A bean at the pole' },
      { type: 'image', data: 'AAAA', mimeType: 'image/png' },
    ],
  });
  const broken = { content: [{ type: 'text', text: 'The pole broke.' }], isError: true };
  expect(await call('fall')).toEqual(broken);
  // A million characters go in, so the limit shows that the answer was clipped on its way.
  expect(JSON.stringify(await call('tell')).length).toBeLessThan(50_000);
});

test('a call is stopped when its program takes it back, and when the tools are gone', async () => {
  const begun: AbortSignal[] = [];
  const wait = tool('wait', (_, signal) => {
    begun.push(signal);
    // Never settles, so the calls can end only by being stopped.
    return new Promise(() => {});
  });
  const { client, close } = await use([wait]);
  const back = new AbortController();
  const call = (signal?: AbortSignal) =>
    client.callTool({ name: 'wait' }, undefined, { signal }).catch(() => 'ended');
  const calls = [call(back.signal), call()];
  // Both calls must have reached the tool before the first is taken back, or its signal might be
  // missing from `begun`.
  await expect.poll(() => begun.length).toBe(2);
  back.abort();
  await expect.poll(() => begun.map(({ aborted }) => aborted)).toEqual([true, false]);
  // Closing destroys the sockets, which ends the second call and aborts its signal.
  await close();
  expect(await Promise.all(calls)).toEqual(['ended', 'ended']);
  expect(begun[1]?.aborted).toBe(true);
});

test('nobody without the password, which only this user can read, reaches the tools', async () => {
  const { file } = await use([]);
  // The mask drops the bits for the file type and leaves the permissions.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  const { address, password } = JSON.parse(readFileSync(file, 'utf8'));
  const socket = connect(address);
  // The wrong password has the right length, so it gets as far as the comparison. The ping behind
  // it would be answered if the connection were let in.
  socket.write(`${'0'.repeat(password.length)}\n{"jsonrpc":"2.0","id":1,"method":"ping"}\n`);
  let heard = '';
  socket.on('data', (part) => {
    heard += part;
  });
  await new Promise((closed) => socket.on('close', closed));
  expect(heard).toBe('');
});
