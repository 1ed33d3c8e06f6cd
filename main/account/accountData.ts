/*
 * Fetches the user's data for an export and asks the service to delete the account. Both need the
 * token of the signed-in user and answer with a result that carries a sentence for the user when
 * something is refused. An export touches the disk only after the data has arrived and a file was
 * chosen. A deletion also clears the local session, through `forgetDeletedAccount`, whenever the
 * service has ended it.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { type AccountExport, done, failure, fieldsOf, type Result } from '@brenvik/shared-types';
import { PRIVATE_FILE, writeFileWhole } from '@brenvik/state';
import { currentShell } from '../currentShell';
import { getTrackedWindows } from '../windowManager';
import { forgetDeletedAccount } from './accountState';
import { getAuthToken } from './authToken';
import { requestService } from './serviceRequest';

const EXPORT_MS = 30_000;
/** Deleting an account can take long, because the service removes its cloud host first. */
const DELETION_MS = 120_000;

/** Saves the user's data from the service in a file that the user chooses. */
export async function exportData(): Promise<AccountExport> {
  const token = getAuthToken();
  if (!token) return failure('Sign in first.');
  const request = { token, timeoutMs: EXPORT_MS };
  // A request that fails or takes too long becomes undefined and ends in the general message
  // below.
  const response = await requestService('/user/me/export', request).catch(() => undefined);
  if (response?.status === 429) return failure('Asked too often — try again in an hour.');
  // The whole text is read before the dialog opens, so nobody chooses a file for data that never
  // came.
  const data = response?.ok ? await response.text().catch(() => undefined) : undefined;
  if (data === undefined) return failure('Could not get your data — try again.');

  const [path] = await currentShell().system.pick(getTrackedWindows()[0], {
    title: 'Save your Brenvik data',
    kind: 'save',
    startAt: join(homedir(), 'Downloads', 'brenvik-account.json'),
    filters: [{ name: 'JSON', extensions: ['json'] }],
  });
  if (!path) return { success: false, cancelled: true };
  await writeFileWhole(path, data, PRIVATE_FILE);
  return { success: true, path };
}

const REFUSALS: Readonly<Record<string, string>> = {
  cloud_not_erased:
    'Your cloud host could not be removed, so the account was not deleted. You were signed out everywhere — sign in again and retry.',
  confirm_with_email: 'That is not the email of this account.',
  staff_account: 'Staff accounts are removed from the admin panel.',
};

/** `signedOut` is called when the account is signed out, which can also happen if the service refuses. */
export async function deleteAccount(typed: unknown, signedOut: () => void): Promise<Result> {
  const token = getAuthToken();
  if (!token) return failure('Sign in first.');
  // `typed` can be anything. What is not a string counts as empty and is refused before the
  // service is asked.
  const confirm = typeof typed === 'string' ? typed.trim() : '';
  if (!confirm) return failure('Type your email to confirm.');
  const request = { method: 'DELETE', token, body: { confirm }, timeoutMs: DELETION_MS } as const;
  const response = await requestService('/user/me', request).catch(() => undefined);
  // A body without readable JSON gives no code, so the general message is used.
  const body = response?.ok ? {} : fieldsOf(await response?.json().catch(() => undefined));
  const code = typeof body.error === 'string' ? body.error : '';
  // With `cloud_not_erased` the account still exists but its sessions are over, so the user is
  // signed out here and still gets a failure. The session is forgotten before the callback runs,
  // which therefore finds no account.
  if (response?.ok || code === 'cloud_not_erased') {
    forgetDeletedAccount();
    signedOut();
  }
  if (response?.ok) return done;
  // The code comes from the service. A plain lookup of `constructor`, for example, would find an
  // inherited function instead of a sentence.
  const known = Object.hasOwn(REFUSALS, code) ? REFUSALS[code] : undefined;
  return failure(known ?? 'Could not delete the account — try again.');
}
