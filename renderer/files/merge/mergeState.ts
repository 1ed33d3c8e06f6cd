import type { ConflictedFile, MergeState } from '@brenvik/shared-types';
import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { useFilesWatcher } from '../../app/useFilesWatcher';

const POLL_SHOWN_MS = 4000;
const POLL_IDLE_MS = 20_000;

export interface RepositoryMerge extends MergeState {
  /** git has answered. */
  readonly isReady: boolean;
}
const UNKNOWN: RepositoryMerge = { state: 'none', conflictedFiles: [], isReady: false };

interface Listener {
  readonly tell: (merge: RepositoryMerge) => void;
  /** A view on screen wants to know soon. */
  readonly isShown: boolean;
}
interface Entry {
  value: RepositoryMerge;
  readonly listeners: Set<Listener>;
  timer?: ReturnType<typeof setInterval>;
  everyMs?: number;
  reading?: Promise<void>;
}
const entries = new Map<string, Entry>();

/** What others tell about the last commit says nothing new. */
const textOf = ({ sourceCommit, ...merge }: RepositoryMerge) =>
  JSON.stringify({ ...merge, hash: sourceCommit?.hash });

/** Reads again, for all who look at the repository. A failed read changes nothing. */
export function refreshMergeState(repository: string): Promise<void> {
  const entry = entries.get(repository);
  if (!entry) return Promise.resolve();
  entry.reading ??= ask(bridge.git?.getMergeState(repository), '').then((answer) => {
    entry.reading = undefined;
    // A folder without git has nothing to merge; what was known of a repository stays.
    if (!answer.success && entry.value.isReady) return;
    const { success: _, ...merge } = answer.success ? answer : { ...UNKNOWN, success: true };
    const next = { ...UNKNOWN, ...merge, isReady: true };
    if (textOf(next) === textOf(entry.value)) return;
    entry.value = next;
    for (const { tell } of [...entry.listeners]) tell(next);
  });
  return entry.reading;
}

/** After a change in git: what is being read meanwhile may be from before it. */
export async function refreshMergeStateNow(repository: string): Promise<void> {
  await entries.get(repository)?.reading;
  await refreshMergeState(repository);
}

/** As far as the page knows by now. */
export const knownMergeOf = (repository: string) => entries.get(repository)?.value ?? UNKNOWN;

function schedule(repository: string, entry: Entry): void {
  const isShown = [...entry.listeners].some((listener) => listener.isShown);
  const everyMs = isShown ? POLL_SHOWN_MS : POLL_IDLE_MS;
  if (entry.everyMs === everyMs) return;
  clearInterval(entry.timer);
  entry.everyMs = everyMs;
  entry.timer = setInterval(() => {
    if (!document.hidden) void refreshMergeState(repository);
  }, everyMs);
}
function catchUp(): void {
  if (!document.hidden) for (const repository of entries.keys()) void refreshMergeState(repository);
}

function subscribe(repository: string, listener: Listener): Stop {
  const known = entries.get(repository);
  const entry: Entry = known ?? { value: UNKNOWN, listeners: new Set() };
  entries.set(repository, entry);
  document.addEventListener('visibilitychange', catchUp);
  entry.listeners.add(listener);
  schedule(repository, entry);
  if (entry.value.isReady) listener.tell(entry.value);
  if (!known) void refreshMergeState(repository);
  return () => {
    entry.listeners.delete(listener);
    if (entry.listeners.size > 0) return schedule(repository, entry);
    clearInterval(entry.timer);
    entries.delete(repository);
  };
}

/** A merge, rebase or picked commit under way, for as long as the view is on screen. */
export function useMergeState(repository: string, isShown: boolean): RepositoryMerge {
  const [held, setHeld] = useState({ repository, merge: entries.get(repository)?.value });
  useEffect(() => {
    if (!isShown) return;
    const tell = (merge: RepositoryMerge) => setHeld({ repository, merge });
    return subscribe(repository, { tell, isShown: true });
  }, [repository, isShown]);
  useFilesWatcher(isShown ? repository : undefined, () => void refreshMergeState(repository));
  return (held.repository === repository && held.merge) || UNKNOWN;
}

/** Whose conflicts were told already. */
const seen = new Map<string, boolean>();

/** Calls once when a repository without conflicts gets some. */
export function useConflictsAppeared(
  repository: string,
  onConflicts: (files: readonly ConflictedFile[]) => void,
): void {
  const tellConflicts = useEffectEvent(onConflicts);
  useEffect(() => {
    function tell({ conflictedFiles }: RepositoryMerge) {
      const hadSome = seen.get(repository) ?? false;
      const hasSome = conflictedFiles.length > 0;
      seen.set(repository, hasSome);
      if (hasSome && !hadSome) tellConflicts(conflictedFiles);
    }
    return subscribe(repository, { tell, isShown: false });
  }, [repository]);
  useFilesWatcher(repository, () => void refreshMergeState(repository));
}
