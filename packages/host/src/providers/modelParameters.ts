import type { ModelInfo, ModelParameterValue, ModelParameterValues } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';

const RECORD = 'modelParameters';
type Stored = Readonly<Record<string, ModelParameterValues>>;
const keyOf = (providerId: string, modelId: string) => `${providerId}:${modelId}`;

/** The values that the user chose for a model. Each turn with the model uses them. */
export function modelParameters(
  stateDir: string,
  providerId: string,
  modelId: string,
): ModelParameterValues {
  return loadRecord<Stored>(stateDir, RECORD)?.[keyOf(providerId, modelId)] ?? {};
}

/** Stores only what the model offers: the value becomes an argument of a program. */
export function setModelParameter(
  stateDir: string,
  providerId: string,
  model: ModelInfo | undefined,
  key: string,
  value: ModelParameterValue,
): ModelParameterValues {
  const modelId = model?.id ?? '';
  const parameter = model?.parameters?.find((offered) => offered.key === key);
  const isOffered =
    parameter?.kind === 'toggle'
      ? typeof value === 'boolean'
      : parameter?.options?.some((option) => option.value === value);
  if (isOffered) {
    updateRecord<Stored>(stateDir, RECORD, (stored) => {
      const model = keyOf(providerId, modelId);
      return { ...stored, [model]: { ...stored?.[model], [key]: value } };
    });
  }
  return modelParameters(stateDir, providerId, modelId);
}

export function clearModelParameters(stateDir: string, providerId: string, modelId: string): void {
  updateRecord<Stored>(stateDir, RECORD, (stored) => {
    const { [keyOf(providerId, modelId)]: _cleared, ...others } = stored ?? {};
    return others;
  });
}
