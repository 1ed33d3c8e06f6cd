import { readStorage, readStoredJson, writeStorage } from '../../app/storage';
import type { RunLog } from '../store/hqState';

/** The share of the screen's width that the wall of terminals takes. */
export const HQ_WALL_MIN_SHARE = 0.08;
export const HQ_WALL_MAX_SHARE = 0.8;
const HALF = 0.5;

/** In pixels. */
export const HQ_WALL_GAP = 8;
export const HQ_TILE_MIN_WIDTH = 300;
export const HQ_TILE_MIN_HEIGHT = 190;
/** 0 fits the columns to the space. */
export const TERMINAL_COLUMN_CHOICES = [0, 1, 2, 3, 4] as const;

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
