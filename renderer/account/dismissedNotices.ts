import { readStoredJson, writeStorage } from '../app/storage';

const KEY = 'brenvik.dismissedNotices';
const MOST_KEPT = 200;

/** The announcements that this user does not want to see again; whatever cannot be read counts as none. */
export function readDismissed(): readonly number[] {
  const stored = readStoredJson(KEY);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'number') : [];
}

/** Answers the list with the new one; the oldest give way. */
export function dismiss(dismissed: readonly number[], id: number): readonly number[] {
  const next = [...dismissed, id].slice(-MOST_KEPT);
  writeStorage(KEY, JSON.stringify(next));
  return next;
}
