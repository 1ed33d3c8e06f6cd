import type { FeatureModel } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

type Chosen = Readonly<Record<string, FeatureModel | null>>;

/** The models that the user chose for single features. `choose` takes null for the usual one. */
export function useFeatureModels() {
  const [chosen, setChosen] = useState<Chosen>({});
  const [error, setError] = useState<string>();

  useEffect(() => {
    const visit = new AbortController();
    bridge.aiFeatures?.getAllModels?.().then(
      (models) => {
        if (!visit.signal.aborted) setChosen(models ?? {});
      },
      () => {
        // The pickers show the usual model, and a choice is still stored.
      },
    );
    return () => visit.abort();
  }, []);

  async function choose(feature: string, model: FeatureModel | null): Promise<void> {
    const before = chosen[feature] ?? null;
    const show = (now: FeatureModel | null) => setChosen((all) => ({ ...all, [feature]: now }));
    setError(undefined);
    show(model);
    try {
      if (model) await bridge.aiFeatures?.setModel(feature, model.providerId, model.modelId);
      else await bridge.aiFeatures?.clearModel(feature);
    } catch {
      show(before);
      setError('The model could not be saved.');
    }
  }
  return { chosen, choose, error };
}
