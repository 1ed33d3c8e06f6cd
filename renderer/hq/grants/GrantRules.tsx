/*
 * Draws the rules of a project or room and reports each change to the dialog as a partial form,
 * keeping no form state of its own. The kind decides which settings appear, and some of them
 * depend also on whether the grant is new, whether a folder is known, or who is on the team. The
 * same props object is handed whole to the smaller parts, so a value needed there has only to be
 * added to the props once.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { type ReactNode, useId } from 'react';
import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import { Segmented } from '../../app/controls/Segmented';
import { Select } from '../../app/controls/Select';
import { Switch } from '../../app/controls/Switch';
import { TextArea } from '../../app/controls/TextArea';
import { TextField } from '../../app/controls/TextField';
import { priceTyped } from '../controls/priceTyped';
import { scopeLabels } from '../store/stages';
import { type GrantForm, type GrantKind, MAX_PURPOSE, readLimit } from './grantForm';
import { partialSandboxText } from './partialSandboxText';
import { ROOM_SCOPE_HINTS, type RoomPreset, SCOPE_HINTS, teamSentence } from './presets';
import { RoomFolders } from './RoomFolders';
import { scopeLimitNotes } from './scopeLimitNotes';
import { useBranchNames } from './useBranches';
import type { Description } from './useDescription';

interface GrantRulesProps {
  /**
   * The stored values with the unsaved edits already laid over them.
   */
  form: GrantForm;
  /**
   * Takes only the fields that changed. The dialog merges them into the edits of the current kind.
   */
  onChange: (facts: Partial<GrantForm>) => void;
  kind: GrantKind;
  isNew: boolean;
  /** Missing for a new project or room. */
  projectId: string | undefined;
  /** Of a code project. Missing until one is chosen. */
  folder: string | undefined;
  /**
   * The team as it would be after saving, so the notes on scope follow moves that are not saved
   * yet.
   */
  team: readonly StaffAgent[];
  /** Those of the team whose tool cannot hide credentials from its commands. */
  limited: readonly StaffAgent[];
  /**
   * Found by the name of the room, so it can come and go while the name is typed.
   */
  preset: RoomPreset | undefined;
  description: Description;
  /** In dollars. */
  storedLimit: number | undefined;
  focusLimit: boolean;
  /**
   * Already resolved by the dialog: the edit if there is one, then the stored or default branch.
   */
  startBranches: string;
  defaultBranch: string | undefined;
  /** The company hires for new projects without being asked. */
  staffsItself: boolean;
  /**
   * Counts only for a new grant, and only while the company does not staff by itself.
   */
  isStaffing: boolean;
  onStaffing: (isOn: boolean) => void;
}

/**
 * A room gets web access and folders; a project gets its purpose, start branch, package installs
 * and, if its team calls for it, the sandbox switch. The purpose waits for a folder, because there
 * is no README to read without one. Its field is locked during the reading, so that the answer
 * cannot overwrite words typed meanwhile, and the suggestion is offered only while the field is
 * blank.
 */
export function GrantRules(props: GrantRulesProps) {
  const { form, onChange, kind, isNew, folder, team, limited, description } = props;
  const isRoom = kind === 'space';
  // Depends on both team and scope, so it is worked out anew on each render. The texts serve as
  // keys in the list below and must differ from one another.
  const notes = isRoom ? [] : scopeLimitNotes(team, form.scope);
  // The labels differ between rooms and projects, but the values behind them are the same three.
  const labels = scopeLabels(isRoom);
  return (
    <>
      {!isRoom && folder && (
        <section className="grant-section">
          <TextArea
            label="What it is"
            rows={2}
            maxLength={MAX_PURPOSE}
            disabled={description.isReading}
            placeholder={
              description.isReading
                ? 'Reading the README…'
                : 'A notes app for small teams, on the web'
            }
            value={form.purpose}
            onChange={(purpose) => onChange({ purpose })}
            hint="A line or two on what the project is. Research never sees the code — this is all it is shown of the project."
          />
          {!form.purpose.trim() && !description.isReading && (
            <Button small icon="star" onClick={description.describe}>
              Suggest from the README
            </Button>
          )}
          {description.error && (
            <p role="alert" className="tone" data-tone="danger">
              {description.error}
            </p>
          )}
        </section>
      )}
      <section className="grant-section">
        <h3>What agents may do here</h3>
        <p className="grant-hint">
          A limit for everyone on this project — nobody does more than this, whatever their role.
        </p>
        <Segmented
          label="What agents may do here"
          options={(['read', 'propose', 'run'] as const).map((scope) => ({
            value: scope,
            label: labels[scope],
          }))}
          value={form.scope}
          onChange={(scope) => onChange({ scope })}
        />
        <p className="grant-hint">{(isRoom ? ROOM_SCOPE_HINTS : SCOPE_HINTS)[form.scope]}</p>
        {notes.length > 0 && (
          <Notice>
            {notes.map((note) => (
              <span key={note}>{note}</span>
            ))}
          </Notice>
        )}
      </section>
      {isNew && <Staffing {...props} />}
      {isRoom && (
        <>
          <SwitchRow
            title="Can use the web"
            checked={form.web}
            onChange={(web) => onChange({ web })}
          >
            Search and read pages — news, research. While on, nothing outside this room's folder is
            readable to them; put files they need in it.
          </SwitchRow>
          <RoomFolders
            projectId={props.projectId}
            folders={form.folders}
            hasWeb={form.web}
            onChange={(folders) => onChange({ folders })}
          />
        </>
      )}
      <div className="grant-limits">
        <LimitField {...props} />
        {!isRoom && <BranchField {...props} />}
      </div>
      {!isRoom && (
        <SwitchRow
          title="Let commands install packages"
          checked={form.installs}
          onChange={(installs) => onChange({ installs })}
        >
          Opens npm, PyPI and the other package registries, and GitHub's release downloads, to the
          team's commands. They take anyone's token, so a command talked into it by something it
          read could publish or push this project's code. Off: commands reach no internet and work
          with the dependencies the project already has.
        </SwitchRow>
      )}
      {!isRoom && limited.length > 0 && (
        <SwitchRow
          title={`Let ${limited.map(({ name }) => name).join(', ')} run commands`}
          checked={form.allowPartialSandbox}
          onChange={(allowPartialSandbox) => onChange({ allowPartialSandbox })}
        >
          {partialSandboxText(limited)}
        </SwitchRow>
      )}
    </>
  );
}

/**
 * Shown only while adding. It mirrors the conditions in the dialog's save(): if the company staffs
 * by itself, no request is sent from there, so a switch would change nothing and a sentence takes
 * its place.
 */
function Staffing({ kind, preset, staffsItself, isStaffing, onStaffing }: GrantRulesProps) {
  const isRoom = kind === 'space';
  if (staffsItself) {
    return (
      <p className="grant-hint">
        The assistant puts a team on it as soon as it is added — your company lets it staff new{' '}
        {isRoom ? 'rooms' : 'projects'} on its own.
      </p>
    );
  }
  // For a room, the text names the people of the preset if there is one, which are the same ones
  // that are requested after saving.
  return (
    <SwitchRow
      title={isRoom ? 'Have the assistant hire its people' : 'Have the assistant build the team'}
      checked={isStaffing}
      onChange={onStaffing}
    >
      {isRoom
        ? `${preset ? teamSentence(preset.team) : "Whoever the room's work needs"}, hired as soon as it is added. Off: the room starts empty and you hire for it yourself.`
        : 'A team lead reads the project and says who it needs; the assistant hires them and the lead briefs them. Off: it starts empty and you pick its team yourself.'}
    </SwitchRow>
  );
}

/**
 * The limit stays text while it is typed, because a half-typed price is not yet a number. Leaving
 * the field settles it: with 5 stored, 1.2.3 turns back into 5, and with nothing stored the field
 * is emptied. A readable text such as 7.5 is left alone.
 */
function LimitField({ form, onChange, storedLimit, focusLimit }: GrantRulesProps) {
  // The focus is taken when the field first appears. That is enough, because a dialog opened for
  // the budget starts on this tab.
  return (
    <TextField
      label="Daily spending limit ($)"
      inputMode="decimal"
      placeholder="No limit"
      autoFocus={focusLimit}
      value={form.limit}
      onChange={(text) => onChange({ limit: priceTyped(text) })}
      onBlur={() => {
        // A slip must not remove the limit.
        if (readLimit(form.limit) === undefined)
          onChange({ limit: storedLimit ? String(storedLimit) : '' });
      }}
    />
  );
}

function BranchField(props: GrantRulesProps) {
  // The fallback name is only a placeholder in the text field and is not saved by being shown.
  const { isNew, folder, startBranches, defaultBranch = 'main', onChange } = props;
  // The names are requested only while adding. A stored project passes no folder here.
  const names = useBranchNames(isNew ? folder : undefined);
  const change = (text: string) => onChange({ startBranches: text });
  // With no names to choose from, the branch can still be typed by hand.
  if (names.length === 0) {
    return (
      <TextField
        label="Agents start from"
        placeholder={defaultBranch}
        spellCheck={false}
        value={startBranches}
        onChange={change}
      />
    );
  }
  // With names at hand the branch is picked from them, which rules out a mistyped one.
  return (
    <Select
      label="Agents start from"
      options={names.map((name) => ({ value: name, label: name }))}
      value={names.find((name) => name === startBranches) ?? names[0] ?? ''}
      onChange={change}
    />
  );
}

interface SwitchRowProps {
  title: string;
  checked: boolean;
  onChange: (isOn: boolean) => void;
  /**
   * The explanation under the title, read out as the description of the switch.
   */
  children: ReactNode;
}

/**
 * The label is tied to the switch, so a click on the title or the explanation toggles it too. The
 * explanation has an id of its own, which lets a screen reader give it as a description apart from
 * the name.
 */
function SwitchRow({ title, checked, onChange, children }: SwitchRowProps) {
  // Several of these rows can be on the page at once, so each needs its own id; a shared one would
  // tie a label to the wrong switch.
  const id = useId();
  return (
    <div className="grant-switch">
      <Switch
        id={id}
        label={title}
        aria-describedby={`${id}-text`}
        checked={checked}
        onChange={onChange}
      />
      <label htmlFor={id}>
        {title}
        <small id={`${id}-text`}>{children}</small>
      </label>
    </div>
  );
}
