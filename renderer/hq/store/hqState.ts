import {
  applyEvent,
  type Bridge,
  deriveOffice,
  type HqCompany,
  type HqSnapshot,
  type InboxDecision,
  initialOfficeState,
  messageOf,
  type OfficeEvent,
  type OfficeState,
  type Result,
  type RunLogLine,
  type StaffAgent,
  type Stop,
} from '@brenvik/shared-types';
import { type GrowingList, growingList, itemsOf } from '@brenvik/shared-types/growing-list';
import { bridge } from '../../app/bridge';
import { readStorage, readStoredJson, writeStorage } from '../../app/storage';
import { probeWebGL } from '../office/scene/webgl';
import type { HqWindowEntry, HqWindowKind } from './windows';

export type HqStage = 'floor' | 'board';

export interface RunLog {
  /** Empty when the run is not known. */
  readonly runId: string;
  /** The oldest first. */
  readonly lines: readonly RunLogLine[];
}

/** Asks a view to show something. `n` differs for each request, so the same one can be made again. */
interface ViewRequest {
  readonly id: string | null;
  readonly n: number;
}

/**
 * The page's copy of the company, and what its screens show of it. Each change makes a new record. Times are in
 * milliseconds after `origin`, except in run logs.
 */
export interface HqState {
  readonly loaded: boolean;
  /** In milliseconds since the Unix epoch. */
  readonly origin: number;
  /** The cursor follows the live time. */
  readonly following: boolean;
  /** One line at the top of the screen until the user dismisses it. */
  readonly liveError: string | null;
  /** Why the host cannot be reached, or that the office is not complete. */
  readonly backendError: string | null;
  readonly ticketDialog: {
    readonly projectId: string;
    readonly title?: string;
    readonly description?: string;
  } | null;
  readonly inboxFocus: string | null;
  readonly boardAsk: {
    readonly project?: string;
    readonly ticket?: string;
    readonly n: number;
  } | null;
  readonly floorTicket: string | null;
  /** By agent. */
  readonly runLogs: Readonly<Record<string, RunLog>>;
  readonly terminals: boolean;
  readonly feed: boolean;
  readonly sidePanel: boolean;
  /** As the board reports it. */
  readonly boardTicket: string | null;
  readonly openTerminals: readonly string[];
  /** These do not open again by themselves. */
  readonly closedTerminals: readonly string[];
  /** 0 fits them to the space. */
  readonly terminalColumns: number;
  readonly bigTerminal: string | null;
  readonly watching: string | null;
  readonly floorFollow: ViewRequest;
  readonly stage: HqStage;
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  /** The held part of the log, ordered by time. */
  readonly events: readonly OfficeEvent[];
  /** The same, for those who add to it or read only its end. It is not copied with each new event. */
  readonly log: GrowingList<OfficeEvent>;
  /** The live office. `useHq` gives the one at the cursor. */
  readonly office: OfficeState;
  /** The host's office contained the events up to this number when it was read. */
  readonly officeSeq: number;
  readonly lastSeq: number;
  readonly oldestSeq: number;
  readonly historyComplete: boolean;
  readonly cursor: number;
  readonly playing: boolean;
  readonly speed: number;
  readonly pausedAll: boolean;
  readonly selectedAgent: string | null;
  readonly selectedProject: string | null;
  readonly panel: HqWindowKind | null;
  readonly widgets: readonly HqWindowEntry[];
  readonly mode: string;
  readonly floor: string | null;
  /** Made in this page. `useHq` gives them together with those of the office. */
  readonly decisions: Readonly<Record<string, InboxDecision>>;
  readonly wizardOpen: boolean;
  readonly grantDialog: { readonly projectId?: string; readonly focus?: string } | null;
  readonly studioFor: string | null;
  readonly areaFocus: ViewRequest;
  readonly paletteOpen: boolean;
  readonly multiWindow: boolean;
}

export const DEFAULT_COMPANY: HqCompany = {
  name: 'Brenvik HQ',
  departments: [],
  grants: [],
  connections: [],
};

const STAGE_KEY = 'brenvik-hq-stage';
const OPEN_TERMINALS_KEY = 'brenvik-hq-terminals-open';
const COLUMNS_KEY = 'brenvik-hq-terminals-columns';
const FLAG_KEYS = {
  terminals: 'brenvik-hq-terminals',
  feed: 'brenvik-hq-feed',
  sidePanel: 'brenvik-hq-side-panel',
  multiWindow: 'brenvik.hq.multiWindow',
} as const;
type StoredFlag = keyof typeof FLAG_KEYS;

const readFlag = (flag: StoredFlag) => readStorage(FLAG_KEYS[flag]) === '1';
export function storeFlag(flag: StoredFlag, isOn: boolean): boolean {
  writeStorage(FLAG_KEYS[flag], isOn ? '1' : '0');
  return isOn;
}

/** The floor comes first where it can be drawn. Who has chosen it elsewhere has the feed and the terminals there. */
function readStage(): HqStage {
  const stored = readStorage(STAGE_KEY);
  if (stored === 'floor' || stored === 'board') return stored;
  return probeWebGL() ? 'floor' : 'board';
}
export function storeStage(stage: HqStage): HqStage {
  writeStorage(STAGE_KEY, stage);
  return stage;
}

function readOpenTerminals(): readonly string[] {
  const stored = readStoredJson(OPEN_TERMINALS_KEY);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}
export function storeOpenTerminals(agentIds: readonly string[]): readonly string[] {
  writeStorage(OPEN_TERMINALS_KEY, JSON.stringify(agentIds));
  return agentIds;
}

function readColumns(): number {
  const stored = Math.trunc(Number(readStorage(COLUMNS_KEY)));
  return Math.min(Math.max(stored || 0, 0), 4);
}
export function storeColumns(columns: number): number {
  writeStorage(COLUMNS_KEY, String(columns));
  return columns;
}

export function initialHqState(): HqState {
  return withEvents({
    loaded: false,
    origin: Date.now(),
    following: true,
    liveError: null,
    backendError: null,
    ticketDialog: null,
    inboxFocus: null,
    boardAsk: null,
    floorTicket: null,
    runLogs: {},
    terminals: readFlag('terminals'),
    feed: readFlag('feed'),
    sidePanel: readFlag('sidePanel'),
    boardTicket: null,
    openTerminals: readOpenTerminals(),
    closedTerminals: [],
    terminalColumns: readColumns(),
    bigTerminal: null,
    watching: null,
    floorFollow: { id: null, n: 0 },
    stage: readStage(),
    company: DEFAULT_COMPANY,
    roster: [],
    log: growingList<OfficeEvent>([]),
    office: initialOfficeState([]),
    officeSeq: 0,
    lastSeq: 0,
    oldestSeq: 1,
    historyComplete: true,
    cursor: 0,
    playing: true,
    speed: 1,
    pausedAll: false,
    selectedAgent: null,
    selectedProject: null,
    panel: null,
    widgets: [],
    mode: 'building',
    floor: null,
    decisions: {},
    wizardOpen: false,
    grantDialog: null,
    studioFor: null,
    areaFocus: { id: null, n: 0 },
    paletteOpen: false,
    multiWindow: readFlag('multiWindow'),
  });
}

/** Makes `events` an array only when somebody reads it. A copy of the record leaves it out. */
export function withEvents<Fields extends Pick<HqState, 'log'>>(
  fields: Fields,
): Fields & Pick<HqState, 'events'> {
  return Object.defineProperty(fields, 'events', {
    get: () => itemsOf(fields.log),
    enumerable: false,
  }) as Fields & Pick<HqState, 'events'>;
}

let state = initialHqState();
const listeners = new Set<() => void>();

export const getHqState = () => state;

export function subscribeHq(listener: () => void): Stop {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function setHq(patch: Partial<HqState>): void {
  state = patched(patch);
  tellListeners();
}
function patched({ events, ...patch }: Partial<HqState>): HqState {
  return withEvents({ ...state, ...patch, ...(events && { log: growingList(events) }) });
}

/** A burst of events redraws the screens this often at most. */
const BURST_MS = 50;
let toldAt = 0;
let telling: ReturnType<typeof setTimeout> | undefined;

/** The new record is current at once, but the listeners hear of a burst of changes together. */
export function setHqInBurst(patch: Partial<HqState>): void {
  state = patched(patch);
  const wait = toldAt + BURST_MS - performance.now();
  if (wait <= 0) tellListeners();
  else telling ??= setTimeout(tellListeners, wait);
}

function tellListeners(): void {
  clearTimeout(telling);
  telling = undefined;
  toldAt = performance.now();
  for (const listener of listeners) listener();
}

/** Missing in a page without the desktop's bridge. The web client's has only some of the methods. */
export const hqBridge = () => bridge.hq as Partial<Bridge['hq']> | undefined;

export const NEEDS_DESKTOP = 'The agents need the desktop app.';

/** Waits for a call that changes the company. A failure becomes the error line. */
export async function hqCall(
  call: Promise<Result> | undefined,
  text: string,
  { refresh = false } = {},
): Promise<boolean> {
  const error = await errorOf(call, text);
  if (error === undefined) return true;
  setHq({ liveError: error });
  if (refresh) void refreshHqState();
  return false;
}

async function errorOf(
  call: Promise<Result> | undefined,
  text: string,
): Promise<string | undefined> {
  if (!call) return hqBridge() ? NEEDS_DESKTOP : 'The agents are not running.';
  try {
    const answer: Result | undefined = await call;
    return answer?.success ? undefined : answer?.error || text;
  } catch (error) {
    return `${text}: ${messageOf(error)}`;
  }
}

/** Changes that are on their way to the host, and those sent since the page was loaded. */
let saving = 0;
let saved = 0;
let isReading = false;
let isReadAgain = false;

/** While `save` runs, nothing older is read back over what the user has just changed. */
export async function whileSaving<T>(save: () => Promise<T>): Promise<T> {
  saving += 1;
  saved += 1;
  try {
    return await save();
  } finally {
    saving -= 1;
    if (isReadAgain) void refreshHqState();
  }
}

/** Replaces what this page has changed itself by what the host has. Several requests at once become one. */
export async function refreshHqState(): Promise<void> {
  isReadAgain = true;
  if (isReading) return;
  isReading = true;
  while (isReadAgain && saving === 0) {
    isReadAgain = false;
    const savedBefore = saved;
    const answer = await hqBridge()
      ?.getState?.('records')
      .catch(() => undefined);
    // The answer may be older than a change that was sent meanwhile.
    if (saved !== savedBefore) isReadAgain = true;
    else if (answer && !answer.backendError) setHq(takenFrom(answer));
  }
  isReading = false;
}

function takenFrom({ company, agents, paused, ...answer }: HqSnapshot): Partial<HqState> {
  const { origin = state.origin, office, lastSeq = state.lastSeq } = answer;
  // With another origin, everything is about to be read anew.
  const isNewOffice = office && origin === state.origin;
  return {
    company: company ?? state.company,
    roster: agents,
    pausedAll: paused,
    ...(isNewOffice
      ? { office: caughtUp(office, lastSeq), officeSeq: lastSeq }
      : { office: withNewcomers(state.office, agents) }),
  };
}

/** An office knows only people who were there at its start. Others may have begun to work meanwhile. */
function withNewcomers(office: OfficeState, roster: readonly StaffAgent[]): OfficeState {
  const newcomers = roster.filter(({ id }) => !office.agents[id]);
  if (newcomers.length === 0) return office;
  const { agents } = deriveOffice(newcomers, state.events, Number.MAX_SAFE_INTEGER);
  return { ...office, agents: { ...office.agents, ...agents } };
}

/** Events may arrive before an answer that does not contain them. */
const caughtUp = (office: OfficeState, lastSeq: number): OfficeState =>
  state.events.filter(({ seq }) => seq > lastSeq).reduce(applyEvent, office);

let isCompanyKnown = false;
/** Before the first answer, the page has only the default company, and must not save it over the real one. */
export const markCompanyKnown = () => {
  isCompanyKnown = true;
};
export const isHqKnown = () => isCompanyKnown;

export async function storeCompany(company: HqCompany): Promise<boolean> {
  if (!isCompanyKnown) return false;
  return whileSaving(() =>
    hqCall(hqBridge()?.saveCompany?.(company), 'Could not save the company', { refresh: true }),
  );
}

export const saveAgent = (agent: StaffAgent, text = `Could not save ${agent.name}`) =>
  whileSaving(() => hqCall(hqBridge()?.saveAgent?.(agent), text, { refresh: true }));

/** The first agent that cannot be saved ends it, and the company stays as it is. */
export const saveAgents = (agents: readonly StaffAgent[], company: HqCompany): Promise<boolean> =>
  whileSaving(async () => {
    for (const agent of agents) {
      if (!(await saveAgent(agent))) return false;
    }
    return storeCompany(company);
  });

/** Moves an agent onto the team of one project, or to the lounge. The caller saves both records. */
export function bindToProject(
  company: HqCompany,
  agent: StaffAgent,
  projectId: string | null,
): { readonly company: HqCompany; readonly agent: StaffAgent } {
  const { homeProject: _left, ...rest } = agent;
  const grants = company.grants.map((grant) => {
    const belongs = grant.projectId === projectId;
    if (grant.team.includes(agent.id) === belongs) return grant;
    const others = grant.team.filter((id) => id !== agent.id);
    return { ...grant, team: belongs ? [...others, agent.id] : others };
  });
  return {
    company: { ...company, grants },
    agent: projectId === null ? rest : { ...rest, homeProject: projectId },
  };
}

/** The home of an agent, if that project still has the agent on its team. */
export function boundHomeProject(agent: StaffAgent, company: HqCompany): string | null {
  const { id, homeProject } = agent;
  const home = company.grants.find(({ projectId }) => projectId === homeProject);
  return homeProject && home?.team.includes(id) ? homeProject : null;
}
