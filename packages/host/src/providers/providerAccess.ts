import type { ProviderAccess } from '../agents/agentOrder';
import { API_URLS } from './apiProviders';
import { LOCAL_ID, localServerOf } from './localServers';
import { knownModel } from './modelLists';
import { providerKey } from './providerKeys';

/** What an agent needs to reach the provider. Nothing, when the provider's program has its own sign-in. */
export async function providerAccess(
  stateDir: string,
  providerId: string,
  modelId: string,
): Promise<ProviderAccess | undefined> {
  const { capabilities } = knownModel(stateDir, providerId, modelId) ?? {};
  const textOnly = capabilities?.tools === false ? { isTextOnly: true } : {};
  if (providerId === LOCAL_ID) return { url: await localServerOf(stateDir, modelId), ...textOnly };
  const apiKey = providerKey(stateDir, providerId);
  const url = API_URLS[providerId];
  return apiKey || url ? { apiKey, url, ...textOnly } : undefined;
}
