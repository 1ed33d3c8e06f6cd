export interface Activity {
  /** Something walks, glides or is dragged. */
  readonly isActive: boolean;
  /** Somebody works or stands. */
  readonly isAlive: boolean;
  readonly hasFocus: boolean;
  readonly isBare: boolean;
}

/** The least time between two drawn frames. A calm office costs two frames a second. */
export function frameIntervalMs({ isActive, isAlive, hasFocus, isBare }: Activity): number {
  if (isActive) return hasFocus && !isBare ? 0 : 1000 / 30;
  if (isAlive) return hasFocus ? 1000 / 24 : 1000 / 12;
  return hasFocus ? 500 : 1000;
}

const GAPS = 30;
const SLOW_MS = 40;
const AWAY_MS = 2000;

/** Notices when the page gets its frames too rarely. */
export function createSlowFrames() {
  let gaps: number[] = [];
  let last = 0;
  return (now: number): boolean => {
    const gap = now - last;
    const isFirst = last === 0;
    last = now;
    if (now === 0 || isFirst || gap > AWAY_MS) return false;
    gaps.push(gap);
    if (gaps.length < GAPS) return false;
    const median = gaps.sort((a, b) => a - b)[GAPS / 2] ?? 0;
    gaps = [];
    return median > SLOW_MS;
  };
}
