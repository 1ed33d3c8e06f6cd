/*
 * Runs the account service over real HTTP on the loopback interface and checks its answers,
 * statuses and files. Tests start a service on a temporary folder, send it routes written as
 * "METHOD /path", and hand the token of one answer to the next request. Giving the same folder to
 * a second start shows what outlives a restart. A request with a foreign host name and one that
 * stops half-way go through a plain socket instead of fetch.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { HANDOFF_CODE, HOST_CREDENTIAL } from '@brenvik/remote-protocol/credentials';
import { expect, onTestFinished, test } from 'vitest';
import { type AccountServiceOptions, startAccountService } from './accountService';

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-account-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

async function start(options: Partial<AccountServiceOptions> = {}) {
  const folder = options.folder ?? temporaryFolder();
  const service = await startAccountService({ folder, ...options });
  let stopped: Promise<void> | undefined;
  // A test that restarts the service stops it itself, and the cleanup calls this again. The kept
  // promise makes both wait for the same stop.
  const stop = () => (stopped ??= service.stop());
  onTestFinished(stop);
  // A string goes out as it is, so that a test can send broken JSON; other bodies are serialised.
  // Without a token, the service finds no bearer value in the header and works with an empty one.
  async function ask(route: string, body?: unknown, token = '') {
    const [method, path] = route.split(' ');
    const response = await fetch(service.address + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      ...(body !== undefined && { body: typeof body === 'string' ? body : JSON.stringify(body) }),
    });
    // biome-ignore lint/suspicious/noExplicitAny: each test says what it expects of its answer
    return { status: response.status, body: (await response.json()) as any };
  }
  return { folder, stop, ask, address: service.address };
}

const anna = { email: 'anna@example.com', password: 'a long harbour', name: 'Anna' };

test('an account and its sign-in outlive the service, and no file shows the password', async () => {
  const first = await start();
  const registered = await first.ask('POST /auth/email/register', anna);
  expect(registered).toMatchObject({
    status: 200,
    body: { isNewUser: true, user: { email: anna.email, name: 'Anna' } },
  });
  await first.stop();
  for (const name of readdirSync(first.folder)) {
    const path = join(first.folder, name);
    // The mask drops the file-type bits from the mode and leaves the permissions. The name tells
    // which file failed.
    expect(statSync(path).mode & 0o777, name).toBe(0o600);
    expect(readFileSync(path).includes(anna.password), name).toBe(false);
  }

  const second = await start({ folder: first.folder });
  // The old token still works because the signing key and the session are both read back from the
  // folder.
  const me = await second.ask('GET /user/me', undefined, registered.body.token);
  expect(me.body.user).toEqual(registered.body.user);
  // The e-mail is matched without regard to case, and the answer holds the spelling from the
  // registration, so both users are equal.
  const login = await second.ask('POST /auth/email/login', { ...anna, email: 'Anna@Example.com' });
  expect(login.body.user).toEqual(registered.body.user);
});

test('a sign-out ends the token and those it was exchanged for, and no other sign-in', async () => {
  const { ask } = await start();
  const { token } = (await ask('POST /auth/email/register', anna)).body;
  const elsewhere = (await ask('POST /auth/email/login', anna)).body.token;
  // A refresh keeps the session id, while a login makes a new one. Signing out with the exchanged
  // token therefore ends the first token too, but not the one from elsewhere: 401, 401, 200.
  const exchanged = (await ask('POST /auth/refresh', undefined, token)).body.token;
  await ask('POST /auth/logout', undefined, exchanged);

  const statuses = [token, exchanged, elsewhere].map((held) =>
    ask('GET /user/me', undefined, held),
  );
  expect((await Promise.all(statuses)).map(({ status }) => status)).toEqual([401, 401, 200]);
});

test('nobody gets in with a token that was altered or signed by someone else', async () => {
  const { ask } = await start();
  const { token } = (await ask('POST /auth/email/register', anna)).body;
  const [header, payload, signature] = token.split('.');
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString());
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
  // In order: a later expiry under the old signature, a header that asks for no signature, a
  // missing signature, and a token that a second service issued for the same e-mail with its own
  // key.
  const forged = [
    `${header}.${part({ ...claims, exp: claims.exp + 1 })}.${signature}`,
    `${part({ alg: 'none' })}.${payload}.`,
    `${header}.${payload}.`,
    (await (await start()).ask('POST /auth/email/register', anna)).body.token,
  ];
  for (const held of forged) {
    expect((await ask('GET /user/me', undefined, held)).status).toBe(401);
  }
});

test('a computer gets a credential of its own, which opens nothing else and can be revoked', async () => {
  const { ask } = await start();
  const { token } = (await ask('POST /auth/email/register', anna)).body;
  const host = { hostId: 'desk-1', name: 'Desk', kind: 'desktop' };
  const old = (await ask('POST /hosts', host, token)).body.token;
  // The same user and host id replace the earlier row, so the first credential matches no computer
  // from here on.
  const credential = (await ask('POST /hosts', host, token)).body.token;
  expect(credential).toMatch(HOST_CREDENTIAL);
  expect((await ask('GET /hosts/self', undefined, credential)).body).toMatchObject(host);
  expect((await ask('GET /hosts/self', undefined, old)).status).toBe(401);
  expect((await ask('GET /user/me', undefined, credential)).status).toBe(401);

  // Revoking clears the credential but keeps the row, so the computer stays in the list as
  // inactive until the DELETE below removes it.
  await ask('POST /hosts/revoke-self', undefined, credential);
  const { hosts } = (await ask('GET /hosts', undefined, token)).body;
  expect(hosts).toMatchObject([{ ...host, active: false }]);
  expect((await ask('DELETE /hosts/desk-1', undefined, token)).status).toBe(200);
  expect((await ask('GET /hosts', undefined, token)).body).toEqual({ hosts: [] });
});

test('the web client signs in with a code that works once', async () => {
  const { ask } = await start();
  const { token } = (await ask('POST /auth/email/register', anna)).body;
  const { code } = (await ask('POST /auth/handoff', undefined, token)).body;
  expect(code).toMatch(HANDOFF_CODE);
  const signIn = await ask('POST /auth/handoff/redeem', { code });
  expect((await ask('GET /user/me', undefined, signIn.body.token)).status).toBe(200);
  // Redeeming removes the code from the map before anything else is checked, so a second attempt
  // finds nothing.
  expect((await ask('POST /auth/handoff/redeem', { code })).status).toBe(401);
});

test('the export holds what was reported, and deletion leaves nothing of it', async () => {
  const { ask, folder, stop } = await start();
  const { token } = (await ask('POST /auth/email/register', anna)).body;
  const batch = { deviceId: 'device-1', events: [{ name: 'app.start', at: 1 }] };
  expect((await ask('POST /telemetry/batch', batch, token)).body).toEqual({ enabled: true });
  // An empty batch gets the same answer but is not stored, which is why the export holds exactly
  // one usage report.
  await ask('POST /telemetry/batch', { ...batch, events: [] }, token);
  await ask('POST /telemetry/error', { source: 'main', message: 'lost' }, token);
  expect((await ask('GET /user/me/export', undefined, token)).body).toMatchObject({
    user: { email: anna.email },
    usage: [batch],
    errors: [{ message: 'lost' }],
  });

  const refused = await ask('DELETE /user/me', { confirm: 'ben@example.com' }, token);
  expect(refused).toEqual({ status: 400, body: { error: 'confirm_with_email' } });
  // The confirmation is compared without regard to case, so this spelling counts as Anna's own
  // address.
  await ask('DELETE /user/me', { confirm: 'ANNA@example.com' }, token);
  // The session was deleted together with its user, so the token is refused although its signature
  // still fits.
  expect((await ask('GET /user/me', undefined, token)).status).toBe(401);
  await stop();
  const again = await start({ folder });
  const { token: newToken } = (await again.ask('POST /auth/email/register', anna)).body;
  const exported = await again.ask('GET /user/me/export', undefined, newToken);
  expect(exported.body).toMatchObject({ usage: [], errors: [] });
});

// Each row gives the route, the body, the status and a pattern for the error text. The rows run
// without an account, so the login meets an unknown e-mail. The long body passes the limit of
// 1,048,576 bytes by its other fields, and the broken percent code fails in decoding before a
// handler could ask for a token.
test.each([
  ['POST /auth/email/register', { ...anna, password: 'short' }, 400, /8 to 1000 characters/],
  ['POST /auth/email/register', { ...anna, email: 'anna' }, 400, /not an e-mail address/],
  ['POST /auth/email/register', { ...anna, email: ['a@b'] }, 400, /must be a text/],
  ['POST /auth/email/login', anna, 401, /The e-mail or the password is wrong/],
  ['POST /auth/email/login', '{"email":', 400, /not a JSON record/],
  ['POST /auth/email/login', '[]', 400, /not a JSON record/],
  ['POST /auth/email/login', { ...anna, more: 'x'.repeat(2 ** 20) }, 413, /more than/],
  ['GET /user/me', undefined, 401, /has ended/],
  ['DELETE /hosts/%E0%A4%A', undefined, 400, /broken address/],
  ['GET /cloud/host', undefined, 404, /does not know/],
])('%s is refused with a sentence (%#)', async (route, body, status, sentence) => {
  const answer = await (await start()).ask(route, body);
  expect(answer).toMatchObject({ status, body: { error: expect.stringMatching(sentence) } });
});

test('a web page of another site cannot use the service', async () => {
  const { address } = await start();
  const body = JSON.stringify(anna);
  // For a string without a content type, fetch declares plain text. The service refuses that
  // before it parses the body, though the body is valid JSON.
  const asForm = await fetch(`${address}/auth/email/register`, { method: 'POST', body });
  expect(asForm.status).toBe(415);

  const port = Number(new URL(address).port);
  // The host header is written by hand here, because fetch derives it from the address.
  const answer = await raw(port, 'GET /auth/providers HTTP/1.1\r\nhost: pages.example\r\n\r\n');
  expect(answer).toMatch(/^HTTP\/1.1 403/);
});

test('too many requests and too many wrong passwords are refused for a while, and an incomplete request blocks no other', async () => {
  const { ask, address } = await start();
  await ask('POST /auth/email/register', anna);
  // This request never completes its headers. It is opened first and awaited last, so everything
  // in between has to be answered while it hangs.
  const half = raw(Number(new URL(address).port), 'POST /auth/email/login HTTP/1.1\r\nhost: loc');
  // One guess at a time stays below the limit on password checks that run at once, so each one
  // reaches the comparison and gets 401.
  for (let guess = 0; guess < 10; guess += 1) {
    const answer = await ask('POST /auth/email/login', { ...anna, password: `guess ${guess}` });
    expect(answer.status).toBe(401);
  }
  // Even the right password is refused now, because the count is checked before the password is.
  expect((await ask('POST /auth/email/login', anna)).status).toBe(429);

  // The count starts anew each second and allows 100 requests. Even when the flood falls into two
  // seconds, at most 200 of the 300 pass, so the test asks for some refusals and not for a number.
  const flood = await Promise.all(Array.from({ length: 300 }, () => ask('GET /auth/providers')));
  expect(flood.some(({ status }) => status === 429)).toBe(true);
  expect(await half).toMatch(/^HTTP\/1.1 408/);
});

test('unreadable accounts are kept under another name, and the service starts', async () => {
  const folder = temporaryFolder();
  // This text does not begin as an SQLite file does, so opening it fails with the error that sets
  // the file aside.
  writeFileSync(join(folder, 'accounts.db'), 'no database at all '.repeat(100));
  const { ask } = await start({ folder });
  expect((await ask('POST /auth/email/register', anna)).status).toBe(200);
  expect(readdirSync(folder).filter((name) => name.includes('unreadable'))).toHaveLength(1);
});

/** Sends a text as it is and answers what comes back until the service hangs up. */
function raw(port: number, text: string): Promise<string> {
  return new Promise((resolve, reject) => {
    let answer = '';
    const socket = connect(port, '127.0.0.1', () => socket.write(text));
    socket.on('data', (data) => {
      answer += data;
      // The headers are complete at the first empty line, and the tests read only the status line,
      // so this side hangs up without waiting for the body.
      if (answer.includes('\r\n\r\n')) socket.end();
    });
    socket.on('error', reject);
    socket.on('close', () => resolve(answer));
  });
}
