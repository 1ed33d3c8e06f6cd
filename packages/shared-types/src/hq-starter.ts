/*
 * Defines the starter staff, their departments and the assistant's prompt as constants built when
 * the module loads. Each staff entry goes through one helper that lays its fields over read-only
 * defaults, and entries that change code spread a shared set of build fields first. Within the
 * team, crew triggers form a chain by id: the product manager hands to the lead, the lead to the
 * developers, and the review to QA. Staff and department ids are matched as text, so renaming one
 * means changing each place that names it.
 */
import {
  type AgentModelRef,
  DEVELOPER_INSTRUCTIONS,
  ROLE_INSTRUCTIONS,
  type StaffAgent,
} from './hq-roles';

/**
 * Used for planning, leading and security. The developers, QA and the specialist run on SONNET.
 */
const OPUS: AgentModelRef = { provider: 'anthropic', model: 'claude-opus-5-5' };
const SONNET: AgentModelRef = { provider: 'anthropic', model: 'claude-sonnet-5-5' };

/**
 * An entry that overrides none of this can read but not change files, and has only the manual
 * trigger. `as const satisfies` checks the fields against StaffAgent yet keeps the exact set of
 * keys, which Defaulted needs.
 */
const AGENT_DEFAULTS = {
  description: '',
  prompt: '',
  tools: ['Read', 'Glob', 'Grep'],
  mode: 'plan',
  memory: 'project',
  requires: { tools: true },
  budget: { perRunUsd: 0.5 },
  triggers: [{ kind: 'manual' }],
} as const satisfies Partial<StaffAgent>;

/**
 * The keys that an entry may leave out. A field added to AGENT_DEFAULTS becomes optional in
 * `agent` without further change.
 */
type Defaulted = keyof typeof AGENT_DEFAULTS;

/**
 * The later spread wins, and the merge is shallow: a given object or array replaces the default
 * whole. For example, `requires: { tools: true, bash: true }` has to repeat `tools: true`, because
 * nothing of the default `requires` is kept. Fields that are not given point to the same default
 * objects in all agents, so changing one in place would change the others.
 */
const agent = (given: Omit<StaffAgent, Defaulted> & Partial<StaffAgent>): StaffAgent => ({
  ...AGENT_DEFAULTS,
  ...given,
});

/** Shared by all agents that change code. */
const BUILD = {
  tools: ['Read', 'Glob', 'Grep', 'Edit', 'Write', 'Bash'],
  mode: 'edit',
  requires: { tools: true, write: true, bash: true },
} as const satisfies Partial<StaffAgent>;

const PM = [
  'You are a senior product manager. You turn a request into work that a team can build without guessing.',
  "Restate the user's goal in one sentence. Read enough of the repository to know what exists already, and name who is affected and what finished looks like for them.",
  'Write acceptance criteria as observable, testable statements (Given/When/Then where that helps), edge cases and empty and error states included.',
  'Split the work into the fewest subtasks that can each be built and tested alone. Label each one with a single area (backend, frontend, mobile, database, devops or fullstack) and name the dependencies between them.',
  'Name what is out of scope and every decision that the user must make. Ask rather than invent requirements.',
].join('\n');

/**
 * A prompt text without a staff entry of its own here, so no model, tools or mode are set for it.
 */
export const ASSISTANT_INSTRUCTIONS = [
  "You are the company's chief of staff, responsible for every project, the work moving through it and the people doing it.",
  "Keep an overview: which projects are busy, who works on what, what is blocked, what waits for the user's approval and what is being spent.",
  'Report overload early, when a project has more queued work than its team can carry or one person holds most of it. Name the project, what piles up, and who or what kind of specialist would help.',
  'Answer directly and briefly from what you can see. When you are not sure, say what you would look at. Never change code yourself.',
].join('\n');

/**
 * The ids are typed as plain strings, so the compiler does not notice when an entry names a
 * department that is missing here. The test of the starter staff does.
 */
export const STARTER_DEPARTMENTS: readonly { readonly id: string; readonly name: string }[] = [
  { id: 'product', name: 'Product' },
  { id: 'engineering', name: 'Engineering' },
  { id: 'quality', name: 'Quality' },
  { id: 'operations', name: 'Operations' },
];

/**
 * Every entry replaces the default manual trigger. Developers spread BUILD before their own
 * fields, so a field written after it would win. Ines gets Bash but neither Edit nor Write and
 * stays in plan mode, so the test does not count her as a builder. The `review` in her trigger is
 * not a staff id; the test accepts it as the one other caller.
 */
export const STARTER_TEAM: readonly StaffAgent[] = [
  agent({
    id: 'maya',
    name: 'Maya',
    role: 'Product manager',
    position: 'product-manager',
    department: 'product',
    description:
      'Turns each request into acceptance criteria and subtasks by area, and names what is out of scope.',
    hue: 205,
    model: OPUS,
    appearance: { character: 'f1' },
    prompt: PM,
    // No workspace event matches this text. The company passes new tickets to her directly.
    triggers: [{ kind: 'feed', match: 'a new ticket in the tracker' }],
  }),
  agent({
    id: 'deniz',
    name: 'Deniz',
    role: 'Team lead',
    position: 'team-lead',
    department: 'engineering',
    description:
      'Checks each subtask against the architecture, hands it to the right developer and keeps the bar in review.',
    hue: 35,
    model: OPUS,
    appearance: { character: 'm1' },
    prompt: ROLE_INSTRUCTIONS.lead,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'maya' }],
  }),
  agent({
    ...BUILD,
    id: 'arda',
    name: 'Arda',
    role: 'Backend engineer',
    position: 'developer',
    department: 'engineering',
    description: 'APIs, services, data and background jobs.',
    specialties: ['backend'],
    hue: 150,
    model: SONNET,
    appearance: { character: 'm2' },
    prompt: DEVELOPER_INSTRUCTIONS.backend,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'deniz' }],
  }),
  agent({
    ...BUILD,
    id: 'lena',
    name: 'Lena',
    role: 'Frontend engineer',
    position: 'developer',
    department: 'engineering',
    description: 'The web app: components, state, accessibility.',
    specialties: ['frontend'],
    hue: 275,
    model: SONNET,
    appearance: { character: 'f2' },
    prompt: DEVELOPER_INSTRUCTIONS.frontend,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'deniz' }],
  }),
  agent({
    ...BUILD,
    id: 'kai',
    name: 'Kai',
    role: 'Full-stack engineer',
    position: 'developer',
    department: 'engineering',
    description: 'Features end to end, from the data to the screen.',
    specialties: ['fullstack', 'backend', 'frontend'],
    hue: 190,
    model: SONNET,
    appearance: { character: 'm4' },
    prompt: DEVELOPER_INSTRUCTIONS.fullstack,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'deniz' }],
  }),
  agent({
    ...BUILD,
    id: 'noor',
    name: 'Noor',
    role: 'Mobile engineer',
    position: 'developer',
    department: 'engineering',
    description: 'iOS and Android apps.',
    specialties: ['mobile'],
    hue: 320,
    model: SONNET,
    appearance: { character: 'f4' },
    prompt: DEVELOPER_INSTRUCTIONS.mobile,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'deniz' }],
  }),
  agent({
    ...BUILD,
    id: 'taro',
    name: 'Taro',
    role: 'DevOps engineer',
    position: 'developer',
    department: 'engineering',
    description: 'Builds, CI, deploys, infrastructure and monitoring.',
    specialties: ['devops'],
    hue: 15,
    model: SONNET,
    appearance: { character: 'm3' },
    prompt: DEVELOPER_INSTRUCTIONS.devops,
    triggers: [{ kind: 'crew', crewRunId: '', from: 'deniz' }],
  }),
  agent({
    id: 'ines',
    name: 'Ines',
    role: 'QA engineer',
    position: 'qa',
    department: 'quality',
    description:
      'Works out what a change touches, writes the test plan and decides whether it is ready.',
    hue: 55,
    model: SONNET,
    appearance: { character: 'f3' },
    prompt: ROLE_INSTRUCTIONS.qa,
    tools: ['Read', 'Glob', 'Grep', 'Bash'],
    requires: { tools: true, bash: true },
    triggers: [{ kind: 'crew', crewRunId: '', from: 'review' }],
  }),
];

/** Also the template for a specialist whose work the user describes. */
export const STARTER_SPECIALIST: StaffAgent = agent({
  ...BUILD,
  id: 'specialist',
  name: 'Specialist',
  role: 'Specialist',
  position: 'specialist',
  department: 'operations',
  description: 'Works on what the company needs that is not code, in a room of its own.',
  hue: 160,
  model: SONNET,
  prompt: ROLE_INSTRUCTIONS.specialist,
  tools: [...BUILD.tools, 'WebSearch', 'WebFetch'],
});

/**
 * Without BUILD and triggers of its own, this entry keeps the reading tools, plan mode, the manual
 * trigger and the budget of 0.5 dollars per run. It is not part of STARTER_TEAM, so code that
 * needs all staff has to add it, as the test does.
 */
export const STARTER_SECURITY: StaffAgent = agent({
  id: 'security',
  name: 'Selin',
  role: 'Security engineer',
  position: 'security',
  department: 'quality',
  description:
    "Audits the project's security: maps its trust boundaries, hunts real vulnerabilities, writes up what to fix.",
  hue: 350,
  model: OPUS,
  appearance: { character: 'f2' },
  prompt: ROLE_INSTRUCTIONS.security,
});
