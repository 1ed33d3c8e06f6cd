/*
 * Turns what the user does on the screen into patches of the shared store. An action typically
 * reads the current state, works out the fields that change and hands them to `setHq` in one call,
 * so that views don't see half of a change. Window changes come from the helpers in `windows`,
 * which return the new list together with the kind in front, and both have to go into the store
 * together. Moving into the past also starts loading the log, which `readHq` needs before it can
 * replay.
 */
import { loadAgentTerminal, loadFullHqHistory, loadOlderHqEvents, reconnectHq } from './connection';
import {
  getHqState,
  type HqStage,
  setHq,
  storeColumns,
  storeFlag,
  storeOpenTerminals,
  storeStage,
} from './hqState';
import { timelineEnd } from './timeline';
import {
  closeWidgets,
  type HqWindowKind,
  isNewestWindow,
  openWidget,
  raisedWidget,
  type ScreenPoint,
  topWindow,
  windowKey,
} from './windows';

/** This near to the end of the timeline, the user means the live time. */
const NEARLY_LIVE_MS = 1000;

/**
 * Milliseconds since the company's origin, the same scale as the `ts` of the events and the
 * cursor.
 */
const now = () => Date.now() - getHqState().origin;
const hasGrant = (projectId: string) =>
  getHqState().company.grants.some((grant) => grant.projectId === projectId);
/** These stand on the floor, so the board makes way for them. */
const awayFromBoard = () => (getHqState().stage === 'board' ? { stage: storeStage('floor') } : {});

const openFeed = () => setHq({ feed: storeFlag('feed', true), ...awayFromBoard() });
const toggleFeed = () => setHq({ feed: storeFlag('feed', !getHqState().feed), ...awayFromBoard() });
const peekTicket = (floorTicket: string) => setHq({ floorTicket });

/**
 * The counter makes a repeated request differ from the one before: asking twice for the same
 * project gives n 1, then 2. The new request replaces the old one whole, so a ticket request
 * carries no project.
 */
const askBoard = (asked: { project: string } | { ticket: string }) => ({
  boardAsk: { ...asked, n: (getHqState().boardAsk?.n ?? 0) + 1 },
});

/** What the page shows of the company. None of it changes the company itself. */
export const viewActions = {
  /** Local midnight, after the company's start. */
  todayStart: () => new Date().setHours(0, 0, 0, 0) - getHqState().origin,

  // With null only the selection is cleared and the open windows stay, because spreading `false`
  // adds no fields.
  selectAgent(agentId: string | null, at?: ScreenPoint, tab?: string) {
    setHq({
      selectedAgent: agentId,
      ...(agentId !== null && openWidget(getHqState(), 'agent', { agentId, at, tab })),
    });
  },
  talkWith(agentId: string, at?: ScreenPoint) {
    viewActions.selectAgent(agentId, at, 'chat');
  },
  selectProject(projectId: string | null) {
    setHq({
      selectedProject: projectId,
      ...(projectId !== null && openWidget(getHqState(), 'project', { projectId })),
    });
  },
  // A project without a grant still gets its floor, but the selected project and the windows stay
  // as they were.
  openFloor(projectId: string) {
    setHq({
      floor: projectId,
      ...(hasGrant(projectId) && {
        selectedProject: projectId,
        ...openWidget(getHqState(), 'project', { projectId }),
      }),
    });
  },
  closeFloor: () => setHq({ floor: null }),
  setMode: (mode: string) => setHq({ mode, floor: null }),

  showBoard(project: string) {
    setHq({ selectedProject: project, stage: storeStage('board'), ...askBoard({ project }) });
  },
  focusArea(id: string | null) {
    setHq({ areaFocus: { id, n: getHqState().areaFocus.n + 1 } });
  },
  // Without a project, the selected one is kept.
  focusRoom(id: string, projectId?: string) {
    const { areaFocus, selectedProject } = getHqState();
    setHq({
      selectedProject: projectId ?? selectedProject,
      stage: storeStage('floor'),
      areaFocus: { id, n: areaFocus.n + 1 },
    });
  },
  // Selects the agent without opening a window, unlike `selectAgent`. Null clears the selection
  // and the target together.
  followOnFloor(id: string | null) {
    setHq({ selectedAgent: id, floorFollow: { id, n: getHqState().floorFollow.n + 1 } });
  },
  setStage: (stage: HqStage) => setHq({ stage: storeStage(stage), floorTicket: null }),
  getStage: () => getHqState().stage,
  // Away from the board only `floorTicket` is set and the project is ignored. On the board the
  // project is selected in the same patch as the request.
  showTicket(ticket: string, projectId?: string) {
    const { stage, selectedProject } = getHqState();
    if (stage !== 'board') return peekTicket(ticket);
    setHq({ selectedProject: projectId ?? selectedProject, ...askBoard({ ticket }) });
  },
  openTicketOnBoard(ticket: string) {
    if (getHqState().stage === 'board') setHq(askBoard({ ticket }));
    else peekTicket(ticket);
  },
  peekTicket,
  closeFloorTicket: () => setHq({ floorTicket: null }),
  // The comparison keeps a repeated report from reaching `setHq`, which would notify the
  // subscribers for nothing.
  noteBoardTicket(boardTicket: string | null) {
    if (boardTicket !== getHqState().boardTicket) setHq({ boardTicket });
  },

  toggleTerminals: () =>
    setHq({ terminals: storeFlag('terminals', !getHqState().terminals), ...awayFromBoard() }),
  toggleFeed,
  openFeed,
  toggleSidePanel: (isWanted = !getHqState().sidePanel) =>
    setHq({ sidePanel: storeFlag('sidePanel', isWanted) }),
  // An agent is in one of the two lists at most: opening takes it out of the closed ones, closing
  // does the reverse. Opening twice keeps the list as it is, without a duplicate.
  openTerminal(agentId: string) {
    const { openTerminals, closedTerminals } = getHqState();
    setHq({
      openTerminals: openTerminals.includes(agentId)
        ? openTerminals
        : storeOpenTerminals([...openTerminals, agentId]),
      closedTerminals: closedTerminals.filter((id) => id !== agentId),
    });
  },
  closeTerminal(agentId: string) {
    const { openTerminals, closedTerminals, bigTerminal } = getHqState();
    // The enlarged terminal is given up only if it is the one that closes, so that `bigTerminal`
    // does not name a closed one.
    setHq({
      openTerminals: storeOpenTerminals(openTerminals.filter((id) => id !== agentId)),
      closedTerminals: [...new Set(closedTerminals).add(agentId)],
      bigTerminal: bigTerminal === agentId ? null : bigTerminal,
    });
  },
  setTerminalColumns: (columns: number) => setHq({ terminalColumns: storeColumns(columns) }),
  toggleBigTerminal: (agentId: string) =>
    setHq({ bigTerminal: getHqState().bigTerminal === agentId ? null : agentId }),
  // Asking for the agent that is being watched already stops the watching.
  watchBrowser: (agentId: string | null) =>
    setHq({ watching: getHqState().watching === agentId ? null : agentId }),

  openStudio: (studioFor: string | null) => setHq({ studioFor }),
  /** Without a project, the dialog adds a new project or room. */
  openGrant: (projectId?: string, focus?: string) =>
    setHq({ grantDialog: { projectId, ...(focus && { focus }) } }),
  closeGrant: () => setHq({ grantDialog: null }),
  openWizard: (wizardOpen: boolean) => setHq({ wizardOpen }),
  openPalette: () => setHq({ paletteOpen: true }),
  closePalette: () => setHq({ paletteOpen: false }),

  // Following ends in both directions, because while it is set the live office is shown wherever
  // the cursor stands.
  togglePlaying: () => setHq({ playing: !getHqState().playing, following: false }),
  setSpeed: (speed: number) => setHq({ speed }),
  /** Moves the cursor to a time. The past needs the whole log, which is loaded if it is not here yet. */
  seek(time: number) {
    const end = timelineEnd(getHqState());
    // Keeps the cursor between 0 and the end. With an end of 100,000, a seek to 99,500 leaves 500
    // and follows the live time, while 99,000 leaves exactly 1000 and counts as the past.
    const cursor = Math.min(Math.max(time, 0), end);
    const following = end - cursor < NEARLY_LIVE_MS;
    setHq({ cursor, following });
    // The cursor has moved before the log is here. If loading fails, it stays there and the user
    // gets the message.
    if (!following) {
      loadFullHqHistory().catch(() =>
        setHq({ liveError: 'Could not load the history of the company.' }),
      );
    }
  },
  follow: () => setHq({ following: true, playing: true, cursor: now() }),
  loadOlder: loadOlderHqEvents,
  loadTerminal: loadAgentTerminal,
  retryState: reconnectHq,

  /** The team talks in the feed. */
  setPanel(kind: HqWindowKind) {
    if (kind === 'channel') return openFeed();
    const { selectedAgent, selectedProject } = getHqState();
    setHq(
      openWidget(getHqState(), kind, {
        ...(kind === 'agent' && { agentId: selectedAgent ?? undefined }),
        ...(kind === 'project' && { projectId: selectedProject ?? undefined }),
      }),
    );
  },
  togglePanel(kind: HqWindowKind) {
    if (kind === 'channel') return toggleFeed();
    // Without ids the key is `inbox` or `work:all`, the same that `setPanel` opens these kinds
    // under, so a second call closes what the first one opened.
    const key = windowKey(kind);
    if (getHqState().widgets.some((entry) => entry.key === key)) viewActions.closeWidget(key);
    else viewActions.setPanel(kind);
  },
  raiseWidget(key: string) {
    const { widgets } = getHqState();
    const entry = widgets.find((other) => other.key === key);
    // Raising the newest window again would use up a z value and redraw without any visible
    // change.
    if (entry && !isNewestWindow(entry)) setHq(raisedWidget(widgets, key));
  },
  closeWidget: (key: string) =>
    setHq(closeWidgets(getHqState().widgets, (entry) => entry.key === key)),
  /** Whether there was one. */
  closeTopWidget(): boolean {
    const top = topWindow(getHqState().widgets);
    if (top) viewActions.closeWidget(top.key);
    return top !== undefined;
  },
  setMultiWindow(isOn: boolean) {
    const { widgets } = getHqState();
    const top = topWindow(widgets);
    // `top` comes from the same list that is filtered, so comparing by identity keeps just that
    // window. Switching to several windows leaves the open ones alone.
    setHq({
      multiWindow: storeFlag('multiWindow', isOn),
      ...(!isOn && closeWidgets(widgets, (entry) => entry !== top)),
    });
  },
};
