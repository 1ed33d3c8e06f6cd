/*
 * Declares how pages connect to model providers, read their models and quotas, and set parameters
 * for a model. Signing in and installing can take a while, so prompts and progress arrive as
 * events while the request is still open. The provider id links those events to the request.
 * ModelInfo is also used by the requests for model lists and the catalog, so a change to it
 * reaches further than this module.
 */
import type { Failure, Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface ProviderStatus {
  readonly connected: boolean;
  readonly installed?: boolean;
  readonly plan?: string;
  readonly error?: string;
}
/**
 * The kind is an open string, so code that chooses by it needs a branch for methods it does not
 * know. The other fields are hints that may be missing for any kind.
 */
export interface ProviderAuthMethod {
  /** "oauth-browser", "api-key-paste", "local-endpoint", or another method. */
  readonly kind: string;
  readonly note?: string;
  readonly installCommand?: string;
  readonly installUrl?: string;
  readonly consoleUrl?: string;
  readonly canSignOut?: boolean;
  readonly alternativeProviderId?: string;
}
export interface ProviderInfo {
  readonly id: string;
  readonly label: string;
  readonly beta: boolean;
  readonly authMethod: ProviderAuthMethod;
  readonly installable?: boolean;
  readonly status: ProviderStatus;
}
/**
 * Three plain types that JSON carries unchanged, which lets values be sent and returned without
 * conversion.
 */
export type ModelParameterValue = string | number | boolean;
export type ModelParameterValues = Readonly<Record<string, ModelParameterValue>>;
/**
 * Describes one setting that a page can offer for a model. Its key is the one used in
 * ModelParameterValues and in "providers:setModelParameter". The type does not bind options to the
 * kind "select", so a page must cope with a missing list.
 */
export interface ModelParameter {
  readonly key: string;
  readonly kind: 'select' | 'toggle';
  readonly label: string;
  readonly description?: string;
  readonly defaultValue?: ModelParameterValue;
  /**
   * Option values are strings only, although a parameter value may also be a number or boolean. A
   * default can be marked on an option or given as defaultValue, and neither is required.
   */
  readonly options?: readonly {
    readonly value: string;
    readonly label: string;
    readonly isDefault?: boolean;
  }[];
}
export interface ModelInfo {
  readonly id: string;
  readonly label: string;
  readonly tier?: 'fast' | 'balanced' | 'max';
  /** In tokens. */
  readonly contextWindow?: number;
  readonly capabilities?: { readonly tools?: boolean };
  readonly parameters?: readonly ModelParameter[];
}
/**
 * Repeats the provider's id and label beside the model, so that a flat list over several providers
 * can be shown without looking each one up.
 */
export interface ConnectedModel {
  readonly providerId: string;
  readonly providerLabel: string;
  readonly model: ModelInfo;
}
export interface QuotaWindow {
  readonly id: string;
  readonly label: string;
  /** 0 to 1. */
  readonly utilization?: number;
  readonly resetsAt?: number;
}
/** `stale` means that the provider did not answer, and that these are its last known values. */
export interface QuotaInfo {
  readonly label?: string;
  readonly used?: number;
  readonly limit?: number;
  readonly windows: readonly QuotaWindow[];
  readonly stale?: boolean;
  readonly note?: string;
  readonly fetchedAt?: number;
}
/**
 * Reaches the page while "providers:connect" is still waiting, since that request answers only
 * after the sign-in has ended. A code typed by the user goes back through
 * "providers:submitLoginCode" with the same provider id.
 */
export interface LoginPrompt {
  readonly providerId: string;
  readonly url?: string;
  readonly deviceCode?: string;
  readonly acceptsCode?: boolean;
}
/**
 * Percent runs to 100, unlike QuotaWindow.utilization, which runs to 1: half is 50 here and 0.5
 * there. A bar that shows both has to scale one of them.
 */
export interface InstallProgress {
  readonly providerId: string;
  /** 0 to 100. */
  readonly percent?: number;
  readonly phase?: string;
  readonly line?: string;
}

/**
 * Setting a parameter answers with the model's values as a map, the same shape that reading them
 * gives, whereas clearing them answers with nothing. A failed connect can add an errorKind, which
 * the plain Result of the other requests does not declare.
 */
export interface ProvidersRequests {
  'providers:cancelConnect': (providerId: string) => void;
  'providers:clearModelParameters': (providerId: string, modelId: string) => void;
  /** Without input, the provider's own sign-in runs, and the answer comes when it has ended. */
  'providers:connect': (
    providerId: string,
    input?: { readonly apiKey?: string; readonly url?: string },
  ) => { readonly success: true } | (Failure & { readonly errorKind?: string });
  'providers:disconnect': (providerId: string) => Result;
  'providers:getModelParameters': (providerId: string, modelId: string) => ModelParameterValues;
  'providers:install': (providerId: string) => Result;
  'providers:list': () => readonly ProviderInfo[];
  'providers:listConnectedModels': () => readonly ConnectedModel[];
  'providers:listModels': (providerId: string) => readonly ModelInfo[];
  'providers:quota': (providerId: string) => QuotaInfo;
  'providers:refreshModels': (providerId: string) => readonly ModelInfo[];
  'providers:setModelParameter': (
    providerId: string,
    modelId: string,
    key: string,
    value: ModelParameterValue,
  ) => ModelParameterValues;
  'providers:status': (providerId: string) => ProviderStatus;
  'providers:submitLoginCode': (providerId: string, code: string) => Result;
}
export interface ProvidersEvents {
  'providers:installProgress': [progress: InstallProgress];
  'providers:loginPrompt': [prompt: LoginPrompt];
  /** The models of this provider have changed, and the list should be read again. */
  'providers:modelsChanged': [providerId: string];
}

/**
 * The value of "providers:setModelParameter" has the kind any because it may be a string, number
 * or boolean. The input of "providers:connect" is "record?", so a null becomes undefined and means
 * a sign-in without input.
 */
export const providersArguments: ArgumentKinds<ProvidersRequests> = {
  'providers:cancelConnect': ['text'],
  'providers:clearModelParameters': ['text', 'text'],
  'providers:connect': ['text', 'record?'],
  'providers:disconnect': ['text'],
  'providers:getModelParameters': ['text', 'text'],
  'providers:install': ['text'],
  'providers:list': [],
  'providers:listConnectedModels': [],
  'providers:listModels': ['text'],
  'providers:quota': ['text'],
  'providers:refreshModels': ['text'],
  'providers:setModelParameter': ['text', 'text', 'text', 'any'],
  'providers:status': ['text'],
  'providers:submitLoginCode': ['text', 'text'],
};
