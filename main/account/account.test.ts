/*
 * Exercises the account channels from outside: each test starts a desktop with `startDesktop`,
 * sends requests through `ask`, and checks the answers, the events collected in `told`, the token
 * or the files in the state folder. The function given to `remoteService` sees the requests first;
 * if it answers undefined, the service replies as usual, otherwise its answer is used instead.
 * Handing an earlier desktop to `startDesktop` starts another one on the same state, which is how
 * restarts are played. Work that the desktop does in the background is awaited with `expect.poll`.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { AccountRequest } from '@brenvik/local-services/account/accountRoutes';
import type { AccountAnswer } from '@brenvik/local-services/account/accountService';
import { expect, test, vi } from 'vitest';
import { remoteService, startDesktop } from '../test/testDesktop';

/**
 * The arguments of `auth:loginWithEmail` in their order: e-mail, password, mode and name. With
 * `register` the account is made first, so a later sign-in to it passes `login`.
 */
const anna = ['anna@example.com', 'a long harbour', 'register', 'Anna'] as const;
const signedOut = ['auth:stateChanged', expect.objectContaining({ isAuthenticated: false })];

/** The text of every file below the state folder. */
function storedFiles(stateDir: string): { name: string; mode: number; text: string }[] {
  // The recursive listing also has folders, which `readFileSync` cannot read, hence the filter. An
  // entry's name is only its last part, so the path needs `parentPath`.
  return readdirSync(stateDir, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => {
      const path = join(parentPath, name);
      // The mask leaves just the permission bits: 0o100600 of a regular file becomes 0o600.
      // Latin-1 turns each byte into one character, so a token can also be found inside binary
      // files.
      return { name, mode: statSync(path).mode & 0o777, text: readFileSync(path, 'latin1') };
    });
}

test('without an account service one can work on this computer, also after a restart', async () => {
  const first = await startDesktop();
  expect(await first.ask('auth:getUser')).toEqual({
    user: null,
    isAuthenticated: false,
    staysOnComputer: true,
  });
  // Asking who is signed in must not create anything for an account, so this is looked at before
  // the sign-in.
  expect(readdirSync(first.stateDir)).not.toContain('account');

  const answer = await first.ask('auth:login', 'computer');
  expect(answer).toMatchObject({ success: true, isNewUser: true });
  const token = first.getAuthToken();
  expect(JSON.stringify(answer)).not.toContain(token);
  // The token may be on the disk only in sealed form, so its plain text is searched for in every
  // file, copies included. The name is passed along to show which file failed.
  for (const { name, mode, text } of storedFiles(first.stateDir)) {
    expect(text.includes(token), name).toBe(false);
    if (/secrets|account/.test(name) && !name.endsWith('.lock')) expect(mode, name).toBe(0o600);
  }

  // The second desktop has only the files of the first to go by, so the account it knows must come
  // from the disk.
  const second = await startDesktop(first);
  const known = await second.ask('auth:getUser');
  expect(known.isAuthenticated).toBe(true);
  await second.ask('auth:logout');
  const again = await second.ask('auth:login', 'computer');
  // The same id shows that signing in again finds the old local account and does not make a second
  // one.
  expect(again).toMatchObject({ isNewUser: false, user: { id: known.user?.id } });

  // The user can still sign in after the password or all accounts were lost.
  rmSync(join(first.stateDir, 'computer-account.json'));
  expect(await second.ask('auth:login', 'computer')).toMatchObject({ isNewUser: true });
});

test('a sign-out leaves no token on the disk and ends the session at the service', async () => {
  const asked: string[] = [];
  // `void` drops the number that `push` returns; the service would otherwise get it as an answer
  // to send.
  const apiUrl = await remoteService(({ path }) => void asked.push(path));
  const desktop = await startDesktop({ apiUrl });
  await desktop.ask('auth:loginWithEmail', ...anna);
  // Taken before the sign-out, which empties it. It is needed below to ask the service whether the
  // old session still works.
  const token = desktop.getAuthToken();
  await desktop.ask('auth:logout');

  expect(desktop.getAuthToken()).toBe('');
  expect(desktop.told).toContainEqual(signedOut);
  // Searching for the field name rather than the token also catches `authTokenSealed`, in any file
  // whose name begins with "secrets".
  const secrets = storedFiles(desktop.stateDir).filter(({ name }) => /^secrets/.test(name));
  expect(secrets.map(({ text }) => text).join()).not.toContain('authToken');
  // `logout` answers before the service is told: the last usage data is sent first, and only then
  // this request.
  await expect.poll(() => asked).toContain('/auth/logout');
  const headers = { authorization: `Bearer ${token}` };
  await expect.poll(async () => (await fetch(`${apiUrl}/user/me`, { headers })).status).toBe(401);
});

test('only the service’s own refusal ends a session; trouble on the way does not', async () => {
  let trouble: AccountAnswer | undefined;
  const apiUrl = await remoteService(({ path }) => (path === '/user/me' ? trouble : undefined));
  const desktop = await startDesktop({ apiUrl });
  await desktop.ask('auth:loginWithEmail', ...anna);
  // The loop assigns the outer `trouble`, so the service gives these answers in turn. The first
  // two have a status other than 401 and 403, and the last two hold no user record; `refreshUser`
  // fails on each of them but keeps the token.
  for (trouble of [{ status: 500 }, { status: 404 }, { body: '<html>' }, { body: {} }]) {
    expect(await desktop.ask('auth:refresh')).toMatchObject({ success: false });
  }
  expect((await desktop.ask('auth:getUser')).isAuthenticated).toBe(true);

  // 403 counts as a refusal, so the account is forgotten, and the service's own words become the
  // error.
  trouble = { status: 403, body: { error: 'This account is suspended.' } };
  expect(await desktop.ask('auth:refresh')).toMatchObject({ error: 'This account is suspended.' });
  expect(desktop.told.at(-1)).toEqual(signedOut);
  expect((await desktop.ask('auth:getUser')).isAuthenticated).toBe(false);
});

test('an answer for one account does not bring it back after a sign-out', async () => {
  let release: (() => void) | undefined;
  let isHeld = false;
  const apiUrl = await remoteService(async ({ path }) => {
    // Only requests after the sign-in are held, until the test calls `release`.
    if (path === '/user/me' && isHeld) await new Promise<void>((resolve) => (release = resolve));
    return undefined;
  });
  const desktop = await startDesktop({ apiUrl });
  await desktop.ask('auth:loginWithEmail', ...anna);
  isHeld = true;
  const refresh = desktop.ask('auth:refresh');
  // The refresh must have sent its request before the sign-out. Otherwise it could fail merely for
  // lack of a token, and the late answer would go untested.
  await expect.poll(() => release).toBeDefined();
  await desktop.ask('auth:logout');
  release?.();
  // No token is held by now, so `isSameAccount` turns down a user record that arrives late.
  expect((await refresh).success).toBe(false);
  expect((await desktop.ask('auth:getUser')).user).toBeNull();
});

test('a sign-in that cannot be saved is no sign-in', async () => {
  const desktop = await startDesktop({ apiUrl: await remoteService() });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A folder in the place of the lock keeps the secrets from being written, so `writeAuthToken`
  // returns false. The console is silenced because that failure is logged.
  mkdirSync(join(desktop.stateDir, 'secrets.json.lock'), { recursive: true });
  expect(await desktop.ask('auth:loginWithEmail', ...anna)).toEqual({
    success: false,
    error: 'The sign-in could not be saved on this computer. Is its disk full?',
  });
  expect((await desktop.ask('auth:getUser')).isAuthenticated).toBe(false);
});

test('a token near its end is exchanged, and a plain one found on the disk is sealed', async () => {
  const desktop = await startDesktop({ apiUrl: await remoteService() });
  await desktop.ask('auth:loginWithEmail', ...anna);
  const token = desktop.getAuthToken();
  expect(await desktop.refreshSessionToken()).toBe('not-due');
  // The time is passed in, not waited for. Seen from 360 days ahead, a token that was not due a
  // moment ago has at most seven days left, which makes it due.
  const nearItsEnd = Date.now() + 360 * 24 * 60 * 60 * 1000;
  // Tokens tell the time in seconds, so the next one must come a second later to differ.
  await new Promise((resolve) => setTimeout(resolve, 1100));
  expect(await desktop.refreshSessionToken(nearItsEnd)).toBe('refreshed');
  expect(desktop.getAuthToken()).not.toBe(token);

  const { updateSecrets } = await import('@brenvik/state');
  // Puts the token back unsealed. The sealed field must be emptied too, because `getAuthToken`
  // prefers it.
  updateSecrets(
    (secrets) => ({ ...secrets, authToken: token, authTokenSealed: '' }),
    desktop.stateDir,
  );
  // This read does the sealing: the first plain token found is written back sealed, and the backup
  // is renewed. The files are therefore looked at only afterwards.
  expect(desktop.getAuthToken()).toBe(token);
  const stored = storedFiles(desktop.stateDir).map(({ text }) => text);
  expect(stored.some((text) => text.includes(token))).toBe(false);
});

test('a token that does not open is kept and tried again when somebody signs in', async () => {
  const desktop = await startDesktop();
  await desktop.ask('auth:login', 'computer');
  const key = join(desktop.stateDir, 'account.key');
  rmSync(key);
  // A new desktop is needed, because the running one keeps the opened token in memory and would
  // not miss the key.
  const next = await startDesktop(desktop);
  // No token can be used, yet the sealed text is still stored, so this counts as locked and not as
  // signed out.
  expect([next.getAuthToken(), next.authTokenLocked()]).toEqual(['', true]);
  expect(await next.ask('auth:login', 'computer')).toMatchObject({ success: true });
  expect(next.authTokenLocked()).toBe(false);
});

/** The ids are looked at for their form, so these have it. */
const clientIds = {
  GOOGLE_CLIENT_ID: '123-abc.apps.googleusercontent.com',
  GITHUB_CLIENT_ID: '0123456789abcdef0123',
};
/**
 * Has the three parts of a JWT, with the nonce in the middle one and an empty signature.
 */
const idToken = (nonce: string | null) =>
  `e30.${Buffer.from(JSON.stringify({ nonce })).toString('base64url')}.`;

test.each(['google', 'github', 'apple'] as const)(
  'signing in with %s takes the answer to its own question, and no other',
  async (provider) => {
    const exchanges: AccountRequest['body'][] = [];
    const user = { id: '1', email: 'anna@example.com', name: 'Anna', avatar: null, role: 'user' };
    const apiUrl = await remoteService(({ path, body }) => {
      // Only the exchange with the provider under test is answered here; its body is kept for the
      // checks at the end.
      if (path !== `/auth/${provider}`) return undefined;
      exchanges.push(body);
      return { body: { token: 'a.b.c', user, isNewUser: true } };
    });
    const statuses: number[] = [];
    let question = new URLSearchParams();

    // Plays both the user's browser and the provider: it reads the question from the opened
    // address and sends answers to its `redirect_uri`. Apple's answer is a posted form with an
    // `id_token`, the others' is a query.
    async function browser(address: string) {
      question = new URL(address).searchParams;
      const redirect = question.get('redirect_uri') ?? '';
      const answer = (state: string, nonce: string | null) => {
        const fields = new URLSearchParams({ state, code: 'the code' });
        if (provider !== 'apple') return fetch(`${redirect}?${fields}`);
        fields.set('id_token', idToken(nonce));
        return fetch(redirect, { method: 'POST', body: fields });
      };
      const nonce = question.get('nonce');
      const state = question.get('state') ?? '';
      // The wrong answers go first. They must be refused without ending the wait, or the right one
      // would come too late.
      statuses.push((await answer('another', nonce)).status);
      if (provider === 'apple') statuses.push((await answer(state, 'another')).status);
      statuses.push((await answer(state, nonce)).status);
    }
    const desktop = await startDesktop({ apiUrl, browser, env: clientIds });
    const signIn = await desktop.ask('auth:login', provider);

    expect(signIn).toEqual({ success: true, user: { ...user, provider }, isNewUser: true });
    // The sign-in may finish before the browser has noted the last status.
    await expect.poll(() => statuses.at(-1)).toBe(200);
    expect(statuses.slice(0, -1).every((status) => status === 400)).toBe(true);
    const redirectUri = question.get('redirect_uri');
    const [sent] = exchanges;
    if (provider === 'github') expect(sent).toEqual({ code: 'the code' });
    if (provider === 'apple') expect(sent?.code).toBe(idToken(question.get('nonce')));
    if (provider === 'google') {
      expect(sent).toMatchObject({ code: 'the code', redirectUri });
      // PKCE: the question carries the base64url SHA-256 of a verifier that is sent only with the
      // exchange. A missing verifier would be hashed as the text "undefined" and not match.
      const challenge = createHash('sha256').update(`${sent?.codeVerifier}`).digest('base64url');
      expect(challenge).toBe(question.get('code_challenge'));
    }
  },
);

test('a sign-in ends when it is cancelled, or when the next one begins', async () => {
  const opened: string[] = [];
  const apiUrl = await remoteService();
  // Notes the address and never answers, so a sign-in stays open until something ends it.
  const browser = (address: string) => void opened.push(address);
  const desktop = await startDesktop({ apiUrl, browser, env: clientIds });
  const cancelled = { success: false, error: 'Authentication cancelled' };
  const first = desktop.ask('auth:login', 'google');
  // The first sign-in must already be waiting for its browser when the second begins.
  await expect.poll(() => opened).toHaveLength(1);
  const second = desktop.ask('auth:login', 'github');
  expect(await first).toEqual(cancelled);
  await desktop.ask('auth:cancelLogin');
  expect(await second).toEqual(cancelled);
});

test('a browser that cannot be opened is told in a sentence', async () => {
  const browser = () => {
    throw new Error('No program could open https://accounts.example/?long=1.');
  };
  const desktop = await startDesktop({ apiUrl: await remoteService(), browser, env: clientIds });
  expect(await desktop.ask('auth:login', 'github')).toEqual({
    success: false,
    error: expect.stringMatching(/^Brenvik could not open your browser\./),
  });
});

test('the provider’s id comes from the service, and from the last time when it is away', async () => {
  // The second value does not have the form of an id, so it must not be used although the service
  // sent it.
  const desktop = { google: clientIds.GOOGLE_CLIENT_ID, github: 'https://evil.example' };
  const apiUrl = await remoteService(({ path }) =>
    path === '/auth/providers' ? { body: { desktop } } : undefined,
  );
  const opened: string[] = [];
  const browser = (address: string) => void opened.push(address);
  const online = await startDesktop({ apiUrl, browser });
  expect(await online.ask('auth:login', 'github')).toMatchObject({
    error: 'Could not reach Brenvik to start sign-in — check your connection and try again.',
  });
  // Keeps the state of the first desktop but cannot reach the service, so the id must be the one
  // stored earlier.
  const offline = await startDesktop({ ...online, apiUrl: 'http://127.0.0.1:9', browser });
  const signIn = offline.ask('auth:login', 'google');
  await expect.poll(() => opened).toHaveLength(1);
  expect(opened[0]).toContain(`client_id=${desktop.google}`);
  await offline.ask('auth:cancelLogin');
  await signIn;
});

test('an account is deleted by its own e-mail, and every window learns of it', async () => {
  const desktop = await startDesktop({ apiUrl: await remoteService() });
  await desktop.ask('auth:loginWithEmail', ...anna);
  expect(await desktop.ask('auth:deleteAccount', 'ben@example.com')).toMatchObject({
    error: 'That is not the email of this account.',
  });
  expect(await desktop.ask('auth:deleteAccount', ' anna@example.com ')).toEqual({ success: true });
  expect(desktop.told.at(-1)).toEqual(signedOut);
  // The password is the right one, so the refusal shows that the account is gone at the service.
  expect(await desktop.ask('auth:loginWithEmail', anna[0], anna[1], 'login')).toMatchObject({
    error: 'The e-mail or the password is wrong.',
  });
});

test('notices reach the pages when they change, and not again when they do not', async () => {
  // The second entry has no numeric `id` and is filtered out.
  const announcements = [{ id: 7, title: 'New harbour' }, 'garbage'];
  const user = { id: '1', email: 'anna@example.com' };
  const apiUrl = await remoteService(({ path }) =>
    path === '/user/me' ? { body: { user, client: { announcements } } } : undefined,
  );
  const desktop = await startDesktop({ apiUrl });
  await desktop.ask('auth:loginWithEmail', ...anna);
  await desktop.ask('auth:refresh');
  await desktop.ask('auth:refresh');
  const notices = await desktop.ask('app:getNotices');
  expect(notices.announcements).toEqual([announcements[0]]);
  const sent = desktop.told.filter(([channel]) => channel === 'app:noticesChanged');
  // Comparing the whole list proves that there was one message, although the account was refreshed
  // twice.
  expect(sent).toEqual([['app:noticesChanged', notices]]);
});
