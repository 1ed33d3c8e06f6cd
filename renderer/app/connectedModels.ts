import type { ModelInfo, ModelParameter, Stop } from '@brenvik/shared-types';
import { bridge } from './bridge';

const FRESH_MS = 60_000;
const FIRST_RETRY_MS = 5000;
const LONGEST_RETRY_MS = 60_000;

export interface ChatModel extends Pick<ModelInfo, 'tier' | 'contextWindow'> {
  readonly providerId: string;
  readonly providerLabel: string;
  readonly modelId: string;
  readonly modelLabel: string;
  /** False: the model can only write text. */
  readonly tools?: boolean;
  readonly parameters: readonly ModelParameter[];
}
type Models = readonly ChatModel[];

export const modelKey = ({ providerId, modelId }: Pick<ChatModel, 'providerId' | 'modelId'>) =>
  `${providerId}:${modelId}`;

/** The models as a picker lists them. */
export const modelOptions = (models: readonly ChatModel[]) =>
  models.map((model) => ({
    value: modelKey(model),
    label: model.modelLabel,
    note: model.tools === false ? 'text only' : model.tier,
    group: model.providerLabel,
  }));

/** All pickers of a page share one list. */
let cached: { readonly models: Models; readonly at: number } | undefined;
let reading: Promise<Models> | undefined;
let generation = 0;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
let retryMs = FIRST_RETRY_MS;
const listeners = new Set<(models: Models) => void>();
let isSubscribed = false;

export const cachedModels = (): Models | undefined => cached?.models;

async function read(): Promise<Models> {
  const entries = (await bridge.providers?.listConnectedModels?.()) ?? [];
  return entries.map(({ providerId, providerLabel, model }) => ({
    ...{ providerId, providerLabel, modelId: model.id, modelLabel: model.label },
    ...{ tier: model.tier, contextWindow: model.contextWindow },
    tools: model.capabilities?.tools,
    parameters: model.parameters ?? [],
  }));
}

/** The programs may still be starting when the first list is read, so an empty one is read again. */
function retryLater(): void {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(() => {
    loadConnectedModels(true).catch(retryLater);
  }, retryMs);
  retryMs = Math.min(2 * retryMs, LONGEST_RETRY_MS);
}

function store(models: Models): void {
  cached = { models, at: Date.now() };
  for (const listener of listeners) listener(models);
  clearTimeout(retryTimer);
  if (models.length > 0) retryMs = FIRST_RETRY_MS;
  else retryLater();
}

/** A forced reading overtakes one that is under way. */
export async function loadConnectedModels(isForced = false): Promise<Models> {
  if (!isForced && cached && Date.now() - cached.at < FRESH_MS) return cached.models;
  if (!isForced && reading) return reading;
  generation += 1;
  const own = generation;
  const current = read().then(
    (models) => {
      if (own !== generation) return reading ?? cached?.models ?? models;
      reading = undefined;
      store(models);
      return models;
    },
    (error) => {
      if (own === generation) reading = undefined;
      throw error;
    },
  );
  reading = current;
  return current;
}

/** After a sign-in, a sign-out, or a change of keys and servers. */
export function invalidateModelCache(): void {
  cached = undefined;
  clearTimeout(retryTimer);
  loadConnectedModels(true).catch(() => {
    // The next picker reads it again.
  });
}

export function onConnectedModels(listener: (models: Models) => void): Stop {
  if (!isSubscribed) {
    isSubscribed = true;
    bridge.providers?.onModelsChanged?.(() => {
      if (cached || reading) invalidateModelCache();
    });
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
