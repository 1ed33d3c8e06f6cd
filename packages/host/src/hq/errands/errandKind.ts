import type { ConnectedModel, StaffAgent } from '@brenvik/shared-types';
import type { AgentAnswer, AgentTask } from '../askAgent';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import type { Errand } from './errands';

/** What decides whether something can be done today. */
export interface Means {
  /** All models that the user has connected, for new people. */
  readonly connected: readonly ConnectedModel[];
  readonly isProjectSpent: (projectId: string) => boolean;
}
export interface ErrandFacts<One extends Errand> extends Means {
  readonly log: CompanyLog;
  readonly errand: One;
  readonly agent: StaffAgent;
}
export interface Answered<One extends Errand> extends ErrandFacts<One> {
  readonly answer: AgentAnswer;
}

/** What `askAgent` is told besides who asks whom. */
export type Asked = Pick<AgentTask, 'brief' | 'may'> &
  Partial<Pick<AgentTask, 'check' | 'isSmall' | 'isOutsider'>>;

export interface ErrandKind<One extends Errand> {
  readonly ask: (facts: ErrandFacts<One>) => Asked;
  /** What is written with the end of the errand. */
  readonly finish: (answered: Answered<One>) => Outcome;
  /** Without it, the user gets a report that says why nothing came of it. */
  readonly giveUp?: (facts: Omit<ErrandFacts<One>, keyof Means>, reason: string) => Outcome;
}
