/*
 * Checks the export and the deletion of an account through a desktop that is already signed in.
 * `startWith` prepares it: chosen requests get a fixed answer, the bodies of DELETE requests are
 * collected in `asked`, and `choose` decides what the file dialog returns. The tests then compare
 * the answer with what is left on the disk, in the token and at the service.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AccountAnswer } from '@brenvik/local-services/account/accountService';
import { expect, test } from 'vitest';
import { remoteService, startDesktop } from '../test/testDesktop';

const anna = ['anna@example.com', 'a long harbour', 'register', 'Anna'] as const;

/** Signed in. The service answers requests for these paths with the given answers. */
async function startWith(answers: Readonly<Record<string, AccountAnswer>> = {}) {
  const asked: object[] = [];
  const apiUrl = await remoteService(({ method, path, body }) => {
    if (method === 'DELETE') asked.push(body);
    // Keys look like `GET /user/me/export`. A request without an entry gives undefined and gets
    // the service's usual answer.
    return answers[`${method} ${path}`];
  });
  const desktop = await startDesktop({ apiUrl });
  await desktop.ask('auth:loginWithEmail', ...anna);
  const { currentShell } = await import('../currentShell');
  // Replaces the file dialog of the running shell. Called without paths, it acts like a dialog
  // that was cancelled.
  const choose = (...paths: string[]) =>
    Object.assign(currentShell().system, { pick: async () => paths });
  return { ...desktop, asked, choose };
}

test('an export replaces the chosen file whole, for the user alone', async () => {
  const desktop = await startWith();
  const path = join(desktop.stateDir, 'mine.json');
  desktop.choose();
  expect(await desktop.ask('auth:exportData')).toEqual({ success: false, cancelled: true });
  // 17,000 characters, far more than the export: were they only overwritten from the start, the
  // rest would break `JSON.parse`. The wider mode shows that the old file's permissions are not
  // taken over.
  writeFileSync(path, 'older and longer '.repeat(1000), { mode: 0o644 });
  desktop.choose(path);
  expect(await desktop.ask('auth:exportData')).toEqual({ success: true, path });
  expect(JSON.parse(readFileSync(path, 'utf8')).user.email).toBe('anna@example.com');
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

test.each([
  ['Asked too often', { status: 429 }],
  ['Could not get your data', { status: 500 }],
])('an export that is refused says "%s"', async (error, answer) => {
  const desktop = await startWith({ 'GET /user/me/export': answer });
  expect(await desktop.ask('auth:exportData')).toMatchObject({
    success: false,
    error: expect.stringContaining(error),
  });
});

test.each([
  [' ', 'Type your email', {}, true],
  ['eve@example.com', 'not the email', {}, true],
  ['anna@example.com', 'Could not delete', { status: 500, body: 'no JSON' }, true],
  [
    'anna@example.com',
    'signed out everywhere',
    { status: 409, body: { error: 'cloud_not_erased' } },
    false,
  ],
])('a deletion confirmed with "%s" answers "%s"', async (typed, error, answer, staysSignedIn) => {
  // Rows without a status replace nothing. The blank is refused before any request is sent, and
  // the wrong e-mail by the service itself.
  const desktop = await startWith('status' in answer ? { 'DELETE /user/me': answer } : undefined);
  expect(await desktop.ask('auth:deleteAccount', typed)).toMatchObject({
    success: false,
    error: expect.stringContaining(error),
  });
  expect(desktop.getAuthToken() !== '').toBe(staysSignedIn);
});

test('a deleted account is gone here and at the service', async () => {
  const desktop = await startWith();
  expect(await desktop.ask('auth:deleteAccount', ' Anna@Example.com ')).toEqual({ success: true });
  // The spaces are trimmed, but the capitals are sent as typed; the service accepts them for the
  // address in small letters.
  expect([desktop.asked, desktop.getAuthToken()]).toEqual([[{ confirm: 'Anna@Example.com' }], '']);
  const [email, password] = anna;
  expect(await desktop.ask('auth:loginWithEmail', email, password, 'login')).toMatchObject({
    success: false,
  });
});
