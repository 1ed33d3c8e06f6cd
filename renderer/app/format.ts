import { isPathInside } from '@brenvik/shared-types/types';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The last name of a path, in either system's writing. */
export function basename(path: string): string {
  return (
    path
      .replace(/[/\\]+$/, '')
      .split(/[/\\]/)
      .at(-1) || path
  );
}

/** As the folder's own files are named: "src/tides.ts". A path that lies elsewhere stays whole. */
export const pathInside = (folder: string, path: string) =>
  path.startsWith(`${folder}/`) ? path.slice(folder.length + 1) : path;

/** "/home/robin/code" is "~/code" at home. */
export function tildePath(path: string, home: string | undefined): string {
  return home && isPathInside(home, path) ? `~${path.slice(home.length)}` : path;
}

/** "1 file", "3 files". */
export const counted = (count: number, one: string, many = `${one}s`) =>
  `${count} ${count === 1 ? one : many}`;

/** When a quota comes back: "resets in 2h". Both times in milliseconds since the epoch. */
export function formatResetsIn(resetAt: number, now = Date.now()): string {
  const left = resetAt - now;
  if (left <= 0) return 'resetting';
  if (left < HOUR) return `resets in ${Math.max(1, Math.round(left / MINUTE))}m`;
  if (left < DAY) return `resets in ${Math.round(left / HOUR)}h`;
  return `resets in ${Math.round(left / DAY)}d`;
}

/** Making one takes longer than drawing a row. */
const DATE = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short' });
/** An age for lists: now, 4m, 3h, 2d, then the date. */
export function formatAgo(time: number, now = Date.now()): string {
  const age = now - time;
  if (age < MINUTE) return 'now';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m`;
  if (age < DAY) return `${Math.floor(age / HOUR)}h`;
  if (age < 7 * DAY) return `${Math.floor(age / DAY)}d`;
  return DATE.format(time);
}

/** "42s", "3m 5s", "1h 20m". */
export function formatDuration(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  const both = (large: number, unit: string, small: number, smallUnit: string) =>
    small ? `${large}${unit} ${small}${smallUnit}` : `${large}${unit}`;
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  if (minutes < 60) return both(minutes, 'm', seconds % 60, 's');
  return both(Math.floor(minutes / 60), 'h', minutes % 60, 'm');
}

const UNITS = ['kB', 'MB', 'GB', 'TB'];

/** In steps of a thousand, as disks are sold: "1.5 kB". */
export function formatBytes(bytes: number): string {
  let size = Math.max(0, bytes);
  if (size < 1000) return `${Math.round(size)} B`;
  let unit = -1;
  while (size >= 1000 && unit < UNITS.length - 1) {
    size /= 1000;
    unit += 1;
  }
  return `${size < 10 ? size.toFixed(1) : Math.round(size)} ${UNITS[unit]}`;
}
