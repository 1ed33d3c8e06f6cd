import type { DutyKind } from '@brenvik/shared-types';

interface Facts {
  /** The same cause gives the same id, so it comes once. */
  readonly id: string;
  readonly agentId: string;
  readonly projectId?: string;
  /** Shown as the reason of the run. */
  readonly why: string;
  /** What the person is asked to do. */
  readonly text: string;
  /** No request of the user stands behind it. */
  readonly isOwnIdea?: true;
}

/** A message of the user's waits for an answer. */
export interface Reply extends Facts {
  readonly kind: 'reply';
  /** The newest message. With another one, the answer begins anew. */
  readonly messageId: string;
  readonly ticketId?: string;
  readonly isToAll?: true;
}
/** A schedule, an event in the workspace, or the user's "Run now". */
export interface Task extends Facts {
  readonly kind: 'task';
}
export interface Duty extends Facts {
  readonly kind: 'duty';
  readonly duty: DutyKind;
}
export interface Finding {
  readonly type: 'bug' | 'idea';
  readonly title: string;
  readonly detail: string;
}
/** The lead decides what becomes of what a duty has found. */
export interface Findings extends Facts {
  readonly kind: 'findings';
  readonly findings: readonly Finding[];
  readonly from: string;
}
/** Someone looks at a project and says whom it needs. */
export interface Crew extends Facts {
  readonly kind: 'crew';
}

/** Work that is no ticket. It is due while its record is there. */
export type Errand = Reply | Task | Duty | Findings | Crew;
