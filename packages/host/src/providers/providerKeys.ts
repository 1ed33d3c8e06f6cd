import { fieldsOf, textOf } from '@brenvik/shared-types';
import { loadSecrets, renewSecretsBackup, updateSecrets } from '@brenvik/state';

export const providerKey = (stateDir: string, providerId: string): string | undefined =>
  textOf(fieldsOf(loadSecrets(stateDir).providerKeys)[providerId]) || undefined;

export function storeProviderKey(stateDir: string, providerId: string, apiKey: string): void {
  updateSecrets((secrets) => {
    const providerKeys = { ...fieldsOf(secrets.providerKeys), [providerId]: apiKey };
    return { ...secrets, providerKeys };
  }, stateDir);
}

export function removeProviderKey(stateDir: string, providerId: string): void {
  updateSecrets((secrets) => {
    const { [providerId]: _removed, ...providerKeys } = fieldsOf(secrets.providerKeys);
    return { ...secrets, providerKeys };
  }, stateDir);
  renewSecretsBackup(stateDir);
}
