import type { GitCredential } from '@brenvik/shared-types';
import { isRecord, loadSecrets, renewSecretsBackup, updateSecrets } from '@brenvik/state';

type Stored = Readonly<Record<string, unknown>>;

const stored = ({ gitCredentials }: Stored): Stored =>
  isRecord(gitCredentials) ? gitCredentials : {};

const isCredential = (value: unknown): value is GitCredential =>
  isRecord(value) && typeof value.username === 'string' && typeof value.token === 'string';

export function loadCredentials(stateDir: string): ReadonlyMap<string, GitCredential> {
  const entries = Object.entries(stored(loadSecrets(stateDir)));
  return new Map(
    entries.flatMap(([site, value]) => (isCredential(value) ? [[site, value] as const] : [])),
  );
}

export function saveCredential(stateDir: string, site: string, credential: GitCredential): void {
  updateSecrets(
    (secrets) => ({ ...secrets, gitCredentials: { ...stored(secrets), [site]: credential } }),
    stateDir,
  );
}

export function forgetCredential(stateDir: string, site: string): void {
  updateSecrets((secrets) => {
    const { [site]: _, ...others } = stored(secrets);
    return { ...secrets, gitCredentials: others };
  }, stateDir);
  renewSecretsBackup(stateDir);
}

/** The site as both git and pages may write it; undefined: that is no host. */
export function siteOf(host: string, protocol = 'https'): string | undefined {
  const address = `${protocol}://${host.trim()}`;
  if (!host.trim() || /[\s/?#@\\]/.test(host.trim()) || !URL.canParse(address)) return undefined;
  return new URL(address).host || undefined;
}
