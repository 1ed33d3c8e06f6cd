import type {
  AgentRequirements,
  AgentTrigger,
  OfficeAgentView,
  OfficeState,
  OfficeTicket,
  StaffAgent,
} from '@brenvik/shared-types';
import { FEED_EVENTS } from '@brenvik/shared-types';
import type { KeyboardEvent } from 'react';
import type { ChatModel } from '../../app/connectedModels';
import { AGENT_PHASE_LABELS, formatTokens, hasWord, type RoleId } from '../store/labels';
import { partsOf, providerLabel, SETTLED_BOARD_STAGES } from '../store/stages';

export interface StatusLine {
  readonly text: string;
  readonly kind: 'backend' | 'queued' | 'user' | 'stalled' | 'blocked' | 'fallback' | 'working';
}

interface StatusContext {
  /** Why the company could not be reached, or not be restored whole. */
  readonly backendError?: string | null;
  readonly ticket?: OfficeTicket;
  readonly agentId?: string;
}

const RESTORED_IN_PART = 'Some of the office';
const NO_MODEL = /not taking work|no model|not connected|usage limit/i;
const LIMIT = /limit|quota|429/i;

/**
 * The one sentence that says what an agent does, or why its work is held up. Cards, windows and the floor all show it.
 */
export function blockerLine(
  office: OfficeState,
  roster: readonly StaffAgent[],
  { backendError, ticket, agentId }: StatusContext,
): StatusLine | undefined {
  if (backendError) {
    const isWhole = backendError.startsWith(RESTORED_IN_PART);
    return {
      text: isWhole ? backendError : `Backend unreachable — ${backendError}`,
      kind: 'backend',
    };
  }
  const personId = agentId ?? (ticket && personOn(office, ticket));
  const view = personId ? office.agents[personId] : undefined;

  if (ticket && openQuestions(office).some(({ title }) => hasWord(title, ticket.ref.key)))
    return { text: 'Waiting for your answer', kind: 'user' };
  const other = ticket && view && otherWork(office, view, ticket);
  if (other) {
    const name = roster.find(({ id }) => id === personId)?.name;
    const lane = name ? `${name}'s` : 'their';
    return { text: `Queued behind ${other.ref.key} in ${lane} lane`, kind: 'queued' };
  }
  if (isAskingUser(office, personId, ticket !== undefined))
    return { text: 'Waiting for your answer', kind: 'user' };
  if (view?.stalled)
    return {
      text: `Stalled — ${view.stalled.replace(/\.$/, '')}; retrying the turn`,
      kind: 'stalled',
    };
  if (view?.phase === 'failed' && NO_MODEL.test(view.detail ?? ''))
    return { text: "No model left — connect one or change this person's model", kind: 'blocked' };
  if (view?.fallback) {
    const { from, to, reason } = view.fallback;
    const problem = LIMIT.test(reason) ? 'limit reached' : 'unavailable';
    return {
      text: `${providerLabel(from.provider)} ${problem} — trying ${to.model}`,
      kind: 'fallback',
    };
  }
  if (ticket?.stage === 'stopped')
    return {
      text: ticket.history.at(-1)?.note || 'Stopped — needs your decision',
      kind: 'blocked',
    };
  if (view && !WITHOUT_WORK.has(view.phase)) {
    const does = view.detail || view.reason || 'Working';
    // A developer's run begins with nothing but the key, which the card shows already.
    const text = does === ticket?.ref.key ? AGENT_PHASE_LABELS[view.phase] : does;
    return { text, kind: 'working' };
  }
  return undefined;
}

const WITHOUT_WORK: ReadonlySet<OfficeAgentView['phase']> = new Set([
  'idle',
  'done',
  'queued',
  'failed',
]);
/** At work right now: a paused agent is not. */
export const isWorking = ({ phase }: OfficeAgentView) =>
  !WITHOUT_WORK.has(phase) && phase !== 'paused';

export const isOpenTicket = ({ stage }: OfficeTicket) => !SETTLED_BOARD_STAGES.has(stage);

/** Who has the ticket in hand, or the first open part of it. */
function personOn({ tickets }: OfficeState, ticket: OfficeTicket): string | undefined {
  const part = ticket.ref.parentId ? ticket : partsOf(tickets, ticket.ref.id).find(isOpenTicket);
  return part?.tester ?? part?.reviewer ?? part?.assignee ?? ticket.assignee;
}

/** The newest other ticket that the person works on. */
function otherWork(
  { tickets }: OfficeState,
  view: OfficeAgentView,
  { ref }: OfficeTicket,
): OfficeTicket | undefined {
  const { reason } = view;
  if (!reason || !isWorking(view) || hasWord(reason, ref.key)) return undefined;
  const known = workByReason(tickets);
  if (!known.has(reason))
    known.set(
      reason,
      tickets.findLast(({ ref: { key } }) => reason.includes(key) && hasWord(reason, key)),
    );
  return known.get(reason);
}

/** A question about one ticket holds up none of the person's others. */
const isAskingUser = (office: OfficeState, personId: string | undefined, isForTicket: boolean) =>
  openQuestions(office).some(
    ({ agentId, title }) =>
      agentId === personId &&
      !(isForTicket && office.tickets.some(({ ref }) => hasWord(title, ref.key))),
  );

/** A board asks about hundreds of cards at once. What they share is computed once for each office or list. */
function once<From extends object, T>(compute: (from: From) => T) {
  const known = new WeakMap<From, T>();
  return (from: From): T => {
    const found = known.get(from) ?? compute(from);
    known.set(from, found);
    return found;
  };
}
const openQuestions = once(({ inbox, decided }: OfficeState) =>
  inbox.filter(({ id, kind }) => kind === 'question' && !decided[id]),
);
const workByReason = once(
  (_tickets: readonly OfficeTicket[]) => new Map<string, OfficeTicket | undefined>(),
);
/** Whether a model can do the agent's work, and if not, why. */
export function modelFitsAgent(
  { tools, write, bash, mcp = [], minContext }: AgentRequirements,
  model: Pick<ChatModel, 'tools' | 'contextWindow'>,
): { readonly ok: true } | { readonly ok: false; readonly reason: string } {
  if ((tools || write || bash || mcp.length > 0) && model.tools === false)
    return {
      ok: false,
      reason:
        'No tool calls through this integration — it could answer, but not read or change the project.',
    };
  if (minContext && model.contextWindow && model.contextWindow < minContext) {
    const [window, least] = [model.contextWindow, minContext].map(formatTokens);
    return {
      ok: false,
      reason: `Context window ${window} is below the ${least} this agent needs.`,
    };
  }
  return { ok: true };
}

export function triggerLabel(trigger: AgentTrigger): string {
  switch (trigger.kind) {
    case 'manual':
      return 'By hand';
    case 'cron':
      return `Schedule · ${trigger.spec}`;
    case 'feed':
      return FEED_EVENTS.find(({ id }) => id === trigger.match)?.label ?? `When ${trigger.match}`;
    case 'git':
      return `On git ${trigger.event}`;
    case 'file':
      return `When ${trigger.glob} changes`;
    case 'webhook':
      return 'Webhook';
    case 'crew':
      return `Called by ${trigger.from}`;
  }
}

const DEVELOPER_ROLES: readonly string[] = [
  'frontend',
  'backend',
  'fullstack',
  'mobile',
  'database',
  'devops',
] satisfies RoleId[];

/** The role by which lists of people are sorted. The assistant, automations and specialists have none. */
export function roleIdOf({
  position,
  specialties,
}: Pick<StaffAgent, 'position' | 'specialties'>): RoleId | null {
  switch (position) {
    case 'product-manager':
      return 'pm';
    case 'team-lead':
      return 'lead';
    case 'qa':
    case 'security':
      return position;
    case 'developer': {
      const [area = ''] = specialties ?? [];
      return DEVELOPER_ROLES.includes(area) ? (area as RoleId) : 'backend';
    }
    default:
      return null;
  }
}

const MOVES = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'];
/** Buttons of one row may stand a pixel or two higher or lower. */
const ROW_SLACK = 2;

/** The key handler of a grid of buttons: the arrows, Home and End move the focus. */
export function gridArrowNav(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: grid } = event;
  if (!MOVES.includes(key) || event.metaKey || event.ctrlKey || event.altKey) return;
  if (target instanceof Element && target.closest('input, textarea, select')) return;
  const buttons = [...grid.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const index = buttons.findIndex((button) => button.matches(':focus'));
  const from = buttons[index];
  const next = from && moveFrom(from, index, buttons, key);
  if (!next || next === from) return;
  event.preventDefault();
  next.focus();
}

function moveFrom(
  from: HTMLButtonElement,
  index: number,
  buttons: readonly HTMLButtonElement[],
  key: string,
): HTMLButtonElement | undefined {
  if (key === 'Home') return buttons[0];
  if (key === 'End') return buttons.at(-1);
  if (key === 'ArrowLeft') return buttons[index - 1];
  if (key === 'ArrowRight') return buttons[index + 1];
  const here = from.getBoundingClientRect();
  let nearest: { readonly button: HTMLButtonElement; readonly distance: number } | undefined;
  for (const button of buttons) {
    const there = button.getBoundingClientRect();
    const gap = key === 'ArrowDown' ? there.top - here.bottom : here.top - there.bottom;
    if (button === from || gap < -ROW_SLACK) continue;
    const aside = Math.abs(there.left + there.width / 2 - here.left - here.width / 2);
    const distance = 4 * gap + aside;
    if (!nearest || distance < nearest.distance) nearest = { button, distance };
  }
  return nearest?.button;
}
