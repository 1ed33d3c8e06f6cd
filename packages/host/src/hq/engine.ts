import type { CompanyLog, News, Records } from './companyLog';

/** What a step found. It is written only if the step is still due. */
export interface Outcome {
  readonly news?: readonly News[];
  readonly records?: Records;
}

/** A piece of work that follows from what is stored. */
export interface Due {
  /** Changes with every move of what it serves, so that an outdated outcome is dropped. */
  readonly id: string;
  /** Only one step with this name runs at a time: a ticket's id, an errand's. */
  readonly subject: string;
  /** Who does it. One person does one thing at a time. A step without anyone needs no model. */
  readonly agentId?: string;
  /** Small steps come first: what was paused, urgent tickets, then the oldest. */
  readonly rank: number;
  readonly act: (work: StepWork) => Promise<Outcome>;
  /** Called when the step has failed. Answers when to try again, or what is to be told. */
  readonly fail: (error: unknown) => Outcome & { readonly retryMs: number };
}

export interface StepWork {
  readonly signal: AbortSignal;
  /** Throws when the step is no longer due. Asked before every run and every record. */
  readonly insist: () => void;
  /** Writes down at once what must not be found again. */
  readonly note: (records: Records) => void;
}

/** What is due now, from nothing but what is stored. */
export type DueSource = (log: CompanyLog) => readonly Due[];
