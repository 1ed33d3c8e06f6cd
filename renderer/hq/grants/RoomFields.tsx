/*
 * Renders the name and purpose fields of a room and, for a new one, cards with presets to start
 * from. The form lives in the parent: each edit goes up as a partial change and comes back through
 * the props. Choosing a card only fills in fields, so the user can still change them afterwards.
 */
import { useEffect, useRef } from 'react';
import { TextField } from '../../app/controls/TextField';
import { ChoiceGroup } from '../controls/ChoiceGroup';
import { type GrantForm, MAX_PURPOSE } from './grantForm';
import { ROOM_PRESETS, type RoomPreset, teamSentence } from './presets';

interface RoomFieldsProps {
  form: GrantForm;
  /**
   * Decides on the preset cards and on the initial focus; a stored room gets neither.
   */
  isNew: boolean;
  /** The one that is named like the room. */
  preset: RoomPreset | undefined;
  /**
   * Gets only the fields that changed; the parent has to merge them into the form.
   */
  onChange: (facts: Partial<GrantForm>) => void;
}

export function RoomFields({ form, isNew, preset, onChange }: RoomFieldsProps) {
  const nameField = useRef<HTMLInputElement>(null);
  // Runs after mounting and when isNew changes, not on each edit, so typing a purpose does not
  // throw the focus back to the name.
  useEffect(() => {
    // The presets above stay in sight.
    if (isNew) nameField.current?.focus({ preventScroll: true });
  }, [isNew]);
  return (
    <>
      {isNew && (
        <section className="grant-section">
          <h3>Start from</h3>
          <ChoiceGroup
            label="Start from"
            radio
            className="grant-cards"
            choices={ROOM_PRESETS.map(({ name, purpose, team, web }) => ({
              value: name,
              content: (
                <>
                  <strong>{name}</strong>
                  <small>{purpose}</small>
                  <small className="faint">
                    {teamSentence(team)}
                    {web && ' · uses the web'}
                  </small>
                </>
              ),
              button: { className: 'card' },
            }))}
            value={preset?.name}
            onChange={(chosen) => {
              // The cards carry only a name, so the preset is looked up by it, and preset names
              // must be unique.
              const found = ROOM_PRESETS.find(({ name }) => name === chosen);
              if (!found) return;
              // The team stays out because GrantForm has no field for it. Choosing "Studio", for
              // example, sends its name and purpose with scope 'run' and web false.
              const { name, purpose, scope, web } = found;
              onChange({ name, purpose, scope, web });
            }}
          />
          <p className="grant-hint">Or name your own below.</p>
        </section>
      )}
      <div className="grant-name">
        <TextField
          label="Name"
          placeholder="Newsroom"
          maxLength={60}
          ref={nameField}
          value={form.name}
          onChange={(name) => onChange({ name })}
        />
        <TextField
          label="What it is for"
          placeholder="A news digest every morning"
          maxLength={MAX_PURPOSE}
          value={form.purpose}
          onChange={(purpose) => onChange({ purpose })}
        />
      </div>
    </>
  );
}
