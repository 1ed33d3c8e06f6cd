import type { HqCompany, OfficeTicket, ProjectGrant, TicketStage } from '@brenvik/shared-types';
import type { IconName } from '../../app/controls/Icon';

/** The words of the company's screens, so that the board, the inbox and the floor say the same. */
export const TICKET_STAGE_LABELS: Readonly<Record<TicketStage, string>> = {
  intake: 'New',
  planning: 'Planning',
  ready: 'Ready',
  'in-progress': 'Building',
  'in-review': 'In review',
  'changes-requested': 'Changes requested',
  'in-qa': 'In QA',
  'qa-failed': 'Bug found',
  'awaiting-approval': 'Waiting for you',
  done: 'Done',
  declined: 'Declined',
  stopped: 'Stopped',
};

export type StageTone = 'plan' | 'build' | 'check' | 'back' | 'you' | 'done' | 'stopped';
const STAGE_TONES: Readonly<Record<TicketStage, StageTone>> = {
  intake: 'plan',
  planning: 'plan',
  ready: 'plan',
  'in-progress': 'build',
  'in-review': 'check',
  'changes-requested': 'back',
  'in-qa': 'check',
  'qa-failed': 'back',
  'awaiting-approval': 'you',
  done: 'done',
  declined: 'stopped',
  stopped: 'stopped',
};
/** A newer host may know further stages. */
export const stageTone = (stage: TicketStage): StageTone => STAGE_TONES[stage] ?? 'plan';

export type BoardColumnId = 'todo' | 'plan' | 'ready' | 'build' | 'review' | 'qa' | 'you' | 'done';
export interface BoardColumn {
  readonly id: BoardColumnId;
  readonly label: string;
  readonly stages: readonly TicketStage[];
  /** The most cards that it shows. */
  readonly cap?: number;
}
export const BOARD_COLUMNS: readonly BoardColumn[] = [
  { id: 'todo', label: 'To do', stages: ['intake'] },
  { id: 'plan', label: 'Planning', stages: ['planning'] },
  { id: 'ready', label: 'Ready', stages: ['ready'] },
  { id: 'build', label: 'Building', stages: ['in-progress', 'changes-requested', 'qa-failed'] },
  { id: 'review', label: 'Review', stages: ['in-review'] },
  { id: 'qa', label: 'QA', stages: ['in-qa'] },
  { id: 'you', label: 'Needs you', stages: ['awaiting-approval', 'stopped'] },
  { id: 'done', label: 'Done', stages: ['done', 'declined'], cap: 12 },
];
/** A room without code does not have these. */
export const CODE_ONLY_COLUMNS: ReadonlySet<BoardColumnId> = new Set([
  'plan',
  'ready',
  'review',
  'qa',
]);

/** The steps of a ticket on its way. A stopped or declined one is on none. */
export const TICKET_ROAD: readonly {
  readonly label: string;
  readonly stages: readonly TicketStage[];
}[] = [
  { label: 'Planned', stages: ['intake', 'planning', 'ready'] },
  { label: 'Building', stages: ['in-progress', 'changes-requested'] },
  { label: 'Review', stages: ['in-review'] },
  { label: 'QA', stages: ['in-qa', 'qa-failed'] },
  { label: 'Your OK', stages: ['awaiting-approval'] },
  { label: 'Done', stages: ['done'] },
];

export const FINISHED_STAGES: ReadonlySet<TicketStage> = new Set(['done', 'declined', 'stopped']);
/** A split ticket in one of these stands in the column of its own stage. */
export const SETTLED_BOARD_STAGES: ReadonlySet<TicketStage> = new Set([
  'awaiting-approval',
  ...FINISHED_STAGES,
]);
/** The least advanced first. */
const BOARD_STAGE_ORDER: readonly TicketStage[] = [
  'intake',
  'planning',
  'ready',
  'in-progress',
  'changes-requested',
  'qa-failed',
  'in-review',
  'in-qa',
  'awaiting-approval',
  'done',
];
const EFFECTIVE_STAGE_ORDER: readonly TicketStage[] = ['stopped', 'declined', ...BOARD_STAGE_ORDER];

function firstStage(
  tickets: readonly OfficeTicket[],
  order: readonly TicketStage[],
): TicketStage | undefined {
  const stages = new Set(tickets.map(({ stage }) => stage));
  return order.find((stage) => stages.has(stage));
}

type Tickets = readonly OfficeTicket[];
const NO_PARTS: Tickets = [];
const partsOfLists = new WeakMap<Tickets, ReadonlyMap<string, Tickets>>();

/** The parts of each split ticket. Computed once for a list, so that a view may ask for each of its cards. */
function partsByParent(tickets: Tickets): ReadonlyMap<string, Tickets> {
  const known = partsOfLists.get(tickets);
  if (known) return known;
  const parts = new Map<string, OfficeTicket[]>();
  for (const ticket of tickets) {
    const { parentId } = ticket.ref;
    if (!parentId) continue;
    const siblings = parts.get(parentId);
    if (siblings) siblings.push(ticket);
    else parts.set(parentId, [ticket]);
  }
  partsOfLists.set(tickets, parts);
  return parts;
}
export const partsOf = (tickets: Tickets, ticketId: string): Tickets =>
  partsByParent(tickets).get(ticketId) ?? NO_PARTS;

/** Where the board shows a ticket: with its least advanced open part. */
export function boardStage({ stage }: OfficeTicket, parts: Tickets): TicketStage {
  if (SETTLED_BOARD_STAGES.has(stage) || parts.length === 0) return stage;
  const open = parts.filter((part) => !SETTLED_BOARD_STAGES.has(part.stage));
  return firstStage(open, BOARD_STAGE_ORDER) ?? stage;
}

/** What a split ticket is called: after its least advanced part, where one that ended early comes first. */
export function effectiveStage({ stage }: OfficeTicket, parts: Tickets): TicketStage {
  if (stage === 'done') return stage;
  return firstStage(parts, EFFECTIVE_STAGE_ORDER) ?? stage;
}

interface TicketRunState {
  /** Nothing of it is open, so it can be cleared. */
  readonly over: boolean;
  readonly running: boolean;
  /** It was stopped and can be started again. */
  readonly again: boolean;
}
export function ticketRunState(
  { stage, startedAgainAs }: OfficeTicket,
  parts: Tickets,
): TicketRunState {
  const isFinished = FINISHED_STAGES.has(stage);
  return {
    over:
      stage === 'done' || (isFinished && parts.every((part) => FINISHED_STAGES.has(part.stage))),
    running: !isFinished && stage !== 'awaiting-approval' && !startedAgainAs,
    again: stage === 'stopped' && !startedAgainAs,
  };
}

/** The whole tickets that can be cleared. The host keeps all others. */
export const finishedTickets = (tickets: Tickets, projectId?: string): OfficeTicket[] =>
  tickets.filter(
    (ticket) =>
      !ticket.ref.parentId &&
      (projectId === undefined || ticket.ref.projectId === projectId) &&
      ticketRunState(ticket, partsOf(tickets, ticket.ref.id)).over,
  );

export function withoutSplitParents(tickets: Tickets): OfficeTicket[] {
  const parts = partsByParent(tickets);
  return tickets.filter(({ ref }) => ref.parentId || !parts.has(ref.id));
}

/** Why a ticket was stopped, in one line. */
export function stoppedNote({ history }: OfficeTicket, parts: Tickets): string {
  const stopped = parts
    .filter(({ stage }) => stage === 'stopped')
    .reduce<OfficeTicket | undefined>(
      (newest, part) => (newest && newest.updatedAt >= part.updatedAt ? newest : part),
      undefined,
    );
  const note = stopped?.history.at(-1)?.note || history.at(-1)?.note || '';
  return note.replace(/^Needs you\s*[—–-]\s*/i, '').split('\n', 1)[0] ?? '';
}

/** The ticket, or other record, that an inbox item is about. */
export function inboxTicketId(itemId: string): string | null {
  if (!itemId.startsWith('inbox-') || itemId.startsWith('inbox-auto-')) return null;
  return itemId.slice('inbox-'.length).replace(/-r\d+$/, '');
}

type ScopeLabels = Readonly<Record<ProjectGrant['scope'], string>>;
const SCOPE_LABELS: ScopeLabels = {
  read: 'Read only',
  propose: 'Propose changes',
  run: 'Propose + run commands',
};
const ROOM_SCOPE_LABELS: ScopeLabels = {
  read: 'Read only',
  propose: 'Make files',
  run: 'Make files + run tools',
};
/** What the company may do in a project, or in a room without code. */
export const scopeLabels = (isRoom: boolean) => (isRoom ? ROOM_SCOPE_LABELS : SCOPE_LABELS);

const PROVIDER_LABELS: Readonly<Record<string, string>> = {
  anthropic: 'Claude',
  openai: 'Codex',
  zai: 'Z.ai',
  cursor: 'Cursor',
  openrouter: 'OpenRouter',
  local: 'Local',
};
export const providerLabel = (providerId: string) => PROVIDER_LABELS[providerId] ?? providerId;

export type PoolSwitch = Exclude<keyof NonNullable<HqCompany['pool']>, 'quickModel'>;
export const POOL_SWITCHES: readonly {
  readonly key: PoolSwitch;
  readonly label: string;
  readonly hint: string;
}[] = [
  {
    key: 'failover',
    label: 'Keep work going',
    hint: 'Try another connected provider when a model reaches its limit.',
  },
  {
    key: 'crossReview',
    label: 'Cross-model review',
    hint: 'Have another provider review the code when one is available.',
  },
  {
    key: 'routing',
    label: 'Route routine work',
    hint: 'Use a fast model for summaries and other short turns.',
  },
];

/** The settings of the office and their choices. */
export const OFFICE_SETTING_CHOICES = [
  {
    key: 'pace',
    label: 'Walking pace',
    choices: [
      { value: 'slow', label: 'Slow' },
      { value: 'normal', label: 'Normal' },
      { value: 'brisk', label: 'Brisk' },
      { value: 'fast', label: 'Fast' },
      { value: 'instant', label: 'Instant' },
    ],
  },
  {
    key: 'lighting',
    label: 'Light',
    choices: [
      { value: 'day', label: 'Day' },
      { value: 'evening', label: 'Evening' },
      { value: 'night', label: 'Night' },
    ],
  },
  {
    key: 'theme',
    label: 'Finish',
    choices: [
      { value: 'light', label: 'Light' },
      { value: 'studio', label: 'Studio' },
      { value: 'night', label: 'Night' },
    ],
  },
  {
    key: 'motion',
    label: 'Motion',
    hint: 'Reduced puts people straight where they are going, with no gliding camera.',
    choices: [
      { value: 'full', label: 'Full' },
      { value: 'reduced', label: 'Reduced' },
    ],
  },
  {
    key: 'tags',
    label: 'Tags over people',
    hint: 'Off still shows who is waiting for you or has answered you.',
    choices: [
      { value: 'on', label: 'All' },
      { value: 'off', label: 'Only what needs you' },
    ],
  },
] as const;

export const PLUS_ICON = 'plus' satisfies IconName;

const MINUTE_MS = 60_000;
/** How long something has been going on: "now", "12m", "3h", "2d". */
export function ageLabel(ms: number): string {
  const minutes = Math.max(0, Math.floor(ms / MINUTE_MS));
  if (minutes < 1) return 'now';
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h` : `${Math.floor(hours / 24)}d`;
}
