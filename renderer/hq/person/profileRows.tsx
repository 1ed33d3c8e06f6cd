/*
 * Renders two rows of an agent's profile: a picker for the project the agent is bound to, and a
 * segmented control for its mode. Neither row keeps a copy of the value. A choice goes out through
 * hqActions, and the shown value changes once new props arrive. Both rows compare the choice with
 * the present value first, so picking the same one again sends nothing.
 */
import type { HqCompany, StaffAgent } from '@brenvik/shared-types';
import { Picker, type PickerOption } from '../../app/controls/Picker';
import { Segmented } from '../../app/controls/Segmented';
import { roomColor } from '../settings/finishes';
import { hqActions } from '../store/hqActions';
import { boundHomeProject } from '../store/hqState';

/**
 * WorksOnRow falls back to this same value when the agent has no home, which is what marks the
 * lounge as selected. The two must change together.
 */
const LOUNGE: PickerOption = { value: '', label: 'Lounge', note: 'Company staff', icon: 'cup' };

interface WorksOnRowProps {
  agent: StaffAgent;
  company: HqCompany;
  /** The project for which the agent works for a while. */
  visiting: string | undefined;
}

/** The project to which the agent belongs. Those in the lounge are sent where there is work. */
export function WorksOnRow({ agent, company, visiting }: WorksOnRowProps) {
  const { grants } = company;
  const home = boundHomeProject(agent, company);
  // Colours follow the order in which projects were granted, while the options keep the order of
  // the company's list. With grants made at 30, 10 and 20, the first option takes room index 2.
  // Sorting a copy leaves the company's array alone, and indexOf still finds each grant because
  // the copy holds the same objects.
  const rooms = grants.toSorted((a, b) => a.grantedAt - b.grantedAt);
  const nameOf = (projectId: string) =>
    grants.find((grant) => grant.projectId === projectId)?.name ?? 'a project';
  return (
    <div className="agent-row">
      <span>Works on</span>
      <div>
        <Picker
          label={`Where ${agent.name} works`}
          options={[
            LOUNGE,
            ...grants.map((grant) => ({
              value: grant.projectId,
              label: grant.name,
              note: 'Only this project',
              color: roomColor(rooms.indexOf(grant)),
            })),
          ]}
          value={home ?? ''}
          onChange={(projectId) => {
            // The lounge is sent as null, which unbinds the agent instead of naming a project.
            if (projectId !== (home ?? '')) hqActions.bindAgent(agent.id, projectId || null);
          }}
        />
        <p className="label">
          {home
            ? `Waits in ${nameOf(home)}'s room, remembers what they did there, and is never sent elsewhere.`
            : visiting
              ? `At ${nameOf(visiting)} for a piece of work now — back to the lounge when it is done.`
              : 'A lead or the assistant sends them to a project when there is work.'}
        </p>
      </div>
    </div>
  );
}

type Mode = StaffAgent['mode'];
/**
 * The satisfies clause rejects a value that is no mode, but it does not notice a mode that is left
 * out here.
 */
const AGENT_MODE_CHOICES = [
  { value: 'plan', label: 'Plan' },
  { value: 'ask', label: 'Ask' },
  { value: 'edit', label: 'Edit' },
] as const satisfies readonly { value: Mode; label: string }[];

/**
 * Being a full Record, this table and the next one stop compiling when a mode is added without a
 * hint.
 */
const STAFF_HINTS: Readonly<Record<Mode, string>> = {
  plan: 'Reads and reports. Never changes code.',
  ask: 'Asks you before each change, then makes it.',
  edit: 'Makes the changes, then brings you the result to approve.',
};
const ASSISTANT_HINTS: Readonly<Record<Mode, string>> = {
  plan: 'Answers, writes plans and reports, sends work to teams. Never hires.',
  ask: 'Also builds teams — each hire waits for your OK. Never changes code.',
  edit: 'Also builds teams and hires at once. Never changes code.',
};
const modeHint = ({ position, mode }: StaffAgent) =>
  (position === 'assistant' ? ASSISTANT_HINTS : STAFF_HINTS)[mode];

export const ModeRow = ({ agent }: { agent: StaffAgent }) => (
  <div className="agent-row">
    <span>Can</span>
    <div>
      <Segmented
        label={`What ${agent.name} may do`}
        options={AGENT_MODE_CHOICES}
        value={agent.mode}
        onChange={(mode) => {
          // The whole agent is sent with its mode replaced, so the other fields are those of the
          // last render.
          if (mode !== agent.mode) hqActions.updateAgent({ ...agent, mode });
        }}
      />
      <p className="label">{modeHint(agent)}</p>
    </div>
  </div>
);
