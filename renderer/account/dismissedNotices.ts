import { readStoredJson, writeStorage } from '../app/storage';

const KEY = 'brenvik.dismissedNotices';
const MOST_KEPT = 200;

/** The announcements that the user has dismissed. A list that cannot be read counts as empty. */
export function readDismissed(): readonly number[] {
  const stored = readStoredJson(KEY);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'number') : [];
}

/** Adds one to the list, and removes the oldest when it gets too long. */
export function dismiss(dismissed: readonly number[], id: number): readonly number[] {
  const next = [...dismissed, id].slice(-MOST_KEPT);
  writeStorage(KEY, JSON.stringify(next));
  return next;
}
