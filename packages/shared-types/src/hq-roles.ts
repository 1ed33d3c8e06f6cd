import {
  android,
  DEVELOPER_INSTRUCTIONS,
  databaseEngineer,
  desktop,
  electron,
  flutter,
  fullstackMobile,
  ios,
  macos,
  ROLE_INSTRUCTIONS,
  release,
  tauri,
  windows,
} from './hq-role-instructions';

export { DEVELOPER_INSTRUCTIONS, ROLE_INSTRUCTIONS };

/** An agent's position decides its duties, its reviews and its default instructions. */
export type StaffPosition =
  | 'product-manager'
  | 'team-lead'
  | 'developer'
  | 'qa'
  | 'security'
  | 'specialist'
  | 'automation'
  | 'assistant';

export interface AgentModelRef {
  readonly provider: string;
  readonly model: string;
}

/** What starts an agent. */
export type AgentTrigger =
  | { readonly kind: 'manual' }
  /** `spec` is a five-field schedule in local time. */
  | { readonly kind: 'cron'; readonly spec: string; readonly task?: string }
  /** `match` is the id of a feed event, or a condition that the user has written. */
  | { readonly kind: 'feed'; readonly match: string }
  | { readonly kind: 'git'; readonly event: string }
  | { readonly kind: 'file'; readonly glob: string }
  | { readonly kind: 'webhook' }
  /** `from` is the id of the agent whose crew passes on the work, or "review". */
  | { readonly kind: 'crew'; readonly crewRunId?: string; readonly from: string };

/** The 3D figure. Colours have the form "#rrggbb". Without one, the figure keeps its own colour. */
export interface AgentAppearance {
  readonly character: string;
  readonly colors?: { readonly hair?: string; readonly skin?: string; readonly top?: string };
  readonly accessory?: string;
}

/** What the agent's model must support. */
export interface AgentRequirements {
  readonly tools?: boolean;
  readonly write?: boolean;
  readonly bash?: boolean;
  /** Names of tool servers. */
  readonly mcp?: readonly string[];
  /** The smallest context window that is enough, in tokens. */
  readonly minContext?: number;
}

/** An agent's notes about one project. */
export interface ProjectMap {
  readonly text: string;
  readonly updatedAt: number;
  readonly lessons?: readonly string[];
}

/** The definition of one agent. The company's roster is a list of these. */
export interface StaffAgent {
  readonly id: string;
  readonly name: string;
  /** The job title that the user sees. */
  readonly role: string;
  readonly position: StaffPosition;
  readonly department: string;
  readonly description: string;
  /** A developer's areas. Without a `focus`, the first one decides the track. */
  readonly specialties?: readonly string[];
  readonly focus?: string;
  readonly stack?: string;
  /** The hiring template that the agent was made from. */
  readonly template?: string;
  /** The work of a specialist, described by the user. */
  readonly skill?: string;
  /** This agent reviews the work of the others in its room. */
  readonly reviews?: boolean;
  /** When missing, the agent has the default skills of its position. */
  readonly skills?: readonly string[];
  /** Colour angle in degrees. */
  readonly hue: number;
  readonly appearance?: AgentAppearance;
  readonly model: AgentModelRef;
  readonly fallbacks?: readonly AgentModelRef[];
  /** The instructions added to every turn. */
  readonly prompt: string;
  readonly tools: readonly string[];
  readonly mcp?: readonly string[];
  /** "plan" only reads and reports, "ask" asks before each change, and "edit" proposes changes for approval. */
  readonly mode: 'plan' | 'ask' | 'edit';
  readonly memory: 'project';
  readonly requires: AgentRequirements;
  /** Without `perRunUsd` a run has no spending limit. */
  readonly budget: { readonly perRunUsd?: number };
  readonly triggers: readonly AgentTrigger[];
  readonly homeProject?: string;
  /** What the user has told the agent about its home project. */
  readonly knowledge?: string;
  /** By project id. */
  readonly maps?: Readonly<Record<string, ProjectMap>>;
  /** What the agent has learned from its lead. This applies to all projects. */
  readonly lessons?: readonly string[];
}

export type DeveloperArea = 'frontend' | 'backend' | 'fullstack' | 'database' | 'devops';

export const DEVELOPER_AREAS: readonly { readonly id: DeveloperArea; readonly label: string }[] = [
  { id: 'frontend', label: 'Frontend' },
  { id: 'backend', label: 'Backend' },
  { id: 'fullstack', label: 'Full-stack' },
  { id: 'database', label: 'Database' },
  { id: 'devops', label: 'DevOps' },
];

/** A platform for which the developers of a track can build. */
export interface DeveloperStack {
  readonly id: string;
  readonly label: string;
  readonly title: string;
  readonly instructions: string;
  readonly skills: readonly string[];
}

/** One kind of developer within an area. */
export interface DeveloperTrack {
  readonly id: string;
  readonly area: DeveloperArea;
  readonly focus: string;
  readonly label: string;
  readonly title: string;
  /** The name of this work in tickets. */
  readonly specialty: string;
  readonly instructions: string;
  readonly skills: readonly string[];
  readonly stacks?: readonly DeveloperStack[];
}

const MOBILE_STACKS: readonly DeveloperStack[] = [
  { id: 'ios', label: 'iOS', title: 'iOS engineer', instructions: ios, skills: [] },
  { id: 'android', label: 'Android', title: 'Android engineer', instructions: android, skills: [] },
  {
    id: 'react-native',
    label: 'React Native',
    title: 'React Native engineer',
    instructions: DEVELOPER_INSTRUCTIONS.mobile,
    skills: ['react-native', 'frontend-design'],
  },
  { id: 'flutter', label: 'Flutter', title: 'Flutter engineer', instructions: flutter, skills: [] },
];

const DESKTOP_STACKS: readonly DeveloperStack[] = [
  {
    id: 'electron',
    label: 'Electron',
    title: 'Electron engineer',
    instructions: electron,
    skills: ['frontend-design', 'react-best-practices'],
  },
  {
    id: 'tauri',
    label: 'Tauri',
    title: 'Tauri engineer',
    instructions: tauri,
    skills: ['frontend-design'],
  },
  { id: 'macos', label: 'macOS native', title: 'macOS engineer', instructions: macos, skills: [] },
  {
    id: 'windows',
    label: 'Windows native',
    title: 'Windows engineer',
    instructions: windows,
    skills: [],
  },
];

/** The same platforms for developers who also build the server of the app. */
const withServer = (stacks: readonly DeveloperStack[]): readonly DeveloperStack[] =>
  stacks.map(({ id, label, skills }) => ({
    id,
    label,
    title: `Full-stack engineer (${label})`,
    instructions: fullstackMobile,
    skills: [...skills, 'postgres-best-practices'],
  }));

/** The button of an area in the hiring screen selects its first track. */
export const DEVELOPER_TRACKS: readonly DeveloperTrack[] = [
  {
    id: 'frontend-web',
    area: 'frontend',
    focus: 'web',
    label: 'Web',
    title: 'Frontend engineer (web)',
    specialty: 'frontend',
    instructions: DEVELOPER_INSTRUCTIONS.frontend,
    skills: ['frontend-design', 'web-interface-guidelines', 'react-best-practices'],
  },
  {
    id: 'frontend-mobile',
    area: 'frontend',
    focus: 'mobile',
    label: 'Mobile',
    title: 'Mobile engineer',
    specialty: 'mobile',
    instructions: DEVELOPER_INSTRUCTIONS.mobile,
    skills: ['react-native', 'frontend-design'],
    stacks: MOBILE_STACKS,
  },
  {
    id: 'frontend-desktop',
    area: 'frontend',
    focus: 'desktop',
    label: 'Desktop',
    title: 'Desktop app engineer',
    specialty: 'frontend',
    instructions: desktop,
    skills: ['frontend-design', 'react-best-practices'],
    stacks: DESKTOP_STACKS,
  },
  {
    id: 'backend-api',
    area: 'backend',
    focus: 'api',
    label: 'APIs & services',
    title: 'Backend engineer',
    specialty: 'backend',
    instructions: DEVELOPER_INSTRUCTIONS.backend,
    skills: ['postgres-best-practices'],
  },
  {
    id: 'fullstack-web',
    area: 'fullstack',
    focus: 'web',
    label: 'Web',
    title: 'Full-stack engineer (web)',
    specialty: 'fullstack',
    instructions: DEVELOPER_INSTRUCTIONS.fullstack,
    skills: [
      'frontend-design',
      'web-interface-guidelines',
      'react-best-practices',
      'postgres-best-practices',
    ],
  },
  {
    id: 'fullstack-mobile',
    area: 'fullstack',
    focus: 'mobile',
    label: 'Mobile',
    title: 'Full-stack engineer (mobile)',
    specialty: 'fullstack',
    instructions: fullstackMobile,
    skills: ['react-native', 'frontend-design', 'postgres-best-practices'],
    stacks: withServer(MOBILE_STACKS),
  },
  {
    id: 'database',
    area: 'database',
    focus: 'database',
    label: 'Database',
    title: 'Database engineer',
    specialty: 'database',
    instructions: databaseEngineer,
    skills: ['postgres-best-practices'],
  },
  {
    id: 'devops-ci',
    area: 'devops',
    focus: 'ci',
    label: 'CI/CD & releases',
    title: 'Build & release engineer',
    specialty: 'devops',
    instructions: release,
    skills: [],
  },
  {
    id: 'devops-cloud',
    area: 'devops',
    focus: 'cloud',
    label: 'Cloud & infra',
    title: 'Cloud & infrastructure engineer',
    specialty: 'devops',
    instructions: DEVELOPER_INSTRUCTIONS.devops,
    skills: ['postgres-best-practices'],
  },
];

/**
 * The fields that decide an agent's track, stack, skills and instructions. The agent may be saved already or about to
 * be hired.
 */
export interface AgentRole {
  readonly position?: string;
  readonly specialties?: readonly string[];
  readonly focus?: string;
  readonly stack?: string;
  readonly template?: string;
}

const trackById = (id: string) => DEVELOPER_TRACKS.find((track) => track.id === id);

export function trackOf({ focus, specialties }: AgentRole): DeveloperTrack | undefined {
  if (focus) {
    // There used to be several database tracks, and agents from that time still have their names.
    const wasDatabase = focus === 'backend-data' || focus.startsWith('database-');
    return trackById(focus) ?? (wasDatabase ? trackById('database') : undefined);
  }
  const specialty = specialties?.[0];
  if (specialty === 'mobile') return trackById('frontend-mobile');
  return DEVELOPER_TRACKS.find(
    (track) => track.specialty === specialty && track.area === specialty,
  );
}

export function stackOf(agent: AgentRole): DeveloperStack | undefined {
  return trackOf(agent)?.stacks?.find((stack) => stack.id === agent.stack);
}

const isRole = (template: string): template is keyof typeof ROLE_INSTRUCTIONS =>
  Object.hasOwn(ROLE_INSTRUCTIONS, template);

/** The initial instructions of an agent. The assistant and product managers have none. */
export function defaultInstructionsFor(agent: AgentRole): string | undefined {
  if (agent.template && isRole(agent.template)) return ROLE_INSTRUCTIONS[agent.template];
  switch (agent.position) {
    case 'team-lead':
      return ROLE_INSTRUCTIONS.lead;
    case 'developer':
      return (stackOf(agent) ?? trackOf(agent))?.instructions ?? DEVELOPER_INSTRUCTIONS.fullstack;
    case 'qa':
    case 'security':
    case 'specialist':
      return ROLE_INSTRUCTIONS[agent.position];
    default:
      return undefined;
  }
}
