/*
 * Draws the chip that names the model of the chat and opens the picker to change it. The picker
 * deals in string keys, so a choice is looked up in the list of models before it reaches
 * selectModel. Settings of the model itself appear in the footer if it has any to set.
 */
import { type Ref, useMemo } from 'react';
import { modelKey, modelOptions } from '../../app/connectedModels';
import type { FinalFocus } from '../../app/controls/Menu';
import { Picker } from '../../app/controls/Picker';
import { ComposerChip } from './ComposerChip';
import { hasKnobs, isAdjusted, ModelKnobs } from './ModelKnobs';
import type { ChatSetup } from './useChatSetup';

interface ModelChipProps {
  setup: ChatSetup;
  /**
   * Composer keeps this ref and clicks the button through it to open the picker.
   */
  chip: Ref<HTMLButtonElement>;
  finalFocus: FinalFocus;
}

export function ModelChip({ setup, chip, finalFocus }: ModelChipProps) {
  const { providerId, modelId, model, selectModel } = setup;
  const { models, isLoading, params, setParameter } = setup.models;
  const parameters = model?.parameters ?? [];
  const options = useMemo(() => modelOptions(models), [models]);
  const unknown = isLoading ? 'Loading models…' : 'No model';
  // A chat whose model is not found still shows its provider and model ids; the loading text
  // appears only without a provider.
  const label = model?.modelLabel ?? (providerId ? `${providerId} · ${modelId}` : unknown);
  return (
    <Picker
      finalFocus={finalFocus}
      label="Model"
      options={options}
      value={providerId && `${providerId}:${modelId}`}
      onChange={(key) => {
        // A key that is no longer in the list changes nothing.
        const chosen = models.find((one) => modelKey(one) === key);
        if (chosen) selectModel(chosen);
      }}
      trigger={
        <ComposerChip
          ref={chip}
          icon="star"
          tip="Model"
          marked={isAdjusted(parameters, params)}
          disabled={models.length === 0 && !isLoading}
        >
          {label}
        </ComposerChip>
      }
      busy={isLoading}
      footer={
        hasKnobs(parameters) && (
          <ModelKnobs
            {...{ parameters, params }}
            setParameter={(key, value) => void setParameter(key, value)}
          />
        )
      }
    />
  );
}
