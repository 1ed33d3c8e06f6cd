/*
 * A gear button opens a popover with two tabs, one for the office and one for the models. The
 * choices for the look go to the office settings kept on this computer, while the spending limit,
 * the model settings and the reset go through hqActions to the company. The company is read from
 * the store here and handed down, so a saved change returns to the sections as a new prop. Only
 * the reset receives the popover's close function, because success there ends the visit.
 */
import type { HqCompany } from '@brenvik/shared-types';
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { Popover } from '../../app/controls/Popover';
import { Segmented } from '../../app/controls/Segmented';
import { TextField } from '../../app/controls/TextField';
import { hqActions } from '../store/hqActions';
import { OFFICE_SETTING_CHOICES } from '../store/stages';
import { useHqField } from '../store/useHq';
import { ModelPoolSettings } from './ModelPoolSettings';
import { type OfficeSettings, setOfficeSettings, useOfficeSettings } from './officeSettings';
import './OfficeSettingsPopover.css';

type Tab = 'office' | 'models';

interface OfficeSettingsPopoverProps {
  /** Why the choices for the look of the office do nothing yet. */
  officeNote?: string;
}

/** The settings of the company and of its office. */
export function OfficeSettingsPopover({ officeNote }: OfficeSettingsPopoverProps) {
  const company = useHqField((hq) => hq.company);
  const [isOpen, setOpen] = useState(false);
  // Held outside the popover's content, so closing and reopening returns to the tab that was last
  // shown.
  const [tab, setTab] = useState<Tab>('office');
  return (
    <Popover
      label="Company settings"
      open={isOpen}
      onOpenChange={setOpen}
      trigger={<IconButton small icon="gear" label="Office settings" pressed={isOpen} />}
    >
      {(close) => (
        <div className="office-settings">
          <Segmented
            tabs
            wide
            label="Company settings"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'office', label: 'Office' },
              { value: 'models', label: 'Models' },
            ]}
          />
          {tab === 'models' ? (
            <ModelPoolSettings company={company} />
          ) : (
            <>
              <section aria-label="Office">
                <h3 className="title">Office</h3>
                {officeNote && <p className="office-settings-hint">{officeNote}</p>}
                <OfficeChoices />
              </section>
              <DailyLimit company={company} />
              <StartOver onDone={close} />
            </>
          )}
        </div>
      )}
    </Popover>
  );
}

/**
 * Draws one row for each entry of OFFICE_SETTING_CHOICES. A choice is stored at once, and the row
 * shows it because useOfficeSettings follows the same store.
 */
function OfficeChoices() {
  const settings = useOfficeSettings();
  return OFFICE_SETTING_CHOICES.map((setting) => {
    const { key, label, choices } = setting;
    // The segmented control works with strings, but tags is a boolean, so it is turned into "on"
    // or "off" here and back again in choose.
    const value = key === 'tags' ? (settings.tags ? 'on' : 'off') : settings[key];
    // Hands over only the changed key; setOfficeSettings merges it into the rest. The cast is
    // needed because TypeScript widens a computed key to any string.
    const choose = (chosen: string) =>
      setOfficeSettings(
        key === 'tags'
          ? { tags: chosen === 'on' }
          : ({ [key]: chosen } as Pick<OfficeSettings, typeof key>),
      );
    return (
      <div key={key} className="office-settings-row">
        <span>{label}</span>
        <Segmented<string> label={label} options={choices} value={value} onChange={choose} />
        {'hint' in setting && <p className="office-settings-hint">{setting.hint}</p>}
      </div>
    );
  });
}

/**
 * Edits the daily limit as free text and saves on Enter or on leaving the field. The text may be
 * unfinished while the user types, so it is kept apart from the stored limit and checked only when
 * saving.
 */
function DailyLimit({ company }: { company: HqCompany }) {
  // A missing limit and 0 both mean no limit: the field is then empty and the button to remove it
  // is hidden.
  const limit = company.dailyBudgetUsd || 0;
  const stored = limit > 0 ? String(limit) : '';
  const [text, setText] = useState(stored);
  // The stored limit that the text was last based on. Comparing with it tells a change of the
  // company from the user's own typing.
  const [known, setKnown] = useState(stored);
  // When the stored limit changes, say from 10 to 12.5, the field takes the new value and drops
  // what was typed. Setting the state while rendering makes React render again before anything is
  // shown; known has to be updated too, or the condition would stay true and the rendering would
  // never settle.
  if (known !== stored) {
    setKnown(stored);
    setText(stored);
  }
  function save() {
    const usd = Number(text);
    // Written as a negation so that NaN is turned down along with 0 and negative numbers; the
    // field then returns to the stored limit. An unchanged amount is not sent, which matters
    // because Enter followed by leaving the field runs this twice.
    if (!(usd > 0)) setText(stored);
    else if (usd !== limit) hqActions.setCompanyBudget(usd);
  }
  return (
    <section aria-label="Daily spending limit">
      <h3>Daily spending limit</h3>
      <div className="office-settings-limit">
        <span className="office-settings-money">
          <TextField
            label="Daily spending limit for the whole company, in dollars"
            labelHidden
            type="number"
            min={0}
            step={1}
            inputMode="decimal"
            placeholder="No limit"
            value={text}
            onChange={setText}
            onBlur={save}
            onKeyDown={({ key }) => key === 'Enter' && save()}
          />
        </span>
        {limit > 0 && (
          <Button
            onClick={() => {
              // Empties the field at once, without waiting for the company to come back with the
              // new limit.
              setText('');
              hqActions.setCompanyBudget(0);
            }}
          >
            Remove limit
          </Button>
        )}
      </div>
      <p className="office-settings-hint">
        Every project and room together, each day. You are told at 80%; at the limit work waits for
        tomorrow. Projects keep their own limits too.
      </p>
    </section>
  );
}

/**
 * Asks before it resets the company. After Cancel the first button is drawn anew and takes the
 * focus, which would otherwise be lost with the removed Cancel button; on first opening it leaves
 * the focus alone.
 */
function StartOver({ onDone }: { onDone: () => void }) {
  /** Missing until the user has begun, "idle" when they have thought better of it. */
  const [state, setState] = useState<
    'idle' | 'asking' | 'working' | { readonly error: string } | undefined
  >();
  // While the reset runs, Cancel is disabled, so the user cannot return to the first button as if
  // nothing had been started.
  const isWorking = state === 'working';

  // Runs the reset and closes the popover when it succeeds. On failure the error replaces
  // "working", which keeps the question open with its reason and enables Cancel again; a new
  // attempt clears the old error.
  async function reset() {
    setState('working');
    const answer = await hqActions.resetCompany();
    if (answer.success) onDone();
    else setState({ error: answer.error || 'Could not reset Agents.' });
  }
  return (
    <section aria-label="Start over">
      <h3>Start over</h3>
      {!state || state === 'idle' ? (
        <Button kind="danger" autoFocus={state === 'idle'} onClick={() => setState('asking')}>
          Reset Agents…
        </Button>
      ) : (
        <>
          <p>
            Stops all work and removes everyone, every room, ticket, inbox item and the log. Work
            not yet approved — the hq/ branches in your projects — is deleted. Your projects
            themselves are not touched, and the old company's folder is kept aside on disk.
          </p>
          {typeof state === 'object' && (
            <p role="alert" className="tone" data-tone="danger">
              {state.error}
            </p>
          )}
          <div className="actions">
            <Button autoFocus disabled={isWorking} onClick={() => setState('idle')}>
              Cancel
            </Button>
            <Button kind="danger" busy={isWorking && 'Resetting…'} onClick={reset}>
              Reset everything
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
