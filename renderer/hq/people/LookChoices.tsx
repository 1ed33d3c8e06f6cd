/*
 * Offers the parts of an agent's look for choosing: the character with its colours, and the
 * accessory. Both components are controlled: they read the present look from value and hand back a
 * whole new one, so that fields they do not touch live on. Colours are overrides on top of the
 * character's preset; a part without an override shows 'Their own' as chosen.
 */
import type { AgentAppearance } from '@brenvik/shared-types';
import type { CSSProperties } from 'react';
import { Button } from '../../app/controls/Button';
import { AgentPortrait } from '../controls/AgentPortrait';
import { ChoiceGroup } from '../controls/ChoiceGroup';
import {
  ACCESSORIES,
  ACCESSORY_LABELS,
  type Accessory,
  CHARACTER_IDS,
  characterPreset,
  HAIR_COLORS,
  type LookColor,
  SKIN_COLORS,
  surpriseLook,
  TOP_COLORS,
  withColor,
} from './agentLook';
import './LookChoices.css';

interface LookChoicesProps {
  value: AgentAppearance;
  /** Gets the whole new look. */
  onChange: (look: AgentAppearance) => void;
}

/**
 * The part is the key into both the overrides and the colours of the preset. The rows appear in
 * this order.
 */
const COLOR_ROWS: readonly {
  readonly part: LookColor;
  readonly label: string;
  readonly colors: readonly string[];
}[] = [
  { part: 'hair', label: 'Hair colour', colors: HAIR_COLORS },
  { part: 'skin', label: 'Skin tone', colors: SKIN_COLORS },
  { part: 'top', label: 'Outfit', colors: TOP_COLORS },
];

/**
 * Each tile shows a character without the present colours or accessory. Picking one empties the
 * overrides, so the new character starts in its own colours, but keeps the other fields, such as
 * the accessory.
 */
export function CharacterChoice({ value, onChange }: LookChoicesProps) {
  // May be undefined: then no tile is marked, and the swatches for 'Their own' get an empty
  // colour.
  const preset = characterPreset(value.character);
  // Hands the colour to the stylesheet as a custom property. CSSProperties does not list such
  // names, hence the cast.
  const swatch = (color: string) => ({ '--swatch': color }) as CSSProperties;
  return (
    <>
      <div className="look-surprise">
        <Button icon="refresh" onClick={() => onChange(surpriseLook(value))}>
          Surprise me
        </Button>
        <span className="faint">A random look — press again for another</span>
      </div>
      <ChoiceGroup
        label="Character"
        className="look-tiles"
        choices={CHARACTER_IDS.map((character) => ({
          value: character,
          content: <AgentPortrait appearance={{ character }} alt="" />,
          button: { className: 'look-tile', 'aria-label': character },
        }))}
        value={preset?.id}
        onChange={(character) => onChange({ ...value, character, colors: {} })}
      />
      {COLOR_ROWS.map(({ part, label, colors }) => (
        <div key={part} className="look-colors">
          <span aria-hidden="true">{label}</span>
          <ChoiceGroup
            label={label}
            choices={[
              {
                value: '',
                button: {
                  'aria-label': 'Their own',
                  title: 'Their own',
                  className: 'look-swatch look-own',
                  style: swatch(preset?.colors[part] ?? ''),
                },
              },
              ...colors.map((color) => ({
                value: color,
                button: { className: 'look-swatch', 'aria-label': color, style: swatch(color) },
              })),
            ]}
            value={value.colors?.[part] ?? ''}
            onChange={(color) => onChange(withColor(value, part, color))}
          />
        </div>
      ))}
    </>
  );
}

/**
 * Each tile is the present look with one accessory swapped in, so the tiles follow the chosen
 * character and colours. A look without an accessory counts as 'none'.
 */
export const AccessoryChoice = ({ value, onChange }: LookChoicesProps) => (
  <ChoiceGroup
    label="Accessory"
    className="look-tiles look-accessories"
    choices={ACCESSORIES.map((accessory) => ({
      value: accessory,
      content: (
        <>
          <AgentPortrait appearance={{ ...value, accessory }} alt="" />
          <span className="look-name">{ACCESSORY_LABELS[accessory]}</span>
        </>
      ),
      button: { className: 'look-tile' },
    }))}
    value={(value.accessory ?? 'none') as Accessory}
    onChange={(accessory) => onChange({ ...value, accessory })}
  />
);
