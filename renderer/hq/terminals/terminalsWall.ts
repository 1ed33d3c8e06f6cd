import { isResting, type OfficeAgentView } from '@brenvik/shared-types';
import { readStorage, readStoredJson, writeStorage } from '../../app/storage';
import type { RunLog } from '../store/hqState';

/** The share of the screen's width that the wall of terminals takes. */
export const HQ_WALL_MIN_SHARE = 0.08;
export const HQ_WALL_MAX_SHARE = 0.8;
const HALF = 0.5;

/** In pixels. */
const HQ_WALL_GAP = 8;
const HQ_TILE_MIN_WIDTH = 300;
const HQ_TILE_MIN_HEIGHT = 190;
/** 0 fits the columns to the space. */
export const TERMINAL_COLUMN_CHOICES = [0, 1, 2, 3, 4] as const;

/** A narrow tile can be higher, and is read as well as one that is wider and lower. */
const TILE_SHAPE = 1.6;
const MOST_FITTED_COLUMNS = 4;

/** The columns, and how high a tile is. A number of columns that the user has chosen holds, if there are as many tiles. */
export function terminalGridLayout(
  count: number,
  { width, height }: { readonly width: number; readonly height: number },
  chosen: number,
): { readonly columns: number; readonly tileHeight: number } {
  if (count === 0 || width <= 0 || height <= 0)
    return { columns: 1, tileHeight: HQ_TILE_MIN_HEIGHT };
  const measure = (columns: number) => {
    const rows = Math.ceil(count / columns);
    const tileWidth = (width - HQ_WALL_GAP * (columns - 1)) / columns;
    const tileHeight = (height - HQ_WALL_GAP * (rows - 1)) / rows;
    return { columns, tileWidth, tileHeight, score: Math.min(tileWidth / TILE_SHAPE, tileHeight) };
  };
  let best = measure(chosen > 0 ? Math.min(chosen, count) : 1);
  for (
    let columns = 2;
    chosen === 0 && columns <= Math.min(count, MOST_FITTED_COLUMNS);
    columns++
  ) {
    const next = measure(columns);
    if (next.tileWidth >= HQ_TILE_MIN_WIDTH && next.score > best.score) best = next;
  }
  const tileHeight = Math.max(Math.floor(best.tileHeight), HQ_TILE_MIN_HEIGHT);
  return { columns: best.columns, tileHeight };
}

const SHARE_KEY = 'brenvik-hq-terminals-share';
const SIDE_KEY = 'brenvik-hq-terminals-side';
const ACTIVE_ONLY_KEY = 'brenvik-hq-terminals-active-only';
const SHELLS_KEY = 'brenvik-hq-shells';

export function loadWallShare(): number {
  const share = Number(readStorage(SHARE_KEY) ?? HALF);
  return share >= HQ_WALL_MIN_SHARE && share <= HQ_WALL_MAX_SHARE ? share : HALF;
}
/** Answers the share that is possible. */
export function saveWallShare(wanted: number): number {
  const share = Math.min(Math.max(wanted, HQ_WALL_MIN_SHARE), HQ_WALL_MAX_SHARE);
  writeStorage(SHARE_KEY, String(share));
  return share;
}

export type WallSide = 'left' | 'right';
export const loadWallSide = (): WallSide => (readStorage(SIDE_KEY) === 'left' ? 'left' : 'right');
export const saveWallSide = (side: WallSide) => writeStorage(SIDE_KEY, side);

/** Only the terminals of staff who are working are shown. */
export const loadActiveOnly = () => readStorage(ACTIVE_ONLY_KEY) === '1';
export const saveActiveOnly = (isOn: boolean) => writeStorage(ACTIVE_ONLY_KEY, isOn ? '1' : '0');

/** A shell of the user beside the terminals of the staff. */
export interface HqShell {
  readonly id: string;
  readonly cwd: string;
  readonly label: string;
}
export function loadHqShells(): readonly HqShell[] {
  const stored = readStoredJson(SHELLS_KEY);
  return Array.isArray(stored) ? stored.filter(isShell) : [];
}
export const saveHqShells = (shells: readonly HqShell[]) =>
  writeStorage(SHELLS_KEY, JSON.stringify(shells));

function isShell(stored: unknown): stored is HqShell {
  const { id, cwd, label }: Record<string, unknown> = Object(stored);
  return [id, cwd, label].every((text) => typeof text === 'string');
}

/** Whether the run that a log shows is still going on. */
export const isRunLive = (log: Pick<RunLog, 'lines'> | undefined): boolean =>
  log?.lines.findLast(({ k }) => k === 'start' || k === 'end')?.k === 'start';

/** The run of an agent who has finished or failed is kept, and counts no more. */
export const isAtWork = (view: OfficeAgentView | undefined): boolean =>
  view?.runId !== undefined && !isResting(view.phase) && view.phase !== 'failed';
