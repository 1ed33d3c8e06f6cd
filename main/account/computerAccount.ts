import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import { ensureDirectories, PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';
import { ApiError } from './apiFetch';

/** The account that stands for this computer. Nobody types its password, so it is made at random and kept here. */
const accountFile = join(STATE_DIR, 'computer-account.json');

interface ComputerAccount {
  readonly email: string;
  readonly password: string;
}
/** One of the two e-mail roads into the account service. */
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

/** The system writes it small; a greeting does not. */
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
  // Kept before it is used: an account whose password is lost could never be opened again.
  writeFileWholeSync(accountFile, JSON.stringify(account), PRIVATE_FILE);
  return account;
}

const hasStatus = (error: unknown, status: number) =>
  error instanceof ApiError && error.status === status;

/** Signs in to this computer's account, which the first time makes it. */
export async function signInToComputer(send: SendEmail): Promise<Fields> {
  const kept = keptAccount();
  if (kept) {
    try {
      return await send('login', kept, shownName());
    } catch (error) {
      // Refused: it was deleted, or the accounts of this computer were lost.
      if (!hasStatus(error, 401)) throw error;
    }
  }
  try {
    return await send('register', kept ?? makeAccount(), shownName());
  } catch (error) {
    // An older one has the name, and its password is gone.
    if (!hasStatus(error, 409)) throw error;
    return send('register', makeAccount(`-${randomBytes(3).toString('hex')}`), shownName());
  }
}
