/*
 * Edits the instructions, the rights and the budget of a new hire. It keeps no state of its own:
 * each control hands on a copy of the form with one fact changed. The budget is a string that also
 * serves as its own switch: while it is empty the choice reads 'No limit' and the field for the
 * amount is hidden.
 */
import { useId } from 'react';
import { Segmented } from '../../app/controls/Segmented';
import { Switch } from '../../app/controls/Switch';
import { priceTyped } from '../controls/priceTyped';
import { defaultInstructions, type HireForm } from './hireForm';
import './HireInstructions.css';
import { InstructionsEditor } from './InstructionsEditor';

interface HireInstructionsProps {
  form: HireForm;
  /**
   * Mode and shell matter beyond this step: the dialog works out from them what a model must be
   * able to do.
   */
  onChange: (form: HireForm) => void;
}

/** How the new person works, what they may do, and what one turn may cost. */
export function HireInstructions({ form, onChange }: HireInstructionsProps) {
  // Ties the longer label to the switch, so that a click on its words toggles it, too. useId keeps
  // the id unique even if the component is on the page twice.
  const shellId = useId();
  // For the budget, 'Limit' turns an empty string into '0.50' but leaves a stored '2' as it is.
  // 'No limit' writes the empty string, so the former amount is gone and the next 'Limit' starts
  // at 0.50.
  const change = (facts: Partial<HireForm>) => onChange({ ...form, ...facts });
  return (
    <>
      <section className="hire-section">
        <h3>
          Instructions <small>their .md file — how they work, added to every turn</small>
        </h3>
        <InstructionsEditor
          value={form.instructions}
          onChange={(instructions) => change({ instructions })}
          defaultValue={defaultInstructions(form)}
          placeholder="What they do, how they work, and what they must not do."
        />
      </section>
      <section className="hire-section">
        <h3>
          What they may do{' '}
          <small>set by the role — change it only if this person needs more or less</small>
        </h3>
        <Segmented
          label="What they may do"
          options={[
            { value: 'plan', label: 'Read only' },
            { value: 'ask', label: 'Ask before writing' },
            { value: 'edit', label: 'Edit in a worktree' },
          ]}
          value={form.mode}
          onChange={(mode) => change({ mode })}
        />
        <div className="hire-shell">
          <Switch
            id={shellId}
            label="Can run shell commands"
            checked={form.shell}
            onChange={(shell) => change({ shell })}
          />
          <label htmlFor={shellId}>
            Can run shell commands
            <small>
              Tests, builds and tools like ffmpeg — sandboxed to the folder they work in
            </small>
          </label>
        </div>
      </section>
      <section className="hire-section">
        <h3>
          Budget per run <small>what one turn may spend</small>
        </h3>
        <div className="hire-budget">
          <Segmented
            label="Budget per run"
            options={[
              { value: 'none', label: 'No limit' },
              { value: 'limit', label: 'Limit' },
            ]}
            value={form.budget ? 'limit' : 'none'}
            onChange={(kind) => change({ budget: kind === 'none' ? '' : form.budget || '0.50' })}
          />
          {form.budget && (
            <>
              $
              <input
                className="input"
                inputMode="decimal"
                aria-label="Budget per run in dollars"
                value={form.budget}
                onChange={(event) => change({ budget: priceTyped(event.target.value) })}
              />
            </>
          )}
        </div>
      </section>
    </>
  );
}
