/*
 * Declares requests for the models of each provider, for a catalog of models and for rate limits,
 * each with a channel that reads and one that refreshes or checks.
 */
import type { ArgumentKinds } from './argumentKinds';
import type { ModelInfo } from './providers';

/**
 * The error belongs to one provider, so the answer for all providers can report one failure beside
 * the models of the others. The models field is present in either case.
 */
export interface ProviderModels {
  readonly providerId: string;
  readonly models: readonly ModelInfo[];
  readonly error?: string;
}
export interface RateLimit {
  readonly providerId: string;
  readonly limited: boolean;
  /** Milliseconds since the Unix epoch. */
  readonly resetsAt?: number;
  readonly message?: string;
}

/**
 * Reading and refreshing have the same answer type, so a page can treat both alike. Refreshing one
 * provider answers a single entry, which replaces the one with the same providerId.
 */
export interface ModelsRequests {
  'models:get-all': () => readonly ProviderModels[];
  'models:refresh-all': () => readonly ProviderModels[];
  'models:refresh-provider': (providerId: string) => ProviderModels;
  'models:get-catalog': () => readonly ModelInfo[];
  'models:refresh-catalog': () => readonly ModelInfo[];
  'models:get-rate-limits': () => readonly RateLimit[];
  'models:check-rate-limits': () => readonly RateLimit[];
}

export const modelsArguments: ArgumentKinds<ModelsRequests> = {
  'models:get-all': [],
  'models:refresh-all': [],
  'models:refresh-provider': ['text'],
  'models:get-catalog': [],
  'models:refresh-catalog': [],
  'models:get-rate-limits': [],
  'models:check-rate-limits': [],
};
