import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { LoginPrompt, ProviderInfo } from '@brenvik/shared-types';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

const KEY = 'made-up-key-12345678';

const OPENROUTER_MODELS = [
  { id: 'maker/talker', name: 'Maker: Talker', context_length: 4096, supported_parameters: [] },
  {
    ...{ id: 'maker/thinker', name: 'Maker: Thinker', context_length: 262144 },
    supported_parameters: ['tools', 'reasoning'],
    architecture: { output_modalities: ['text'] },
  },
];

let isRevoked = false;
let isLocalUp = true;
/** All providers' interfaces in one server. It accepts one key. */
const server = createServer((request, response) => {
  const { authorization, ...headers } = request.headers;
  const key = headers['x-api-key'] ?? headers['x-goog-api-key'] ?? authorization?.slice(7);
  const answer = (status: number, body: object) => {
    response.writeHead(status, { 'content-type': 'application/json' });
    response.end(JSON.stringify(body));
  };
  if (request.url?.startsWith('/local')) {
    if (!isLocalUp) return answer(503, {});
    const data = [{ id: 'small', max_model_len: 8192 }, { id: 'text-embedder' }];
    answer(request.url === '/local/v1/models' ? 200 : 404, { data });
  } else if (request.url?.endsWith('/quota/limit')) {
    const limits = [{ type: 'TOKENS_LIMIT', unit: 3, percentage: 42, nextResetTime: 1000 }];
    if (key === KEY) answer(200, { code: 200, success: true, data: { level: 'pro', limits } });
    else answer(200, { code: 401, success: false });
  } else if (key !== KEY || isRevoked) answer(401, {});
  else if (request.url === '/api/v1/key') answer(200, { data: { limit: 20, limit_remaining: 5 } });
  else if (request.url === '/api/v1/models') answer(200, { data: OPENROUTER_MODELS });
  else answer(200, { data: [{ id: 'glm-4.6' }, { id: 'glm-5.3' }] });
});
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
afterAll(() => void server.close());
const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

// The addresses and the environment of a login shell are read once.
for (const name of ['ANTHROPIC', 'OPENAI', 'ZAI', 'GEMINI', 'OPENROUTER', 'XAI', 'MOONSHOT'])
  process.env[`BRENVIK_${name}_API_HOST`] = host;
const programs = mkdtempSync(join(tmpdir(), 'brenvik-programs-'));
afterAll(() => rmSync(programs, { recursive: true }));
process.env.PATH = `${programs}:${process.env.PATH}`;
process.env.SHELL = '/bin/false';
const { installAcpAgent } = await import('../test/installAcpAgent');
const { startTestHost } = await import('../test/testHost');
const { installProgram } = await import('./installProgram');
const { modelParameters } = await import('./modelParameters');
const { providerAccess } = await import('./providerAccess');
const { startProviders } = await import('./startProviders');

/** Plays the part of an agent program that its maker's commands show. */
function installStandIn(name: string, script: string): void {
  const path = join(programs, name);
  writeFileSync(path, `#!${process.execPath}\n${script}`);
  chmodSync(path, 0o755);
}
const account = join(programs, 'account');
const claude = `
const { existsSync, rmSync, writeFileSync } = require('node:fs');
const [, , command, what] = process.argv;
const lines = (answer) => require('node:readline').createInterface(process.stdin).on('line', answer);
if (what === 'status') {
  const loggedIn = existsSync('${account}');
  console.log(JSON.stringify({ loggedIn, subscriptionType: loggedIn ? 'pro' : null }));
} else if (what === 'logout') rmSync('${account}');
else if (what === 'login') {
  console.log('If the browser did not open, visit: https://claude.ai/oauth?state=1\\n');
  process.stdout.write('Paste code here if prompted > ');
  lines((code) => {
    if (code === 'right') writeFileSync('${account}', '');
    else console.error('Invalid code');
    process.exit(code === 'right' ? 0 : 1);
  });
} else lines((line) => {
  const { request_id, request: { subtype } } = JSON.parse(line);
  const models = [
    { value: 'default', resolvedModel: 'sonnet-5', displayName: 'Default', description: 'Best' },
    { value: 'opus', resolvedModel: 'opus-5', displayName: 'Opus', description: 'Opus 5 · Hard work' },
    { value: 'sonnet', resolvedModel: 'sonnet-5', displayName: 'Sonnet', supportedEffortLevels: ['low', 'high'] },
  ];
  const rate_limits = { five_hour: { utilization: 30, resets_at: '2030-01-01T00:00:00Z' } };
  const response = { subtype: 'success', request_id, response: { models, rate_limits, maxTokens: 400000 } };
  console.log(JSON.stringify({ type: 'control_response', response }));
});`;

const openHost = () => startTestHost({ services: [startProviders] });
const rowOf = (list: readonly ProviderInfo[], id: string) => list.find((row) => row.id === id);

beforeEach(() => installStandIn('claude', claude));

test('a user signs in with a code from the browser, sees models and usage, and signs out', async () => {
  const { invoke, heard, stateDir } = openHost();
  const status = async () => rowOf(await invoke('providers:list'), 'anthropic')?.status;
  const prompts = () =>
    heard.filter(({ channel }) => channel === 'providers:loginPrompt').map(({ args }) => args[0]);
  expect(await status()).toEqual({ connected: false, installed: true });

  const wrong = invoke('providers:connect', 'anthropic');
  const prompt: LoginPrompt = {
    providerId: 'anthropic',
    url: 'https://claude.ai/oauth?state=1',
    acceptsCode: true,
  };
  await vi.waitFor(() => expect(prompts()).toEqual([prompt]));
  await invoke('providers:submitLoginCode', 'anthropic', 'wrong');
  expect(await wrong).toEqual({ success: false, error: 'Invalid code' });

  const cancelled = invoke('providers:connect', 'anthropic');
  await vi.waitFor(() => expect(prompts()).toHaveLength(2));
  await invoke('providers:cancelConnect', 'anthropic');
  expect(await cancelled).toMatchObject({ success: false, errorKind: 'cancelled' });

  const right = invoke('providers:connect', 'anthropic');
  await vi.waitFor(() => expect(prompts()).toHaveLength(3));
  // The user has left the settings and comes back.
  void invoke('providers:connect', 'anthropic');
  await vi.waitFor(() => expect(prompts()).toEqual(Array(4).fill(prompt)));
  await invoke('providers:submitLoginCode', 'anthropic', ' right ');
  expect(await right).toEqual({ success: true });
  expect(await status()).toEqual({ connected: true, installed: true, plan: 'Pro' });
  expect(await providerAccess(stateDir, 'anthropic', 'opus')).toBeUndefined();

  const models = await invoke('providers:listModels', 'anthropic');
  expect(
    models.map(({ id, label, tier, contextWindow }) => [id, label, tier, contextWindow]),
  ).toEqual([
    ['sonnet', 'Sonnet', 'balanced', 400_000],
    ['opus', 'Opus 5', 'max', 400_000],
  ]);
  expect(await invoke('providers:quota', 'anthropic')).toMatchObject({
    windows: [{ id: 'five_hour', label: '5 hours', utilization: 0.3, resetsAt: 1893456000000 }],
  });

  expect(await invoke('providers:disconnect', 'anthropic')).toEqual({ success: true });
  expect(await status()).toEqual({ connected: false, installed: true });
});

test.each(['anthropic', 'zai', 'gemini', 'openrouter', 'xai', 'kimi-platform'])(
  'a key for %s is checked, kept in the private file, and told to agents only',
  async (id) => {
    const { invoke, heard, stateDir } = openHost();
    installStandIn('gemini', '');
    const storedKey = async () => (await providerAccess(stateDir, id, ''))?.apiKey;
    const refused = await invoke('providers:connect', id, { apiKey: 'some-other-key' });
    expect(refused).toMatchObject({ success: false, error: expect.stringContaining('not accept') });
    expect(await storedKey()).toBeUndefined();

    expect(await invoke('providers:connect', id, { apiKey: ` ${KEY} ` })).toEqual({
      success: true,
    });
    const list = await invoke('providers:list');
    expect(rowOf(list, id)?.status.connected).toBe(true);
    expect(JSON.stringify([list, heard, await invoke('providers:quota', id)])).not.toContain(KEY);
    expect(await storedKey()).toBe(KEY);
    expect(statSync(join(stateDir, 'secrets.json')).mode & 0o777).toBe(0o600);

    await invoke('providers:disconnect', id);
    for (const file of ['secrets.json', 'secrets.json.bak'])
      expect(readFileSync(join(stateDir, file), 'utf8')).not.toContain(KEY);
  },
);

test('OpenRouter tells its models with their windows, first those that can use tools, and what is left', async () => {
  const { invoke } = openHost();
  await invoke('providers:connect', 'openrouter', { apiKey: KEY });
  const models = await invoke('providers:listModels', 'openrouter');
  const told = models.map((model) => [model.id, model.contextWindow, model.capabilities?.tools]);
  expect(told).toEqual([
    ['maker/thinker', 262144, true],
    ['maker/talker', 4096, false],
  ]);
  expect(models[0]?.parameters).toMatchObject([{ key: 'effort' }]);
  expect(await invoke('providers:quota', 'openrouter')).toMatchObject({
    windows: [{ id: 'credit', utilization: 0.75 }],
  });
});

test('a program of the Agent Client Protocol is found, signs in with a code, and signs out', async () => {
  await installAcpAgent(programs, false);
  const { invoke, heard } = openHost();
  const status = async () => rowOf(await invoke('providers:list'), 'kimi')?.status;
  expect(await status()).toEqual({ connected: false, installed: true });

  expect(await invoke('providers:connect', 'kimi')).toEqual({ success: true });
  expect(heard).toContainEqual(
    expect.objectContaining({
      channel: 'providers:loginPrompt',
      args: [{ providerId: 'kimi', url: 'https://www.kimi.com/device', deviceCode: 'ABCD-1234' }],
    }),
  );
  expect(await status()).toEqual({ connected: true, installed: true });
  const models = await invoke('providers:listModels', 'kimi');
  // The model that the program would use comes first.
  expect(models.map(({ id, label }) => [id, label])).toEqual([
    ['k2', 'K2'],
    ['k1', 'K1'],
  ]);

  expect(await invoke('providers:disconnect', 'kimi')).toEqual({ success: true });
  expect(await status()).toEqual({ connected: false, installed: true });
});

test('Cursor is found under its newer name, and works with a key or its own sign-in', async () => {
  const folder = join(programs, 'cursor-agent');
  await installAcpAgent(folder, false, 'agent');
  symlinkSync(join(folder, 'agent'), join(programs, 'agent'));
  const { invoke, stateDir } = openHost();
  const connect = (apiKey?: string) =>
    invoke('providers:connect', 'cursor', apiKey === undefined ? undefined : { apiKey });
  const status = async () => rowOf(await invoke('providers:list'), 'cursor')?.status;
  expect(await status()).toEqual({ connected: false, installed: true });

  expect(await connect('wrong-key-123')).toMatchObject({ success: false });
  expect(await connect('right-key-123')).toEqual({ success: true });
  expect(await providerAccess(stateDir, 'cursor', '')).toEqual({ apiKey: 'right-key-123' });
  expect(await connect('')).toEqual({ success: true });
  expect(await status()).toEqual({ connected: false, installed: true });

  expect(await connect()).toEqual({ success: true });
  expect(await status()).toEqual({ connected: true, installed: true });
  expect(await invoke('providers:disconnect', 'cursor')).toEqual({ success: true });
  expect(await status()).toEqual({ connected: false, installed: true });
});

test('a sign-in that the user made in a terminal is found when they ask for it', async () => {
  await installAcpAgent(programs, false, 'qwen');
  const { invoke } = openHost();
  const connected = async () => rowOf(await invoke('providers:list'), 'qwen')?.status.connected;
  expect(await connected()).toBe(false);
  const error = 'Qwen is not signed in yet.';
  expect(await invoke('providers:connect', 'qwen')).toEqual({ success: false, error });
  writeFileSync(account, '');
  expect(await invoke('providers:connect', 'qwen')).toEqual({ success: true });
  expect(await connected()).toBe(true);
  for (const path of [account, join(programs, 'qwen')]) rmSync(path);
});

test('a sign-in can be cancelled when its program does not want to end', async () => {
  const address = 'https://claude.ai/oauth?state=1';
  installStandIn(
    'claude',
    `process.on('SIGTERM', () => {}); console.log('${address}'); setInterval(() => {}, 1000);`,
  );
  const { invoke, heard } = openHost();
  const connecting = invoke('providers:connect', 'anthropic');
  await vi.waitFor(() =>
    expect(heard.map(({ channel }) => channel)).toContain('providers:loginPrompt'),
  );
  await invoke('providers:cancelConnect', 'anthropic');
  expect(await connecting).toMatchObject({ errorKind: 'cancelled' });
});

test('a key that is revoked later is told, and another one connects again', async () => {
  const { invoke, heard } = openHost();
  const status = async () => rowOf(await invoke('providers:list'), 'openrouter')?.status;
  await invoke('providers:connect', 'openrouter', { apiKey: KEY });
  expect(await status()).toEqual({ connected: true });
  isRevoked = true;
  await invoke('providers:quota', 'openrouter');
  const notice = { channel: 'providers:modelsChanged', args: ['openrouter'] };
  await vi.waitFor(() => expect(heard).toContainEqual(expect.objectContaining(notice)));
  const error = 'OpenRouter no longer accepts your key. Paste another one.';
  expect(await status()).toEqual({ connected: false, error });
  isRevoked = false;
  await invoke('providers:connect', 'openrouter', { apiKey: KEY });
  expect(await status()).toEqual({ connected: true });
});

test('a slow program keeps nobody from working with the others, and follows with a notice', async () => {
  await installAcpAgent(programs);
  const kimi = join(programs, 'kimi');
  const gate = join(programs, 'gate');
  const slow = `while [ ! -e "${gate}" ]; do sleep 0.1; done; exec`;
  writeFileSync(kimi, readFileSync(kimi, 'utf8').replace('exec', slow));
  writeFileSync(account, '');
  const { invoke, heard } = openHost();
  const ids = async () =>
    new Set((await invoke('providers:listConnectedModels')).map(({ providerId }) => providerId));
  expect(await ids()).toEqual(new Set(['anthropic']));
  const error = 'Kimi has not answered yet.';
  expect(rowOf(await invoke('providers:list'), 'kimi')?.status).toMatchObject({ error });
  writeFileSync(gate, '');
  const notice = { channel: 'providers:modelsChanged', args: ['kimi'] };
  await vi.waitFor(() => expect(heard).toContainEqual(expect.objectContaining(notice)), 10_000);
  expect(await ids()).toEqual(new Set(['anthropic', 'kimi']));
  rmSync(account);
});

test('a server on this computer is added by its address, and others are refused', async () => {
  const { invoke, stateDir } = openHost();
  const add = (url: string) => invoke('providers:connect', 'local', { url });
  for (const url of ['http://example.com/v1', 'http://user:pass@127.0.0.1/v1', 'file:///etc', ''])
    expect(await add(url)).toMatchObject({ error: expect.stringContaining('on this computer') });
  expect(await add(`${host}/nothing`)).toMatchObject({ success: false });

  expect(await add(`${host}/local`)).toEqual({ success: true });
  const models = await invoke('providers:listModels', 'local');
  expect(models).toContainEqual({ id: 'small', label: 'small', contextWindow: 8192 });
  expect(models.map(({ id }) => id)).not.toContain('text-embedder');
  expect(await providerAccess(stateDir, 'local', 'small')).toEqual({ url: `${host}/local/v1` });
});

test('pages hear of a server that comes and goes', async () => {
  const { invoke, heard } = openHost();
  const status = async () => rowOf(await invoke('providers:list'), 'local')?.status;
  await invoke('providers:connect', 'local', { url: `${host}/local` });
  for (const isUp of [false, true]) {
    isLocalUp = isUp;
    heard.length = 0;
    await vi.waitFor(async () => expect(await status()).toMatchObject({ connected: isUp }), 5000);
    expect(heard).toContainEqual(
      expect.objectContaining({ channel: 'providers:modelsChanged', args: ['local'] }),
    );
  }
});

test('only what a model offers is stored as its parameter', async () => {
  const { invoke, stateDir } = openHost();
  const set = (key: string, value: string) =>
    invoke('providers:setModelParameter', 'anthropic', 'sonnet', key, value);
  expect(await set('effort', 'high')).toEqual({ effort: 'high' });
  expect(await set('effort', '--dangerous')).toEqual({ effort: 'high' });
  expect(await set('other', 'high')).toEqual({ effort: 'high' });
  expect(modelParameters(stateDir, 'anthropic', 'sonnet')).toEqual({ effort: 'high' });
  expect(modelParameters(stateDir, 'anthropic', 'opus')).toEqual({});
});

test('an installer is run only when it is a script, and its program is found afterwards', async () => {
  const target = join(programs, 'codex');
  let text = '<html>Sign in to this network</html>';
  const site = createServer((_, response) => response.end(text));
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/install.sh`;
  const told: object[] = [];
  const install = () =>
    installProgram('codex', (one) => told.push(one), new AbortController().signal, address);
  expect(await install()).toMatchObject({ error: expect.stringContaining('could not be loaded') });

  text = '#!/bin/sh\necho "No space left"; exit 1';
  expect(await install()).toEqual({ success: false, error: 'No space left' });

  text = `#!/bin/sh\necho "Downloaded 40%"; sleep 0.1; printf '#!/bin/sh\\n' > ${target}; chmod +x ${target}`;
  expect(await install()).toEqual({ success: true });
  expect(told).toContainEqual({ phase: 'Installing', line: 'Downloaded 40%', percent: 40 });
  expect(existsSync(target)).toBe(true);
  site.close();
});
