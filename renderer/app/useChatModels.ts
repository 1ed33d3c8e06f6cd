/*
 * Keeps the list of chat models, the chosen one and its parameters for a component. The list
 * starts from the cache and is replaced when the load answers or the models are announced again.
 * The choice is not stored as state but worked out on each render from the list, the pinned key
 * and the stored key. When it changes, an effect fetches the parameters of the new model.
 */
import type { ModelParameterValue, ModelParameterValues } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from './bridge';
import {
  type ChatModel,
  cachedModels,
  loadConnectedModels,
  modelKey,
  onConnectedModels,
} from './connectedModels';
import { readStorage, writeStorage } from './storage';

const STORAGE_KEY = 'brenvik-chat-model';
const NONE: ModelParameterValues = {};

export function pickSelectedModel(
  models: readonly ChatModel[],
  storedKey: string | undefined,
  pinnedKey: string | undefined,
): ChatModel | undefined {
  const byKey = (key: string | undefined) => models.find((model) => modelKey(model) === key);
  // A key that matches no model in the list falls through to the next choice, so a pinned model
  // that is gone does not leave the chat without one. Only an empty list gives undefined.
  return byKey(pinnedKey) ?? byKey(storedKey) ?? models[0];
}

/** The models to choose from, and the chosen one with its parameters. A chat pins the model that it began with. */
export function useChatModels(pinnedKey?: string) {
  const [models, setModels] = useState(() => cachedModels() ?? []);
  const [isLoading, setLoading] = useState(() => !cachedModels());
  const [storedKey, setStoredKey] = useState(() => readStorage(STORAGE_KEY));
  const [loaded, setLoaded] = useState<{ key: string; values: ModelParameterValues }>();

  useEffect(() => {
    const visit = new AbortController();
    function show(found: readonly ChatModel[]) {
      if (visit.signal.aborted) return;
      setModels(found);
      setLoading(false);
    }
    const stop = onConnectedModels(show);
    loadConnectedModels().then(show, () => {
      if (!visit.signal.aborted) setLoading(false);
    });
    return () => {
      visit.abort();
      stop();
    };
  }, []);

  const selected = pickSelectedModel(models, storedKey, pinnedKey);
  const key = selected && modelKey(selected);
  const { providerId, modelId } = selected ?? {};
  useEffect(() => {
    if (!key || !providerId || !modelId) return;
    const visit = new AbortController();
    bridge.providers?.getModelParameters?.(providerId, modelId).then(
      (values) => {
        if (!visit.signal.aborted) setLoaded({ key, values: values ?? NONE });
      },
      () => {
        // The model works with its usual values.
      },
    );
    return () => visit.abort();
  }, [key, providerId, modelId]);
  // The values of the former model stay in state until the new ones arrive, so the key decides
  // whether they may be shown.
  const params = loaded && loaded.key === key ? loaded.values : NONE;

  function selectModel(model: ChatModel): void {
    writeStorage(STORAGE_KEY, modelKey(model));
    setStoredKey(modelKey(model));
  }
  async function setParameter(name: string, value: ModelParameterValue): Promise<void> {
    if (!key || !providerId || !modelId) return;
    // Shows the new value before the bridge answers; that answer then replaces the whole set, not
    // just this parameter.
    setLoaded({ key, values: { ...params, [name]: value } });
    const stored = await bridge.providers
      ?.setModelParameter?.(providerId, modelId, name, value)
      .catch(() => undefined);
    // The user may have chosen another model in the meantime.
    if (stored) setLoaded((now) => (now?.key === key ? { key, values: stored } : now));
  }
  return { models, selected, params, isLoading, selectModel, setParameter };
}
