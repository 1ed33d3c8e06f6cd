import type { AgentAppearance } from '@brenvik/shared-types';
import { type ReactNode, useState } from 'react';
import { Segmented } from '../../app/controls/Segmented';
import { hasFigures } from '../controls/hasFigures';
import { LookSketch } from '../controls/LookSketch';
import { AccessoryChoice, CharacterChoice } from './LookChoices';
import './LookStudio.css';
import { StudioStand } from './StudioStand';
import { StudioSteps } from './StudioSteps';

export interface StudioTab {
  readonly id: string;
  readonly label: string;
  readonly content: ReactNode;
  /** Why the user cannot go on to the next step yet. */
  readonly blocker?: string;
}

interface LookStudioProps {
  value: AgentAppearance;
  /** Gets the whole new look. */
  onChange: (look: AgentAppearance) => void;
  /** These come before the look. */
  tabs?: readonly StudioTab[];
  /** The last buttons, the primary one at the end. Numbered steps show them on the last one. */
  footer?: ReactNode;
  /** Numbered steps, one after the other, in place of tabs. */
  steps?: boolean;
  /** With numbered steps: the first one offers "Cancel". */
  onCancel?: () => void;
}

/** The editor of a look. Dialogs that make an agent put their own steps before it. */
export function LookStudio(props: LookStudioProps) {
  const { value, onChange, tabs = [], footer, steps, onCancel } = props;
  const character = <CharacterChoice value={value} onChange={onChange} />;
  const accessory = <AccessoryChoice value={value} onChange={onChange} />;

  return (
    <div className="look-studio">
      <div className="look-stand">
        {hasFigures() ? <StudioStand appearance={value} /> : <LookSketch look={value} />}
      </div>
      {steps ? (
        <StudioSteps
          steps={[
            ...tabs,
            {
              id: 'character',
              label: 'Look',
              content: (
                <>
                  {character}
                  <h3>Accessory</h3>
                  {accessory}
                </>
              ),
            },
          ]}
          finish={footer}
          onCancel={onCancel}
        />
      ) : (
        <StudioTabs
          tabs={[
            ...tabs,
            { id: 'character', label: 'Look', content: character },
            { id: 'accessory', label: 'Accessory', content: accessory },
          ]}
          footer={footer}
        />
      )}
    </div>
  );
}

function StudioTabs({ tabs, footer }: { tabs: readonly StudioTab[]; footer: ReactNode }) {
  const [chosen, setChosen] = useState(tabs[0]?.id);
  return (
    <div className="studio-panel studio-tabs">
      <div className="studio-bar">
        <Segmented
          label="What to change"
          tabs
          options={tabs.map(({ id, label }) => ({ value: id, label }))}
          value={chosen}
          onChange={setChosen}
        />
      </div>
      <div className="studio-content">{tabs.find(({ id }) => id === chosen)?.content}</div>
      {footer && <div className="studio-footer actions">{footer}</div>}
    </div>
  );
}
