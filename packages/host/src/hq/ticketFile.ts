import type { NewTicket } from '@brenvik/shared-types';
import type { AgentAnswer } from './askAgent';

type Found<Fact> = Fact & { readonly step: string };

/** What no event tells about a ticket. */
export interface TicketFile
  extends Partial<
    Pick<NewTicket, 'urgent' | 'prefer' | 'picked' | 'typed' | 'direct' | 'context'>
  > {
  /** The developer's last build: the commits where it began and ended. */
  readonly built?: Found<{ readonly start: string; readonly tip: string }>;
  /** A model's answer that has cost money, kept until the step that asked for it has ended. */
  readonly answer?: Found<AgentAnswer>;
  /** The step in which the user pressed "Apply", and the commit that it makes in the project. */
  readonly accepted?: string;
  readonly applied?: string;
  readonly failed?: Found<{ readonly tries: number }>;
  readonly isTidy?: boolean;
  /** Filed by the company without a request of the user. What comes of it starts no other agent, or they would go on for ever. */
  readonly isOwnIdea?: true;
}
