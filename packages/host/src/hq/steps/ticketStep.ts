import {
  DEFAULT_PROCESS,
  type OfficeTicket,
  type ProjectGrant,
  type StaffAgent,
  type TicketDetail,
  type TicketProcess,
  type TicketStage,
} from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import type { AgentAnswer, AgentTask } from '../askAgent';
import type { CompanyLog, News } from '../companyLog';
import type { Outcome, StepWork } from '../engine';
import type { TicketFile } from '../ticketFile';
import type { TicketTrees } from '../workspace/ticketTrees';

/** A ticket with all that is stored about it. */
export interface TicketFacts {
  readonly log: CompanyLog;
  readonly ticket: OfficeTicket;
  /** The ticket that a part belongs to, else the ticket itself. */
  readonly whole: OfficeTicket;
  readonly parts: readonly OfficeTicket[];
  readonly file: TicketFile;
  readonly wholeFile: TicketFile;
  readonly grant: ProjectGrant;
  readonly team: readonly StaffAgent[];
}

/** What a step is given. Until its ticket has moved, it may be killed and begun again at any time. */
export interface TicketWork extends TicketFacts, StepWork {
  readonly core: Pick<HostCore, 'stateDir'>;
  readonly agent?: StaffAgent;
  /** Writes down at once what must not be found again. */
  readonly remember: (facts: Partial<TicketFile>) => void;
  readonly trees: () => Promise<TicketTrees>;
  readonly ask: (
    task: Pick<AgentTask, 'brief' | 'may' | 'check' | 'usesApp' | 'folder' | 'prepare' | 'author'>,
  ) => Promise<AgentAnswer>;
}

export interface TicketStep {
  /** Who does it. A step without this needs no model. */
  readonly who?: (facts: TicketFacts) => StaffAgent | undefined;
  readonly when?: (facts: TicketFacts) => boolean;
  /** It also goes on while the company is paused. */
  readonly isHousekeeping?: true;
  readonly act: (work: TicketWork) => Promise<Outcome>;
}

/** With every move of its ticket, whoever made it, the step becomes another one. */
export const stepOf = ({ ref, history }: OfficeTicket) => `${ref.id}:${history.length}`;

export const CLOSED: ReadonlySet<TicketStage> = new Set(['done', 'declined', 'stopped']);

export const isWhole = ({ ref }: OfficeTicket) => !ref.parentId;

export const processOf = ({ process }: ProjectGrant): TicketProcess => process ?? DEFAULT_PROCESS;

type Move = Partial<Record<'actor' | 'note' | 'assignee' | 'reviewer' | 'tester', string>>;
export const moved = (
  { ref }: Pick<OfficeTicket, 'ref'>,
  stage: TicketStage,
  { actor = 'system', ...move }: Move = {},
): News => ({ ...{ kind: 'ticket.moved', ticketId: ref.id, stage, actor }, ...move });

export const told = ({ ref }: OfficeTicket, detail: TicketDetail): News => ({
  ...{ kind: 'ticket.detail', ticketId: ref.id, detail },
});

/** Pages leave out the lead-in where there is little room. */
export const needsYou = (reason: string) => `Needs you — ${reason}`;

/** Only the beginning: the ticket shows what checks have printed beside it. */
export const tooOften = (note: string) =>
  needsYou(`it came back too often: ${note.trim().split('\n', 1)[0]}`);

/** Times that a ticket comes back before it needs a person. */
const MOST_ROUNDS = 6;

export function sendBack(
  { ticket, agent }: TicketWork,
  stage: 'changes-requested' | 'qa-failed',
  note: string,
): News {
  const rounds = ticket.reviewRounds + ticket.qaRounds;
  return rounds < MOST_ROUNDS
    ? moved(ticket, stage, { actor: agent?.id, note })
    : moved(ticket, 'stopped', { note: tooOften(note) });
}

type Name = 'start' | 'built' | 'answer';
type Fact<N extends Name> = Omit<NonNullable<TicketFile[N]>, 'step'>;

/**
 * Asked twice, a model says two things. So what was found is written down before anything is done about it, and the step
 * finds it there when it begins again.
 */
export async function once<N extends Name>(
  { ticket, file, remember }: TicketWork,
  name: N,
  find: () => Promise<Fact<N>>,
): Promise<Fact<N>> {
  const step = stepOf(ticket);
  const known = file[name];
  if (known?.step === step) return known as unknown as Fact<N>;
  const found = await find();
  remember({ [name]: { step, ...found } });
  return found;
}
