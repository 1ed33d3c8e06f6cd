/*
 * Lets the user pick a model for each of two small tasks, or leave the choice to the host. The
 * connected models come from one hook, and the stored choices with their saving from another; this
 * component joins them by modelKey.
 */
import { modelKey, modelOptions } from '../../app/connectedModels';
import { Picker } from '../../app/controls/Picker';
import { useChatModels } from '../../app/useChatModels';
import { SettingsError } from '../SettingsError';
import { SettingsGroup, SettingsRow } from '../SettingsRow';
import { useFeatureModels } from './useFeatureModels';

/** What the host calls them, and what the user does. */
const FEATURES = [
  { id: 'commitMessage', title: 'Commit messages', help: 'Drafts the message from your changes.' },
  { id: 'conflicts', title: 'Merge conflicts', help: 'Merges a conflict when you press AI.' },
] as const;
/**
 * Its value equals the key of a task without a chosen model, so the picker rests on it. As it
 * matches no model, choosing it passes null to choose.
 */
const USUAL = { value: '', label: 'Automatic', note: 'a quick one' };

/** Which model writes the short texts outside of chats. */
export function FeatureModels() {
  const { models } = useChatModels();
  const { chosen, choose, error } = useFeatureModels();
  // With no model connected there is nothing to pick, so the whole group is left out.
  if (models.length === 0) return null;
  const options = [USUAL, ...modelOptions(models)];
  return (
    <SettingsGroup title="Models for single tasks">
      {FEATURES.map(({ id, title, help }) => {
        const model = chosen[id];
        const key = model ? modelKey(model) : '';
        // False when the chosen model is not connected now. A stored 'glm-4' without its provider
        // then gets a disabled entry at the top, so the picker can still show what was chosen.
        const isThere = options.some(({ value }) => value === key);
        // The host then takes the usual one.
        const gone = { value: key, label: model?.modelId ?? '', note: 'not connected' };
        return (
          <SettingsRow key={id} title={title} help={help}>
            <Picker
              label={`Model for ${title.toLowerCase()}`}
              options={isThere ? options : [{ ...gone, disabled: true }, ...options]}
              value={key}
              onChange={(value) =>
                void choose(id, models.find((one) => modelKey(one) === value) ?? null)
              }
            />
          </SettingsRow>
        );
      })}
      <SettingsError message={error} />
    </SettingsGroup>
  );
}
