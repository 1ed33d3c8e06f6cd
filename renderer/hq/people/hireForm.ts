import {
  type AgentAppearance,
  type AgentModelRef,
  DEVELOPER_TRACKS,
  type DeveloperStack,
  type DeveloperTrack,
  defaultSkills,
  HIRE_ROLES,
  type HireRole,
  hiredAgent,
  nameTaken,
  type StaffAgent,
  suggestName,
} from '@brenvik/shared-types';
import { CHARACTER_IDS } from './agentLook';
import type { ModelChain } from './modelChain';

/** What the user has entered about a new person. */
export interface HireForm {
  readonly role: HireRole;
  readonly name: string;
  readonly title: string;
  /** The line of work of a specialist. */
  readonly work: string;
  readonly instructions: string;
  readonly track: DeveloperTrack;
  /** The stacks with which the chosen project is built. */
  readonly projectStacks: readonly string[];
  readonly chosenStack?: string;
  /** Missing: the default skills of the role. */
  readonly skills?: readonly string[];
  /** Missing: a model that suits the role. */
  readonly models?: ModelChain;
  readonly mode: StaffAgent['mode'];
  readonly shell: boolean;
  /** In dollars for each run. Empty for no limit. */
  readonly budget: string;
  readonly look: AgentAppearance;
  /** A project's id. Missing: the lounge. */
  readonly home?: string;
  readonly knowledge: string;
}

const [FIRST_TRACK] = DEVELOPER_TRACKS as readonly [DeveloperTrack, ...DeveloperTrack[]];
const FIRST_ROLE = HIRE_ROLES.find(({ id }) => id === 'developer') as HireRole;
const TRACKS_AND_STACKS = DEVELOPER_TRACKS.flatMap((track) => [track, ...(track.stacks ?? [])]);
const TRACK_TITLES = new Set(['', ...TRACKS_AND_STACKS.map(({ title }) => title)]);
const TRACK_INSTRUCTIONS = new Set(['', ...TRACKS_AND_STACKS.map((row) => row.instructions)]);

const roleFields = (role: HireRole) => ({
  role,
  title: role.title,
  work: role.skill ?? '',
  instructions: role.instructions,
  mode: role.mode,
  shell: role.shell,
  skills: undefined,
});

export const newHireForm = (takenNames: readonly string[], home?: string): HireForm => ({
  ...roleFields(FIRST_ROLE),
  name: suggestName(takenNames),
  track: FIRST_TRACK,
  projectStacks: [],
  budget: '',
  look: { character: CHARACTER_IDS[0] ?? '', colors: {}, accessory: 'none' },
  home,
  knowledge: '',
});

export const isDeveloper = ({ role }: HireForm) => role.position === 'developer';
export const isSpecialist = ({ role }: HireForm) => role.position === 'specialist';

/** Of the track that has stacks: the chosen one, else the one that the project uses, else the first. */
export function stackOfHire(form: HireForm): DeveloperStack | undefined {
  const { track, chosenStack, projectStacks } = form;
  return (
    track.stacks?.find(({ id }) => id === chosenStack) ??
    track.stacks?.find(({ id }) => projectStacks.includes(id)) ??
    track.stacks?.[0]
  );
}
/** Decides a developer's title and instructions. */
export const specialtyOfHire = (form: HireForm) => stackOfHire(form) ?? form.track;

export const defaultInstructions = (form: HireForm) =>
  isDeveloper(form) ? specialtyOfHire(form).instructions : form.role.instructions;

/** A developer's title and instructions follow the area, unless the user has written their own. */
function followTrack(form: HireForm): HireForm {
  if (!isDeveloper(form)) return form;
  const { title, instructions } = specialtyOfHire(form);
  return {
    ...form,
    title: TRACK_TITLES.has(form.title) ? title : form.title,
    instructions: TRACK_INSTRUCTIONS.has(form.instructions) ? instructions : form.instructions,
  };
}

export const withRole = (form: HireForm, role: HireRole) =>
  followTrack({ ...form, ...roleFields(role) });

export const withTrack = (form: HireForm, track: DeveloperTrack | undefined) =>
  track ? followTrack({ ...form, track, chosenStack: undefined, skills: undefined }) : form;

export const withStack = (form: HireForm, chosenStack: string) =>
  followTrack({ ...form, chosenStack });

export const withProjectStacks = (form: HireForm, projectStacks: readonly string[]) =>
  followTrack({ ...form, projectStacks });

/** Why the details are not complete. */
export function detailsProblem(form: HireForm, takenNames: readonly string[]): string | undefined {
  if (!form.name.trim()) return 'Give them a name.';
  if (nameTaken(form.name, takenNames)) return 'That name is taken.';
  if (isSpecialist(form) && !form.work.trim()) return 'Say their line of work.';
  return undefined;
}

/** The complete record of the new person. */
export function agentOfHire(
  form: HireForm,
  models: readonly [AgentModelRef, ...AgentModelRef[]],
  now: number,
): StaffAgent {
  const { role, look, home, budget, ...words } = form;
  return hiredAgent(
    role,
    {
      ...words,
      models,
      skill: form.work,
      stack: stackOfHire(form)?.id,
      perRunUsd: Number.parseFloat(budget) || undefined,
      appearance: look,
      homeProject: home,
    },
    now,
  );
}

const NOBODY: readonly [AgentModelRef] = [{ provider: '', model: '' }];
export const defaultSkillsOf = (form: HireForm) => defaultSkills(agentOfHire(form, NOBODY, 0));
