/*
 * Holds the templates from which new staff are hired, and turns a chosen template into an agent.
 * Two builders fill in the defaults: engineering roles copy theirs from the starter team, the
 * others share those of a specialist. `hiredAgent` then merges a template with the decisions in a
 * `Hire`. It gets the tools and the model requirements from `hireRights`, so both follow from the
 * same mode and shell choice. The templates are built once, when the module loads.
 */
import {
  type AgentAppearance,
  type AgentModelRef,
  DEVELOPER_TRACKS,
  type DeveloperTrack,
  ROLE_INSTRUCTIONS,
  type StaffAgent,
  type StaffPosition,
} from './hq-roles';
import { STARTER_SECURITY, STARTER_TEAM } from './hq-starter';

/**
 * The tier stays on the template. `hiredAgent` takes the concrete models from the hire.
 */
export type ModelTier = 'fast' | 'balanced' | 'max';

/** A template for new staff. Its id becomes the agent's `template`. */
export interface HireRole {
  readonly id: string;
  readonly group: 'engineering' | 'content' | 'research' | 'custom';
  readonly name: string;
  readonly line: string;
  readonly title: string;
  readonly position: StaffPosition;
  readonly department: string;
  readonly hue: number;
  readonly mode: StaffAgent['mode'];
  readonly shell: boolean;
  readonly tier: ModelTier;
  /** A specialist's line of work. */
  readonly skill?: string;
  readonly reviews?: true;
  readonly instructions: string;
}

/**
 * `satisfies` rejects an id that is not a group of `HireRole`, while `as const` keeps the literal
 * ids. It does not notice a group that has no entry here.
 */
export const HIRE_ROLE_GROUPS = [
  { id: 'engineering', title: "Engineering — works on a code project's tickets" },
  { id: 'content', title: 'Content & media — in a room of their own' },
  { id: 'research', title: 'Research & operations — in a room of their own' },
  { id: 'custom', title: 'Something else' },
] as const satisfies readonly { id: HireRole['group']; title: string }[];

type RoleWords = Pick<HireRole, 'id' | 'name' | 'line'> & Partial<HireRole>;

/**
 * The first track is the default for the developer role, so the order of `DEVELOPER_TRACKS`
 * matters. The cast promises a list that is not empty. With an empty one, building `HIRE_ROLES`
 * would throw at `WEB_TRACK.title`.
 */
const [WEB_TRACK] = DEVELOPER_TRACKS as readonly [DeveloperTrack, ...DeveloperTrack[]];

/** The position, the rights and the colour come from the starter team. */
function engineer(starter: StaffAgent | undefined, words: RoleWords): HireRole {
  // `words` is spread last and so wins over the starter, as with the developer's title. Without a
  // starter the role still gets values, with few rights: "plan" adds no editing tools, and the
  // shell is off.
  return {
    group: 'engineering',
    title: starter?.role ?? words.name,
    position: starter?.position ?? 'developer',
    department: starter?.department ?? 'engineering',
    hue: starter?.hue ?? 190,
    mode: starter?.mode ?? 'plan',
    shell: starter?.tools.includes('Bash') ?? false,
    tier: 'balanced',
    instructions: starter?.prompt ?? '',
    ...words,
  };
}

/**
 * There is no starter to copy from, so the type demands a title, a hue and instructions. A role
 * such as the video editor turns the shell on through `words`.
 */
const specialist = (
  words: RoleWords & Pick<HireRole, 'group' | 'title' | 'hue' | 'instructions'>,
): HireRole => ({
  position: 'specialist',
  department: 'operations',
  mode: 'edit',
  shell: false,
  tier: 'balanced',
  ...words,
});

/**
 * Undefined when no starter has this id. `engineer` then uses its fallbacks and does not fail.
 */
const starter = (id: string) => STARTER_TEAM.find((agent) => agent.id === id);

export const HIRE_ROLES: readonly HireRole[] = [
  engineer(starter('deniz'), {
    id: 'team-lead',
    name: 'Lead',
    line: 'Plans the work when it needs a plan, splits it, hands it to the right developer and signs it off.',
    tier: 'max',
  }),
  engineer(starter('kai'), {
    id: 'developer',
    name: 'Developer',
    line: "Builds the change and reviews a teammate's — in one area, with one focus.",
    title: WEB_TRACK.title,
    instructions: WEB_TRACK.instructions,
  }),
  engineer(starter('ines'), {
    id: 'qa',
    name: 'QA',
    line: 'Tries a change in the running app and decides whether it is ready.',
  }),
  engineer(STARTER_SECURITY, {
    id: 'security',
    name: 'Security',
    line: 'Audits the project for real vulnerabilities and writes up what to fix. Reads only.',
    tier: 'max',
  }),
  specialist({
    id: 'writer',
    group: 'content',
    name: 'Writer',
    line: 'Drafts posts, newsletters and copy in your voice, for you to edit.',
    title: 'Content writer',
    hue: 260,
    skill: 'content writing',
    instructions: ROLE_INSTRUCTIONS.writer,
  }),
  specialist({
    id: 'editor',
    group: 'content',
    name: 'Editor',
    line: 'Reads every draft in the room before it reaches you: fixes the small things, sends back the rest.',
    title: 'Editor',
    hue: 230,
    tier: 'max',
    skill: 'editing',
    reviews: true,
    instructions: ROLE_INSTRUCTIONS.editor,
  }),
  specialist({
    id: 'video',
    group: 'content',
    name: 'Video editor',
    line: "Cuts, trims, joins and exports video with ffmpeg, in the room's folder.",
    title: 'Video editor',
    hue: 320,
    shell: true,
    skill: 'video editing',
    instructions: ROLE_INSTRUCTIONS.video,
  }),
  specialist({
    id: 'reviewer',
    group: 'content',
    name: 'Reviewer',
    line: "Goes over the room's work — a cut, a file, a report — before it reaches you.",
    title: 'Reviewer',
    hue: 290,
    shell: true,
    skill: 'reviewing',
    reviews: true,
    instructions: ROLE_INSTRUCTIONS.reviewer,
  }),
  specialist({
    id: 'researcher',
    group: 'research',
    name: 'Researcher',
    line: 'Digs into a question on the web and writes up what it found, with sources.',
    title: 'Researcher',
    hue: 200,
    skill: 'research',
    instructions: ROLE_INSTRUCTIONS.researcher,
  }),
  specialist({
    id: 'reporter',
    group: 'research',
    name: 'Reporter',
    line: "Writes the company's status: what got done, what is stuck, what needs you.",
    title: 'Company reporter',
    hue: 140,
    tier: 'fast',
    skill: 'company reports',
    instructions: ROLE_INSTRUCTIONS.reporter,
  }),
  specialist({
    id: 'liaison',
    group: 'research',
    name: 'Liaison',
    line: 'Writes briefs and replies to agencies and partners; keeps track of what each owes you.',
    title: 'Agency liaison',
    hue: 15,
    tier: 'fast',
    skill: 'ad agencies',
    instructions: ROLE_INSTRUCTIONS.liaison,
  }),
  specialist({
    id: 'custom',
    group: 'custom',
    name: 'Custom',
    line: 'Anything else: you name the line of work and write what they do.',
    title: '',
    hue: 160,
    instructions: ROLE_INSTRUCTIONS.specialist,
  }),
];

/** What a new person may do, from what was chosen for them. */
export function hireRights(
  position: StaffPosition,
  mode: StaffAgent['mode'],
  shell: boolean,
): Pick<StaffAgent, 'mode' | 'tools' | 'requires'> {
  // The tools and `requires` must agree, because the model has to support what the agent may do. A
  // specialist in mode "edit" with a shell gets all eight tools. A team lead in mode "plan"
  // without one gets only Read, Glob and Grep, with `write` and `bash` false.
  return {
    mode,
    tools: [
      ...['Read', 'Glob', 'Grep'],
      ...(mode === 'edit' ? ['Edit', 'Write'] : []),
      ...(shell ? ['Bash'] : []),
      ...(position === 'specialist' ? ['WebSearch', 'WebFetch'] : []),
    ],
    requires: { tools: true, write: mode === 'edit', bash: shell, minContext: 64_000 },
  };
}

/** What is decided for a new person. All else comes from the role. */
export interface Hire {
  readonly name: string;
  /**
   * Replaces the role's title even when empty. A blank result becomes "Custom agent".
   */
  readonly title?: string;
  /**
   * Used for specialists only. An empty string removes the role's own skill.
   */
  readonly skill?: string;
  readonly instructions?: string;
  readonly mode?: StaffAgent['mode'];
  /**
   * An explicit false takes the shell away from a role that has it.
   */
  readonly shell?: boolean;
  /** The main model, then its fallbacks. */
  readonly models: readonly [AgentModelRef, ...AgentModelRef[]];
  /** Developers only. */
  readonly track?: DeveloperTrack;
  /**
   * Kept only together with a track.
   */
  readonly stack?: string;
  /** Only when they differ from the default ones. */
  readonly skills?: readonly string[];
  /**
   * Absent or 0 gives an empty budget.
   */
  readonly perRunUsd?: number;
  readonly appearance?: AgentAppearance;
  readonly homeProject?: string;
  /**
   * Kept only when `homeProject` is set and the text is not blank.
   */
  readonly knowledge?: string;
}

export function hiredAgent(role: HireRole, hire: Hire, at: number): StaffAgent {
  const { position, department, hue } = role;
  const name = hire.name.trim();
  const [model, ...fallbacks] = hire.models;
  // A track given for any other position is ignored, and the stack with it.
  const track = position === 'developer' ? hire.track : undefined;
  const skill = (hire.skill ?? role.skill)?.trim().slice(0, 60);
  const knowledge = hire.knowledge?.trim();
  // The id becomes a file name.
  const slug = name.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  // Optional fields are spread in conditionally, so an absent one leaves no key at all instead of
  // an undefined value. The id joins at most 60 characters of the slug with `at` in base 36. A
  // name without Latin letters or digits leaves only a hyphen, so 36 gives "--10", and `at` alone
  // tells such agents apart. The same name with the same `at` gives the same id.
  return {
    id: `${slug.slice(0, 60)}-${at.toString(36)}`,
    name,
    role: (hire.title ?? role.title).trim() || 'Custom agent',
    ...{ position, department, hue, description: role.line, template: role.id },
    ...(hire.appearance && { appearance: hire.appearance }),
    ...(track && { specialties: [track.specialty], focus: track.id }),
    ...(track && hire.stack && { stack: hire.stack }),
    ...(position === 'specialist' && skill && { skill }),
    ...(role.reviews && { reviews: true }),
    ...(hire.skills && { skills: hire.skills }),
    ...{ model, fallbacks, prompt: hire.instructions ?? role.instructions, memory: 'project' },
    ...hireRights(position, hire.mode ?? role.mode, hire.shell ?? role.shell),
    budget: hire.perRunUsd ? { perRunUsd: hire.perRunUsd } : {},
    triggers: [{ kind: 'manual' }],
    ...(hire.homeProject && { homeProject: hire.homeProject }),
    ...(hire.homeProject && knowledge && { knowledge }),
  };
}
