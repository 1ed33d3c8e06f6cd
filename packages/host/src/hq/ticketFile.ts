import type { NewTicket } from '@brenvik/shared-types';
import type { AgentAnswer } from './askAgent';

type Found<Fact> = Fact & { readonly step: string };

/** Where the work on a ticket lies. Chosen once, before anything is made there. */
export interface TicketPlace {
  /** The project's folder. */
  readonly project: string;
  /** The project has no commits, so the company keeps them in a repository of its own. */
  readonly isPrivate: boolean;
  /** The branch that was checked out, as git names it. On another one, only the files change. */
  readonly home: string;
  readonly branch: string;
  /** The branch of the whole ticket, into which finished parts go. */
  readonly wholeBranch: string;
}

/** Work in a room's folder. States are snapshots of the folder. */
export interface RoomWork {
  /** The step that has made the last state. */
  readonly step?: string;
  readonly before?: string;
  /** Missing while a run is under way. */
  readonly after?: string;
  /** Before the first run of the ticket. */
  readonly first?: string;
  readonly reply?: string;
  readonly approvedBy?: readonly string[];
  readonly isAsking?: boolean;
  /** The finished files are in the user's folders. */
  readonly isDelivered?: boolean;
  /** The user wants the folder as it was before this ticket. */
  readonly isUnwanted?: boolean;
}

/** What no event tells about a ticket. */
export interface TicketFile
  extends Partial<
    Pick<NewTicket, 'urgent' | 'prefer' | 'picked' | 'typed' | 'direct' | 'context'>
  > {
  readonly place?: TicketPlace;
  /** The commits from which a part is built, and of the developer's last build. */
  readonly start?: Found<{ readonly commit: string }>;
  readonly built?: Found<{ readonly start: string; readonly tip: string; readonly reply: string }>;
  /** A model's answer that has cost money, kept until the step that asked for it has ended. */
  readonly answer?: Found<AgentAnswer>;
  /** The last step that ended with a question to the user. */
  readonly askedIn?: string;
  /** What the user calls the change that they asked for last. */
  readonly askedFor?: string;
  /** How often a change was offered to the user. */
  readonly offers?: number;
  /** The step in which the user pressed "Apply", and the commit that it makes in the project. */
  readonly accepted?: string;
  readonly applied?: string;
  /** What was removed after its end. */
  readonly tidied?: 'tree' | 'all';
  readonly room?: RoomWork;
  /** Filed by the company without a request of the user. What comes of it starts no other agent, or they would go on for ever. */
  readonly isOwnIdea?: true;
}
