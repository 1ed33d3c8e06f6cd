import { readStorage, writeStorage } from '../../app/storage';

/** In pixels. */
export const HQ_FEED_MIN_HEIGHT = 140;
export const HQ_FEED_MIN_WIDTH = 280;
const DEFAULT_HEIGHT = 260;
const DEFAULT_WIDTH = 380;
/** The most that the panel takes of the area it stands in. */
export const HQ_FEED_MAX_SHARE = 0.75;
/** Until a row was measured. */
export const HQ_FEED_ROW_HEIGHTS = { day: 30, event: 26, message: 62 } as const;
/** Rows that are drawn beyond each end of those in sight. */
export const HQ_FEED_OVERSCAN = 6;

export type FeedDock = 'left' | 'right' | 'bottom';
const DOCK_KEY = 'brenvik-hq-feed-dock';
export function loadFeedDock(): FeedDock {
  const stored = readStorage(DOCK_KEY);
  return stored === 'left' || stored === 'right' ? stored : 'bottom';
}
export const saveFeedDock = (dock: FeedDock) => writeStorage(DOCK_KEY, dock);

const SIZES = {
  height: { key: 'brenvik-hq-feed-height', otherwise: DEFAULT_HEIGHT, least: HQ_FEED_MIN_HEIGHT },
  width: { key: 'brenvik-hq-feed-width', otherwise: DEFAULT_WIDTH, least: HQ_FEED_MIN_WIDTH },
} as const;
/** The height belongs to the panel at the bottom, the width to the one at a side. */
export function loadFeedSize(side: keyof typeof SIZES): number {
  const { key, otherwise, least } = SIZES[side];
  return Math.max(Number(readStorage(key)) || otherwise, least);
}
export const saveFeedSize = (side: keyof typeof SIZES, pixels: number) =>
  writeStorage(SIZES[side].key, String(Math.round(pixels)));
