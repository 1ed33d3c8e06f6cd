import type { StandingDuty } from './hq-duties';
import type { AgentModelRef } from './hq-roles';

export type AutonomyRule = 'allow' | 'deny' | 'ask';

/** What the company may do without asking the user. */
export interface CompanyAutonomy {
  readonly staffNewProjects: AutonomyRule;
  readonly hire: AutonomyRule;
  readonly letGo: AutonomyRule;
  readonly openRooms: AutonomyRule;
  readonly schedule: AutonomyRule;
  /** Written by the user. */
  readonly rules: readonly string[];
}

/** The optional steps of a ticket besides the building itself. */
export interface TicketProcess {
  /** A product manager shapes the ticket first. */
  readonly triage: boolean;
  readonly reviewers: number;
  readonly qa: boolean;
}

/** A project or a room that the user has given to the company. */
export interface ProjectGrant {
  /** A project's folder path, or the id made for a room. */
  readonly projectId: string;
  readonly name: string;
  /** "space" for a room; anything else is a code project. */
  readonly kind?: string;
  readonly path?: string;
  readonly purpose?: string;
  /** False: no access to the web from this room. */
  readonly web?: boolean;
  /** Further folders of a room. */
  readonly folders?: readonly { readonly path: string; readonly write: boolean }[];
  readonly scope: 'read' | 'propose' | 'run';
  /** Agent ids, in order. */
  readonly team: readonly string[];
  /** 0 sets no limit. */
  readonly budgetUsdPerDay: number;
  readonly branches: readonly string[];
  readonly grantedAt: number;
  readonly process?: TicketProcess;
  readonly duties?: readonly StandingDuty[];
  /** Read through `spareDesks` and `visitorDesks`. */
  readonly spareDesks?: number;
  readonly extraDesks?: number;
  /** Lets teammates run commands whose tool cannot hide credentials. */
  readonly allowPartialSandbox?: boolean;
  /** Opens package registries to the team's commands. */
  readonly installs?: boolean;
}

export interface HqCompany {
  /** Counts the changes of this record. The service sets it, and pages send it back as they got it. */
  readonly rev?: number;
  readonly name: string;
  readonly departments: readonly { readonly id: string; readonly name: string }[];
  readonly grants: readonly ProjectGrant[];
  readonly connections: readonly unknown[];
  /** A switch is on unless it is false. */
  readonly pool?: {
    readonly failover?: boolean;
    readonly crossReview?: boolean;
    readonly routing?: boolean;
    readonly quickModel?: AgentModelRef;
  };
  /** 0 sets no limit. */
  readonly dailyBudgetUsd?: number;
  /** As it was saved; read through `autonomyOf`. */
  readonly autonomy?: unknown;
}

const DEFAULT_SPARE_DESKS = 0;
const MAX_SPARE_DESKS = 2;
export const DEFAULT_PROCESS: TicketProcess = { triage: true, reviewers: 1, qa: true };
export const DEFAULT_AUTONOMY: CompanyAutonomy = {
  staffNewProjects: 'ask',
  hire: 'ask',
  letGo: 'ask',
  openRooms: 'ask',
  schedule: 'ask',
  rules: [],
};
const MAX_AUTONOMY_RULES = 30;

/** Unknown or invalid values never allow anything. */
export function autonomyOf(company: Pick<HqCompany, 'autonomy'>): CompanyAutonomy {
  const saved = Object(company.autonomy) as Record<string, unknown>;
  const ruleFor = (key: Exclude<keyof CompanyAutonomy, 'rules'>): AutonomyRule => {
    const rule = saved[key];
    return rule === 'allow' || rule === 'deny' ? rule : DEFAULT_AUTONOMY[key];
  };
  const rules: unknown[] = Array.isArray(saved.rules) ? saved.rules : [];
  return {
    staffNewProjects: ruleFor('staffNewProjects'),
    hire: ruleFor('hire'),
    letGo: ruleFor('letGo'),
    openRooms: ruleFor('openRooms'),
    schedule: ruleFor('schedule'),
    rules: rules
      .filter((rule): rule is string => typeof rule === 'string' && rule.trim() !== '')
      .slice(0, MAX_AUTONOMY_RULES),
  };
}

export function roomKind(grant: Pick<ProjectGrant, 'kind'>): 'space' | 'code' {
  return grant.kind === 'space' ? 'space' : 'code';
}

export function isSpaceRoom(grant?: Pick<ProjectGrant, 'kind'> | null): boolean {
  return grant ? roomKind(grant) === 'space' : false;
}

/** How many desks a project keeps free for staff from other projects. */
export function spareDesks(grant: Pick<ProjectGrant, 'spareDesks'>): number {
  return Math.min(wholeDesks(grant.spareDesks ?? DEFAULT_SPARE_DESKS), MAX_SPARE_DESKS);
}

export function visitorDesks(grant: Pick<ProjectGrant, 'spareDesks' | 'extraDesks'>): number {
  return spareDesks(grant) + wholeDesks(grant.extraDesks);
}

function wholeDesks(count: number | undefined): number {
  return Number.isFinite(count) ? Math.max(0, Math.round(Number(count))) : 0;
}
