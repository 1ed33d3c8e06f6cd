import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Fields, fieldsOf, type SignInProvider } from '@brenvik/shared-types';
import { ensureDirectories, PRIVATE_FILE, writeFileWhole } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';
import { apiUrl } from './serviceAddress';

/** The id becomes part of the provider's address, so it must have the provider's form. */
const FORMS = {
  google: /^\d+-[a-z\d]+\.apps\.googleusercontent\.com$/,
  github: /^(Iv1\.[\da-f]{16}|(Ov23|Iv23)[a-zA-Z\d]{16}|[\da-f]{20})$/,
};
const WAYS_MS = 2000;
type Listed = keyof typeof FORMS;
const LISTED = ['google', 'github'] as const satisfies readonly Listed[];

/** The last ids from the service. With them a sign-in can start while the service does not answer. */
const cacheFile = join(STATE_DIR, 'oauth-clients.json');

function shaped(provider: Listed, value: unknown): string {
  return typeof value === 'string' && FORMS[provider].test(value) ? value : '';
}

const ids: Record<SignInProvider, string> = {
  google: shaped('google', process.env.GOOGLE_CLIENT_ID),
  github: shaped('github', process.env.GITHUB_CLIENT_ID),
  apple: process.env.APPLE_CLIENT_ID ?? '',
};

/** The service has answered, and offers none. */
let hasNoProvider = false;
export const signsInByEmail = () => hasNoProvider;

const isComplete = () => LISTED.every((provider) => ids[provider]);

function fill(from: Fields): void {
  for (const provider of LISTED) ids[provider] ||= shaped(provider, from[provider]);
}

async function readCache(): Promise<Fields> {
  try {
    return fieldsOf(JSON.parse(await readFile(cacheFile, 'utf8')));
  } catch {
    return {};
  }
}

async function askService(): Promise<void> {
  const signal = AbortSignal.timeout(10_000);
  const response = await fetch(`${await apiUrl()}/auth/providers`, { signal });
  const offered = fieldsOf(fieldsOf(await response.json()).desktop);
  const valid = LISTED.filter((provider) => shaped(provider, offered[provider]));
  fill(offered);
  hasNoProvider = LISTED.every((provider) => !ids[provider]);
  if (valid.length === 0) return;
  const fresh = Object.fromEntries(valid.map((provider) => [provider, offered[provider]]));
  ensureDirectories(STATE_DIR);
  await writeFileWhole(
    cacheFile,
    JSON.stringify({ ...(await readCache()), ...fresh }),
    PRIVATE_FILE,
  );
}

/** The app's public id at a provider, or "" if it is not known. */
export async function clientId(provider: SignInProvider): Promise<string> {
  if (provider === 'apple' || isComplete()) return ids[provider];
  // If the service does not answer, the stored ids are used.
  await askService().catch(() => {});
  if (!isComplete()) fill(await readCache());
  return ids[provider];
}

/** Finds out which ways to sign in there are. The sign-in screen does not wait long for it. */
export async function learnSignInWays(): Promise<void> {
  if (isComplete()) return;
  await Promise.race([askService().catch(() => {}), pause(WAYS_MS)]);
}
