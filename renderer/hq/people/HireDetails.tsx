/*
 * Edits the facts of a hire: name, title, place of work, and either a line of work or a
 * developer's area, focus and stack. The form belongs to the parent; every edit hands a whole new
 * form to onChange, either by spreading the changed facts over the current one or through
 * withTrack and withStack. The fields on show follow from the form: the project notes need a home
 * among the grants, the line of work needs a specialist, and the technical choices need a
 * developer.
 */
import {
  DEVELOPER_AREAS,
  DEVELOPER_TRACKS,
  nameTaken,
  type ProjectGrant,
  suggestName,
} from '@brenvik/shared-types';
import type { ReactNode } from 'react';
import { Button } from '../../app/controls/Button';
import { Segmented } from '../../app/controls/Segmented';
import { TextArea } from '../../app/controls/TextArea';
import { TextField } from '../../app/controls/TextField';
import { ChoiceGroup } from '../controls/ChoiceGroup';
import './HireDetails.css';
import {
  type HireForm,
  isDeveloper,
  isSpecialist,
  specialtyOfHire,
  stackOfHire,
  withStack,
  withTrack,
} from './hireForm';

interface HireDetailsProps {
  form: HireForm;
  onChange: (form: HireForm) => void;
  /**
   * Decides the error under the name, and goes to suggestName together with the current name.
   */
  takenNames: readonly string[];
  /**
   * When this is empty the choice of a place is left out, since the lounge would be the only one.
   */
  grants: readonly ProjectGrant[];
}

/**
 * The lounge is undefined in the form but '' in the choice group, which marks the chosen place by
 * its string. The value is translated both ways: a missing home becomes '' for display, and a
 * chosen '' becomes undefined again.
 */
export function HireDetails({ form, onChange, takenNames, grants }: HireDetailsProps) {
  const { name, home } = form;
  // Spreads over the form of this render, so facts that change together must go into one call: a
  // second call would start from the same old form and undo the first.
  const change = (facts: Partial<HireForm>) => onChange({ ...form, ...facts });
  // Undefined for the lounge, and also for a home that is not among the grants. The notes field is
  // then hidden, but its text stays in the form and shows again when a project is chosen.
  const project = grants.find(({ projectId }) => projectId === home);
  // Only for the error message: 'Maya Tide' gives 'Maya'. Without the trim, a leading space would
  // make the first part an empty string.
  const [firstName] = name.trim().split(/\s+/);
  return (
    <>
      <div className="hire-name">
        <TextField
          label="Name"
          placeholder="A first name"
          autoFocus
          value={name}
          onChange={(text) => change({ name: text })}
          error={
            nameTaken(name, takenNames) &&
            `Someone called ${firstName} already works here — pick another name, so everyone knows who is meant.`
          }
        />
        <Button
          title="Suggest another name"
          onClick={() => change({ name: suggestName(takenNames, name) })}
        >
          Another
        </Button>
      </div>
      <TextField
        label="Title"
        placeholder={isSpecialist(form) ? 'e.g. News editor' : 'One line — what they do'}
        value={form.title}
        onChange={(title) => change({ title })}
      />
      {grants.length > 0 && (
        <Labelled
          label="Where they work"
          hint={
            project
              ? 'They work on this project until it closes, learning it as they go — then wait in the lounge for the next one. You or the assistant can move them sooner.'
              : 'They wait in the lounge until you or the assistant put them on a project.'
          }
        >
          <ChoiceGroup
            label="Where they work"
            className="hire-places"
            choices={[
              { value: '', content: 'Lounge — not on a project yet' },
              ...grants.map((grant) => ({ value: grant.projectId, content: grant.name })),
            ]}
            value={home ?? ''}
            onChange={(projectId) => change({ home: projectId || undefined })}
          />
        </Labelled>
      )}
      {project && (
        <TextArea
          label={`What they should know about ${project.name}`}
          rows={3}
          placeholder="The product, who uses it, the parts they own, conventions the code does not show… (optional)"
          value={form.knowledge}
          onChange={(knowledge) => change({ knowledge })}
          hint="Added to their instructions on every run there, along with the project's memory."
        />
      )}
      {isSpecialist(form) && (
        <TextField
          label="Line of work"
          placeholder="Video editing, news, ad agencies…"
          maxLength={60}
          value={form.work}
          onChange={(work) => change({ work })}
          hint="Not software: they work in a room of the company's own and send you a report each time."
        />
      )}
      {isDeveloper(form) && <DeveloperChoice form={form} onChange={onChange} />}
    </>
  );
}

/**
 * Narrows down in three levels: the area decides which tracks are on offer, and the track decides
 * the stacks. A level without a real choice is left out: the focus when the area has a single
 * track, the stack when the track has no stacks.
 */
function DeveloperChoice({ form, onChange }: Pick<HireDetailsProps, 'form' | 'onChange'>) {
  const { track, projectStacks, home } = form;
  // Picking another area takes the first entry of DEVELOPER_TRACKS in that area, so the order of
  // that list sets the focus a developer starts with.
  const tracks = DEVELOPER_TRACKS.filter(({ area }) => area === track.area);
  // The middle part is falsy without a home or without known stacks. It is filtered out before the
  // parts are joined, so the line then has two parts instead of three and no stray 'false' in it.
  const hint = [
    `${specialtyOfHire(form).title}: their instructions and skill packs are about exactly this.`,
    home &&
      projectStacks.length > 0 &&
      'Marked “in project”: what the project they join is built with.',
    'Need two areas on a project? Hire two people.',
  ];
  return (
    <>
      <Labelled label="Area">
        <Segmented
          label="Area"
          options={DEVELOPER_AREAS.map(({ id, label }) => ({ value: id, label }))}
          value={track.area}
          onChange={(area) =>
            onChange(
              withTrack(
                form,
                DEVELOPER_TRACKS.find((other) => other.area === area),
              ),
            )
          }
        />
      </Labelled>
      {tracks.length > 1 && (
        <Labelled label="Focus — what they build within it">
          <Segmented
            label="Focus"
            options={tracks.map(({ id, label }) => ({ value: id, label }))}
            value={track.id}
            onChange={(chosen) =>
              onChange(
                withTrack(
                  form,
                  tracks.find(({ id }) => id === chosen),
                ),
              )
            }
          />
        </Labelled>
      )}
      {track.stacks && (
        <Labelled label="Stack">
          <Segmented
            label="Stack"
            options={track.stacks.map(({ id, label }) => ({
              value: id,
              label: projectStacks.includes(id) ? `${label} · in project` : label,
            }))}
            value={stackOfHire(form)?.id}
            onChange={(stack) => onChange(withStack(form, stack))}
          />
        </Labelled>
      )}
      <p className="hire-hint">{hint.filter(Boolean).join(' ')}</p>
    </>
  );
}

/** The name and the hint of a group of buttons, which has its own name for assistive technology. */
const Labelled = (props: { label: string; hint?: string; children: ReactNode }) => (
  <div className="hire-labelled">
    <span aria-hidden="true">{props.label}</span>
    {props.children}
    {props.hint && <small>{props.hint}</small>}
  </div>
);
