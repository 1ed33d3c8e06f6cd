/*
 * Declares the requests that read, set and clear the model chosen for a feature, with the argument
 * kinds of each.
 */
import type { ArgumentKinds } from './argumentKinds';

export interface FeatureModel {
  readonly providerId: string;
  readonly modelId: string;
}

/** Null means that the feature uses the default model. */
export interface AiFeaturesRequests {
  'aiFeatures:clearModel': (feature: string) => void;
  'aiFeatures:getAllModels': () => Readonly<Record<string, FeatureModel | null>>;
  'aiFeatures:getModel': (feature: string) => FeatureModel | null;
  'aiFeatures:setModel': (feature: string, providerId: string, modelId: string) => void;
}

/**
 * The three texts of aiFeatures:setModel are feature, provider and model in that order. Swapping
 * them satisfies both the compiler and the run-time check.
 */
export const aiFeaturesArguments: ArgumentKinds<AiFeaturesRequests> = {
  'aiFeatures:clearModel': ['text'],
  'aiFeatures:getAllModels': [],
  'aiFeatures:getModel': ['text'],
  'aiFeatures:setModel': ['text', 'text', 'text'],
};
