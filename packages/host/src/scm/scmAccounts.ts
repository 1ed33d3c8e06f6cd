import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { type Fields, fieldsOf, type ScmProviderId } from '@brenvik/shared-types';
import { loadSecrets, renewSecretsBackup, updateSecrets } from '@brenvik/state';
import { loadCredentials } from '../git/credentials';

export const PROVIDERS = {
  github: { name: 'GitHub', site: 'github.com', api: 'https://api.github.com' },
  gitlab: { name: 'GitLab', site: 'gitlab.com', api: 'https://gitlab.com/api/v4' },
} as const satisfies Record<ScmProviderId, unknown>;
export const PROVIDER_IDS = Object.keys(PROVIDERS) as ScmProviderId[];
export const isProviderId = (value: string): value is ScmProviderId =>
  Object.hasOwn(PROVIDERS, value);

/** A server of one's own is named in the environment. */
export const apiAddress = (provider: ScmProviderId) =>
  process.env[`BRENVIK_${provider.toUpperCase()}_API_URL`]?.replace(/\/+$/, '') ||
  PROVIDERS[provider].api;

const stored = (secrets: Fields) => fieldsOf(secrets.scm);

function change(stateDir: string, changed: (scm: Fields) => Fields): void {
  updateSecrets((secrets) => ({ ...secrets, scm: changed(stored(secrets)) }), stateDir);
}
export function saveToken(stateDir: string, provider: ScmProviderId, token: string): void {
  change(stateDir, (scm) => ({ ...scm, [provider]: token }));
}
export function forgetToken(stateDir: string, provider: ScmProviderId): void {
  change(stateDir, ({ [provider]: _, ...others }) => others);
  renewSecretsBackup(stateDir);
}

export function chosenProvider(stateDir: string, projectPath: string): ScmProviderId | undefined {
  const chosen = fieldsOf(stored(loadSecrets(stateDir)).projects)[projectPath];
  return typeof chosen === 'string' && isProviderId(chosen) ? chosen : undefined;
}
export function chooseProvider(
  stateDir: string,
  projectPath: string,
  provider: ScmProviderId | null,
): void {
  change(stateDir, (scm) => {
    const { [projectPath]: _, ...others } = fieldsOf(scm.projects);
    return { ...scm, projects: provider ? { ...others, [projectPath]: provider } : others };
  });
}

const run = promisify(execFile);
const ASK_AGAIN_MS = 60_000;
let asked: { readonly at: number; readonly token: Promise<string | undefined> } | undefined;

/** The login of GitHub's own command-line tool, for those who have it. */
function toolToken(): Promise<string | undefined> {
  if (!asked || Date.now() - asked.at > ASK_AGAIN_MS) {
    const token = run('gh', ['auth', 'token', '--hostname', 'github.com'], { timeout: 5000 })
      .then(({ stdout }) => stdout.trim() || undefined)
      .catch(() => undefined); // not installed, or not signed in
    asked = { at: Date.now(), token };
  }
  return asked.token;
}
export const isToolInstalled = () =>
  run('gh', ['--version'], { timeout: 5000 }).then(
    () => true,
    () => false,
  );

/** What was connected here counts first, then what git signs in with, then the provider's own tool. */
export async function tokenFor(
  stateDir: string,
  provider: ScmProviderId,
): Promise<string | undefined> {
  const own = stored(loadSecrets(stateDir))[provider];
  if (typeof own === 'string' && own) return own;
  const credential = loadCredentials(stateDir).get(PROVIDERS[provider].site);
  return credential?.token ?? (provider === 'github' ? await toolToken() : undefined);
}
export { toolToken };
