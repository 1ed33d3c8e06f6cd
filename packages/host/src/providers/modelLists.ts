import type { ModelInfo } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { Provider } from './provider';

const RECORD = 'providerModels';
const FRESH_MS = 60_000;
type Stored = Readonly<
  Record<string, { readonly models: readonly ModelInfo[]; readonly readAt: number }>
>;

/** What is known of a model without asking for it. */
export const knownModel = (stateDir: string, providerId: string, modelId: string) =>
  loadRecord<Stored>(stateDir, RECORD)?.[providerId]?.models.find(({ id }) => id === modelId);

/** The models of each provider. A stored list is answered at once, and read again behind it. */
export function createModelLists(stateDir: string, changed: (providerId: string) => void) {
  const reading = new Map<string, Promise<readonly ModelInfo[]>>();
  const storedOf = ({ id }: Provider) => loadRecord<Stored>(stateDir, RECORD)?.[id];

  async function read(provider: Provider): Promise<readonly ModelInfo[]> {
    const models = await provider.models();
    const before = storedOf(provider)?.models;
    updateRecord<Stored>(stateDir, RECORD, (stored) => ({
      ...stored,
      [provider.id]: { models, readAt: Date.now() },
    }));
    if (before && JSON.stringify(before) !== JSON.stringify(models)) changed(provider.id);
    return models;
  }
  function refresh(provider: Provider): Promise<readonly ModelInfo[]> {
    const current =
      reading.get(provider.id) ?? read(provider).finally(() => reading.delete(provider.id));
    reading.set(provider.id, current);
    return current;
  }
  return {
    refresh,
    /** Whether the provider was connected before. */
    isKnown: (provider: Provider) => (storedOf(provider)?.models.length ?? 0) > 0,
    async list(provider: Provider): Promise<readonly ModelInfo[]> {
      const stored = storedOf(provider);
      if (!stored?.models.length) return refresh(provider);
      if (Date.now() - stored.readAt > (provider.freshMs ?? FRESH_MS)) {
        refresh(provider).catch(() => {
          // The known list stays.
        });
      }
      return stored.models;
    },
    /** Another account can have other models. */
    forget({ id }: Provider): void {
      updateRecord<Stored>(stateDir, RECORD, (stored) => {
        const { [id]: _forgotten, ...others } = stored ?? {};
        return others;
      });
    },
  };
}
