/*
 * Lists the built-in skills and those the company added, each with a switch, and keeps the agent's
 * choice as a list of ids owned by the parent. Switching, adding and removing all send a whole new
 * list through `onChange`. Adding and removing also go to the host, after which the custom skills
 * are loaded again. `latest` ties the two together, so that an answer arriving late builds on the
 * current choice.
 */
import { type CustomSkill, SKILL_CATALOG } from '@brenvik/shared-types';
import { useEffect, useId, useRef, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { IconButton } from '../../app/controls/IconButton';
import { Switch } from '../../app/controls/Switch';
import { AddSkillPanel } from './AddSkillPanel';
import './SkillsPicker.css';
import { type SkillUsage, shortSha, useCustomSkills } from './useSkills';

interface SkillsPickerProps {
  /** Skill ids. */
  value: readonly string[];
  /** Gets the whole new list. */
  onChange: (skills: readonly string[]) => void;
  /** Recommended for the role. */
  defaults: readonly string[];
  usage?: SkillUsage;
}

interface SkillEntry {
  readonly id: string;
  readonly name: string;
  readonly when: string;
  readonly maker: string;
  /** Set for what the company has added itself. */
  readonly custom?: CustomSkill;
}

/**
 * The maker is the part of `by` before the first ' · ', so 'x · y' gives 'x' and a text without
 * that separator stays whole.
 */
const BUILT_IN = SKILL_CATALOG.map(
  ({ id, name, when, by }): SkillEntry => ({ id, name, when, maker: by.split(' · ')[0] ?? by }),
);

export function SkillsPicker({ value, onChange, defaults, usage }: SkillsPickerProps) {
  const { skills, reload } = useCustomSkills();
  const [error, setError] = useState('');
  const entries = [
    ...BUILT_IN,
    ...skills.map((custom) => ({ ...custom, maker: custom.source.repo, custom })),
  ];
  // `defaults` only decides the section; whether a skill is on comes from `value`.
  const forRole = entries.filter(({ id }) => defaults.includes(id));
  const others = entries.filter(({ id }) => !defaults.includes(id));
  // The host takes a while to add and remove skills, and the user goes on choosing.
  const latest = useRef(value);
  useEffect(() => {
    latest.current = value;
  });
  // Reads the ref, not the `value` of the render that started the wait: if a, b becomes a, b, c
  // while a is being removed, the result is b, c and the new choice survives.
  const without = (id: string) => latest.current.filter((other) => other !== id);

  async function removeFromCompany({ id, name }: SkillEntry) {
    const answer = await ask(bridge.hq?.removeSkill?.(id), `Could not remove ${name}.`);
    setError(answer.success ? '' : answer.error);
    // Only a confirmed removal takes the id from the agent.
    if (answer.success) onChange(without(id));
    // Runs after a failure too, so the rows show what the host has now.
    reload();
  }
  // An empty group gives false, which React draws as nothing.
  const group = (title: string, rows: readonly SkillEntry[]) =>
    rows.length > 0 && (
      <section>
        <h4 className="label">{title}</h4>
        {rows.map((entry) => (
          <SkillRow
            key={entry.id}
            entry={entry}
            isOn={value.includes(entry.id)}
            usage={usage}
            onToggle={(isOn) =>
              onChange(isOn ? [...without(entry.id), entry.id] : without(entry.id))
            }
            onRemove={() => removeFromCompany(entry)}
          />
        ))}
      </section>
    );

  return (
    <div className="skills-picker">
      <p className="faint">
        Packs they read when the work calls for it. They ship with Brenvik — nothing is installed —
        and are offered only where a project uses what they are about.
      </p>
      {group('For this role', forRole)}
      {group(forRole.length > 0 ? 'More skills' : 'Skills', others)}
      {error && (
        <p role="alert" className="tone" data-tone="danger">
          {error}
        </p>
      )}
      <AddSkillPanel
        updates={skills}
        onAdded={(id) => {
          reload();
          // An update of a skill that is already on must not list it twice: charts, a becomes a,
          // charts.
          onChange([...without(id), id]);
        }}
      />
    </div>
  );
}

interface SkillRowProps {
  entry: SkillEntry;
  isOn: boolean;
  usage: SkillUsage | undefined;
  onToggle: (isOn: boolean) => void;
  onRemove: () => void;
}

function SkillRow({ entry, isOn, usage, onToggle, onRemove }: SkillRowProps) {
  const { id, name, when, maker, custom } = entry;
  const switchId = useId();
  // A skill that is off, or no usage at all, gives no note.
  const note = isOn && usage?.length ? usageNote(usage, id, Boolean(custom)) : '';
  return (
    <div className="skill-row">
      <Switch
        id={switchId}
        label={`${name}: ${isOn ? 'on' : 'off'}`}
        checked={isOn}
        onChange={onToggle}
      />
      <label htmlFor={switchId} title={when}>
        <strong>{name}</strong>
        <small>{when}</small>
        {note && <small className="skill-note">{note}</small>}
      </label>
      <span className="skill-maker cut" title={custom && sourceTip(custom)}>
        {maker}
      </span>
      {custom && (
        <IconButton
          icon="close"
          label={`Remove ${name} from the company`}
          tip="Remove from the company"
          small
          onClick={onRemove}
        />
      )}
    </div>
  );
}

function usageNote(usage: SkillUsage, id: string, isCustom: boolean): string {
  const projects = usage.filter(({ used }) => used.includes(id)).map(({ name }) => name);
  if (projects.length > 0) return `Used in ${projects.join(', ')}`;
  // A custom skill that no project uses stays without a note; a built-in one says so.
  return isCustom ? '' : 'Their projects do not use this yet';
}

const sourceTip = ({ source, license }: CustomSkill) =>
  `${source.repo} @ ${shortSha(source.sha)}${license ? '' : ' · no licence stated'}`;
