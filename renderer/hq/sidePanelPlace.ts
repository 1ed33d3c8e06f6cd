import { readStorage, readStoredJson, readStoredNumber, writeStorage } from '../app/storage';

const PLACE_KEY = 'brenvik-hq-side-panel-place';
export const HQ_SIDE_PANEL_WIDTH_KEY = 'brenvik-hq-side-panel-width';
const DEFAULT_WIDTH = 480;
const MIN_WIDTH = 340;
/** What the rest of the screen keeps. */
const ROOM_BESIDE = 420;

/** The folder that the side panel of the company shows, also while the user looks at other tickets. */
export interface HqSidePanelPlace {
  readonly project: string;
  /** The working tree of one of its tickets. */
  readonly worktree?: string;
}

export function loadHqSidePanelPlace(): HqSidePanelPlace | null {
  const { project, worktree }: Record<string, unknown> = Object(readStoredJson(PLACE_KEY));
  if (typeof project !== 'string') return null;
  return { project, ...(typeof worktree === 'string' && { worktree }) };
}
export const saveHqSidePanelPlace = (place: HqSidePanelPlace | null) =>
  writeStorage(PLACE_KEY, place ? JSON.stringify(place) : undefined);

export const clampHqSidePanelWidth = (width: number, windowWidth = window.innerWidth) =>
  Math.round(Math.max(MIN_WIDTH, Math.min(width, windowWidth - ROOM_BESIDE)));
export const loadHqSidePanelWidth = () =>
  clampHqSidePanelWidth(readStoredNumber(HQ_SIDE_PANEL_WIDTH_KEY, DEFAULT_WIDTH));

const GROUPING_KEY = 'brenvik.hq.railGrouping';
export type RailGrouping = 'project' | 'department';

export const loadRailGrouping = (): RailGrouping =>
  readStorage(GROUPING_KEY) === 'project' ? 'project' : 'department';
export const saveRailGrouping = (grouping: RailGrouping) => writeStorage(GROUPING_KEY, grouping);
