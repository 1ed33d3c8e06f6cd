import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import { ensureDirectories, PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';
import { ApiError } from './apiFetch';

/** The account of this computer. Its password is random and stored here, because nobody types it. */
const accountFile = join(STATE_DIR, 'computer-account.json');

interface ComputerAccount {
  readonly email: string;
  readonly password: string;
}
/** Registers an account or signs in with it. */
type SendEmail = (
  mode: 'login' | 'register',
  account: ComputerAccount,
  name: string,
) => Promise<Fields>;

function userName(): string {
  try {
    return userInfo().username;
  } catch {
    // In some containers the user has no entry.
    return 'me';
  }
}

/** User names of the system are in lower case. A greeting starts with a capital. */
const shownName = () => userName().replace(/^./u, (letter) => letter.toUpperCase());

function keptAccount(): ComputerAccount | undefined {
  try {
    const { email, password } = fieldsOf(JSON.parse(readFileSync(accountFile, 'utf8')));
    return typeof email === 'string' && typeof password === 'string'
      ? { email, password }
      : undefined;
  } catch {
    return undefined;
  }
}

function makeAccount(suffix = ''): ComputerAccount {
  const name = userName()
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '');
  const password = randomBytes(32).toString('base64url');
  const account = { email: `${name || 'me'}${suffix}@this-computer`, password };
  ensureDirectories(STATE_DIR);
  // The password is stored before the account is created, because without it nobody could sign in again.
  writeFileWholeSync(accountFile, JSON.stringify(account), PRIVATE_FILE);
  return account;
}

const hasStatus = (error: unknown, status: number) =>
  error instanceof ApiError && error.status === status;

/** Signs in to this computer's account, and creates it the first time. */
export async function signInToComputer(send: SendEmail): Promise<Fields> {
  const kept = keptAccount();
  if (kept) {
    try {
      return await send('login', kept, shownName());
    } catch (error) {
      // The service refuses if the account was deleted or the accounts of this computer were lost.
      if (!hasStatus(error, 401)) throw error;
    }
  }
  try {
    return await send('register', kept ?? makeAccount(), shownName());
  } catch (error) {
    // An older account has this name, and its password is lost.
    if (!hasStatus(error, 409)) throw error;
    return send('register', makeAccount(`-${randomBytes(3).toString('hex')}`), shownName());
  }
}
