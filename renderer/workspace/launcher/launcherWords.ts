/*
 * Small pure functions and tables that turn raw values into the launcher's words: a greeting, an
 * age, the label of a work state, and the letter and look of a changed file. A file's status goes
 * through two steps, since the letter that gitFileFlag picks is the key that gitFlagLook looks up.
 */
import type { FileStatus } from '@brenvik/shared-types';
import type { WorkState } from '@brenvik/shared-types/requests/assistant';
import type { Tone } from '../../app/controls/tone';
import { formatAgo } from '../../app/format';

interface NamedUser {
  readonly name?: string | null;
  readonly email?: string | null;
}

function firstName({ name, email }: NamedUser): string {
  // An empty or blank name splits into one empty string, which is falsy, so the email takes over.
  // "Ada Lovelace" gives "Ada"; without a name, "sam@…" gives "Sam"; with neither, the result is
  // empty.
  const [first] = name?.trim().split(/\s+/) ?? [];
  if (first) return first;
  const local = email?.split('@')[0] ?? '';
  return local.charAt(0).toUpperCase() + local.slice(1);
}

export function greeting(user: NamedUser, now = new Date()): string {
  // The hour is local, and each bound belongs to the later greeting: 4:59 is "Still up", 5:00 is
  // "Good morning", 18:00 is "Good evening".
  const hour = now.getHours();
  const words =
    hour < 5
      ? 'Still up'
      : hour < 12
        ? 'Good morning'
        : hour < 18
          ? 'Good afternoon'
          : 'Good evening';
  const name = firstName(user);
  return name ? `${words}, ${name}` : words;
}

/** An age in a sentence: "4m ago", "Just now", "12 Nov". */
export function formatAgoLong(time: number, now = Date.now()): string {
  const age = formatAgo(time, now);
  if (age === 'now') return 'Just now';
  // Only a bare count with its unit takes "ago". A date such as "12 Nov" passes unchanged.
  return /^\d+[mhd]$/.test(age) ? `${age} ago` : age;
}

export const WORK_STATE_LABELS: Readonly<Record<WorkState, string>> = {
  proposed: 'Proposed',
  ready: 'Ready',
  running: 'Running',
  waiting_for_user: 'Waiting for you',
  blocked: 'Blocked',
  needs_review: 'Needs review',
  completed: 'Done',
  deferred: 'Deferred',
  cancelled: 'Cancelled',
  unknown: 'Unknown',
};

/** One letter for the state of a file. A conflict comes first, then the working copy, then the index. */
export function gitFileFlag({ index, working_dir }: Pick<FileStatus, 'index' | 'working_dir'>) {
  const codes = [working_dir.trim(), index.trim()];
  // With index "R" and working_dir "M" the result is "M"; with working_dir blank it is "R"; with
  // both blank it falls back to "M".
  return ['?', 'U'].find((code) => codes.includes(code)) ?? (codes.find(Boolean) || 'M');
}

const FLAGS: Readonly<Record<string, { word: string; tone?: Tone }>> = {
  '?': { word: 'untracked', tone: 'success' },
  A: { word: 'added', tone: 'success' },
  D: { word: 'deleted', tone: 'danger' },
  U: { word: 'conflict', tone: 'warn' },
  R: { word: 'renamed' },
};
/**
 * Letters without an entry, "M" among them, read as modified and have no tone.
 */
export const gitFlagLook = (flag: string): { word: string; tone?: Tone } =>
  FLAGS[flag] ?? { word: 'modified' };
