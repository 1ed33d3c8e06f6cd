/*
 * Edits the list of standing duties of a project's team. The list belongs to the parent: a row
 * reports its changed duty, the editor builds a new list around it and hands the whole list up,
 * and the change shows once the parent passes it back. Nothing is kept in local state, so an
 * unhandled change simply does not appear.
 */
import {
  DUTY_LABELS,
  DUTY_WHEN_LABELS,
  type DutyKind,
  type DutyWhen,
  dutyAssignees,
  proposeDuties,
  type StaffAgent,
  type StandingDuty,
} from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { Select } from '../../app/controls/Select';
import { Switch } from '../../app/controls/Switch';
import { TextField } from '../../app/controls/TextField';
import './DutiesEditor.css';

interface DutiesEditorProps {
  duties: readonly StandingDuty[];
  /** Gets the whole new list. */
  onChange: (duties: readonly StandingDuty[]) => void;
  members: readonly StaffAgent[];
  /**
   * Only passed on when a set of duties is proposed.
   */
  hasTests: boolean;
}

/**
 * The options appear in the order of the keys in the label record. The cast is needed because
 * Object.keys is typed as plain strings.
 */
const optionsOf = <Id extends string>(labels: Readonly<Record<Id, string>>) =>
  (Object.keys(labels) as Id[]).map((value) => ({ value, label: labels[value] }));
const KINDS = optionsOf<DutyKind>(DUTY_LABELS);
const TIMES = optionsOf<DutyWhen>(DUTY_WHEN_LABELS);

/**
 * The id is made from the current time in base 36, so it needs something more when several duties
 * are made at once.
 */
const newId = () => `duty-${Date.now().toString(36)}`;

/** What the team of a project does again and again without being asked. */
export function DutiesEditor({ duties, onChange, members, hasTests }: DutiesEditorProps) {
  // A new duty starts switched on and without who or brief, so it is open to anyone who fits.
  const addDuty = () =>
    onChange([...duties, { id: newId(), kind: 'inspect', when: 'change', on: true }]);
  const suggest = () => {
    // One id is taken for the whole set and numbered from 1, which keeps duties made in the same
    // millisecond apart.
    const id = newId();
    // This replaces the list instead of adding to it; the button is offered only while the list is
    // empty and the team has members.
    onChange(proposeDuties(members, hasTests, (index) => `${id}-${index + 1}`));
  };
  // Rows find their duty by reference, not by id, so a changed duty has to be a new object put in
  // the place of the old one. The others keep their identity and their order.
  return (
    <div className="duties">
      <p className="faint">
        What the team keeps doing without being asked. What they find goes to the lead: a bug
        becomes a ticket (its fix comes to you to apply), ideas come to you as a suggestions report.
      </p>
      {duties.length === 0 && <p>No standing duties — the team works only on tickets.</p>}
      {duties.map((duty) => (
        <DutyRow
          key={duty.id}
          duty={duty}
          members={members}
          onChange={(next) => onChange(duties.map((other) => (other === duty ? next : other)))}
          onRemove={() => onChange(duties.filter((other) => other !== duty))}
        />
      ))}
      <div className="duties-buttons">
        <Button icon="plus" onClick={addDuty}>
          Add a duty
        </Button>
        {duties.length === 0 && members.length > 0 && (
          <Button onClick={suggest}>Suggest a set</Button>
        )}
      </div>
    </div>
  );
}

interface DutyRowProps {
  duty: StandingDuty;
  members: readonly StaffAgent[];
  onChange: (duty: StandingDuty) => void;
  onRemove: () => void;
}

function DutyRow({ duty, members, onChange, onRemove }: DutyRowProps) {
  const { kind, when, on, brief = '', who } = duty;
  // Who would take it without a choice.
  const fitting = dutyAssignees({ kind }, members).map(({ name }) => name);
  // The select shows one person, so only the first of who is read, and a choice replaces the whole
  // list. An empty string stands for no choice.
  const [chosen = ''] = who ?? [];
  // Somebody chosen who has since left gets an option of their own below; without it the select
  // would hold a value that none of its options has.
  const isGone = chosen !== '' && !members.some(({ id }) => id === chosen);

  // What is empty is left out, so that the record only says what the user has chosen.
  function choose(id: string) {
    // Taking the key out matters: spreading the duty and choosing nobody would otherwise leave the
    // old name in place.
    const { who: _before, ...rest } = duty;
    onChange(id ? { ...rest, who: [id] } : rest);
  }
  function describe(text: string) {
    // Clearing the field removes the brief altogether instead of storing an empty one.
    const { brief: _before, ...rest } = duty;
    onChange(text ? { ...rest, brief: text } : rest);
  }
  // The controls spread the old duty into the new one, so changing the kind or the time keeps the
  // chosen person and the brief. React leaves out an attribute that is undefined, so data-off
  // exists only while the duty is switched off.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would want a legend
    <div role="group" aria-label={DUTY_LABELS[kind]} className="duty" data-off={!on || undefined}>
      <Switch label="On" checked={on} onChange={(next) => onChange({ ...duty, on: next })} />
      <Select
        label="What"
        labelHidden
        options={KINDS}
        value={kind}
        onChange={(next) => onChange({ ...duty, kind: next })}
      />
      <Select
        label="When"
        labelHidden
        options={TIMES}
        value={when}
        onChange={(next) => onChange({ ...duty, when: next })}
      />
      <IconButton icon="close" label="Remove duty" tip="Remove" small onClick={onRemove} />
      <Select
        label="Who"
        labelHidden
        className="duty-who"
        options={[
          {
            value: '',
            label: fitting.length ? `Anyone who fits (${fitting.join(', ')})` : 'Anyone who fits',
          },
          ...members.map(({ id, name }) => ({ value: id, label: name })),
          ...(isGone ? [{ value: chosen, label: 'Someone who left the team' }] : []),
        ]}
        value={chosen}
        onChange={choose}
      />
      <TextField
        label="Brief"
        labelHidden
        maxLength={160}
        placeholder={
          kind === 'custom' ? 'What should they do?' : 'Narrow it (optional) — e.g. only checkout'
        }
        value={brief}
        onChange={describe}
      />
    </div>
  );
}
