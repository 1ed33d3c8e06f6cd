import { type FeatureModel, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';

const RECORD = 'featureModels';
type Stored = Readonly<Record<string, FeatureModel | null>>;

const featureModels = (stateDir: string): Stored => loadRecord<Stored>(stateDir, RECORD) ?? {};

/** The model that the user chose for a feature, for example for commit messages. Null means the default model. */
export const featureModel = (stateDir: string, feature: string): FeatureModel | null =>
  featureModels(stateDir)[feature] ?? null;

export function startAiFeatures({ router, stateDir }: HostCore): Stop {
  const store = (feature: string, model: FeatureModel | null) => {
    updateRecord<Stored>(stateDir, RECORD, (stored) => ({ ...stored, [feature]: model }));
  };
  return stopAll([
    router.register(IPC.aiFeatures.getAllModels, () => featureModels(stateDir)),
    router.register(IPC.aiFeatures.getModel, (_, feature) => featureModel(stateDir, feature)),
    router.register(IPC.aiFeatures.setModel, (_, feature, providerId, modelId) =>
      store(feature, { providerId, modelId }),
    ),
    router.register(IPC.aiFeatures.clearModel, (_, feature) => store(feature, null)),
  ]);
}
