/*
 * Holds the state of one project's shells, fed by the stored list, by events of the host and by
 * polling. Updates pass through change(), which publishes a snapshot only when a value is a
 * different object, so helpers hand back the old object where nothing changed. Changes of the list
 * made in this window go through keep(), which also stores them. connect() brings in host events,
 * other windows' changes and the shells that still run. The two polls are started separately, and
 * the one for programs asks only about shells already marked busy.
 */
import { isWithinFolder } from '@brenvik/shared-types/paths';
import { type Stop, stopAll } from '@brenvik/shared-types/stop';
import { bridge } from '../../app/bridge';
import { writeStorage } from '../../app/storage';
import { createStore } from '../../app/store';
import {
  adoptLiveTerminals,
  applyTaskTitle,
  createShell,
  forgetShell,
  isPanelTerminalId,
  loadTerminalSessions,
  renameShell,
  reorderSessions,
  type StoredShells,
  storageKeyOf,
  type TerminalSession,
} from './shellList';

const TERMINAL_POLL_MS = 5000;
/** A program needs a moment until it is in the foreground. */
const FIRST_PROGRAM_LOOK_MS = 600;

/**
 * Both fields are missing when a shell is known to be busy only from polling, which reports no
 * command.
 */
export interface RunningCommand {
  readonly command?: string;
  readonly startedAt?: number;
}

/** A project's shells, with what the host reports about them. */
interface ProjectShells {
  readonly sessions: readonly TerminalSession[];
  /**
   * Null when no shell is selected.
   */
  readonly activeId: string | null;
  /** Shells whose process runs. */
  readonly aliveIds: ReadonlySet<string>;
  /** Shells that run a command. */
  readonly busyIds: ReadonlySet<string>;
  /** Shells that print something now. */
  readonly activeIds: ReadonlySet<string>;
  /** The agent tool in the foreground, by shell. */
  readonly programs: ReadonlyMap<string, string>;
  readonly running: ReadonlyMap<string, RunningCommand>;
  /** The host has been asked which shells run. */
  readonly ready: boolean;
}

/**
 * Shared by several fields and stores as their first value, so it must not be changed in place.
 */
const NO_IDS: ReadonlySet<string> = new Set();

function withId(ids: ReadonlySet<string>, id: string, isIn: boolean): ReadonlySet<string> {
  // The same set comes back if nothing changes, so that change() publishes nothing.
  if (ids.has(id) === isIn) return ids;
  return new Set(isIn ? [...ids, id] : [...ids].filter((other) => other !== id));
}
const isSameSet = (one: ReadonlySet<string>, other: ReadonlySet<string>) =>
  one.size === other.size && [...one].every((id) => other.has(id));

/** The store of one project. It never reads or writes the stored list of another one. */
export function createProjectShells(projectPath: string) {
  const key = storageKeyOf(projectPath);
  const { seq: storedSeq, ...stored } = loadTerminalSessions(projectPath);
  // Kept outside the snapshot: a new number alone is nothing to draw.
  let seq = storedSeq;
  const store = createStore<ProjectShells>({
    ...stored,
    aliveIds: NO_IDS,
    busyIds: NO_IDS,
    activeIds: NO_IDS,
    programs: new Map(),
    running: new Map(),
    ready: false,
  });

  function change(patch: Partial<ProjectShells>): void {
    const before = store.snapshot();
    const names = Object.keys(patch) as (keyof ProjectShells)[];
    // Compares by identity: a new set with equal contents would still be published.
    if (names.some((name) => patch[name] !== before[name])) store.set({ ...before, ...patch });
  }
  const listed = (): StoredShells => ({ ...store.snapshot(), seq });

  function keep(next: Pick<StoredShells, 'sessions'> & Partial<StoredShells>): void {
    const before = store.snapshot();
    // The default applies only to undefined, so a null passed by the caller does clear the
    // selection.
    const { sessions, activeId = before.activeId } = next;
    // Taken over before the early return. A new number alone stays in memory and is stored with
    // the next change of the list.
    seq = next.seq ?? seq;
    if (sessions === before.sessions && activeId === before.activeId) return;
    change({ sessions, activeId });
    writeStorage(key, JSON.stringify({ sessions, activeId, seq }));
  }

  /** Keeps `running` in step: it has an entry for each busy shell, and for no other. */
  function setBusy(busyIds: ReadonlySet<string>, known = store.snapshot().running): void {
    // With a and b busy and only a known as 'make', a keeps its entry and b gets an empty one.
    // Entries of shells that are no longer busy fall away here.
    const running = new Map([...busyIds].map((id) => [id, known.get(id) ?? {}]));
    const isSame =
      running.size === known.size &&
      [...running].every(([id, command]) => known.get(id) === command);
    // The old map is kept only if it was itself the one compared. A caller may pass a map with a
    // new record, and that has to be published even though the result equals it.
    const { running: before } = store.snapshot();
    change({ busyIds, running: isSame && known === before ? before : running });
  }
  const markBusy = (id: string, busy: boolean) =>
    setBusy(withId(store.snapshot().busyIds, id, busy));
  const markAlive = (id: string, alive: boolean) =>
    change({ aliveIds: withId(store.snapshot().aliveIds, id, alive) });

  /** Takes over a list that another window changed, but not its selection. It is not stored again: that would never end. */
  function followStorage(event: StorageEvent): void {
    if (event.key !== key) return;
    const loaded = loadTerminalSessions(projectPath);
    const { activeId } = store.snapshot();
    // The number must not go back, or ids given here could repeat theirs: 4 here and 9 there give
    // 9, 4 here and 3 there leave 4.
    seq = Math.max(seq, loaded.seq);
    change({
      sessions: loaded.sessions,
      activeId: loaded.sessions.some(({ id }) => id === activeId) ? activeId : loaded.activeId,
    });
  }

  function forget(id: string): void {
    // The living shells are passed on because the next selection is sought among them first.
    const { aliveIds } = store.snapshot();
    keep(forgetShell(listed(), id, aliveIds));
    markAlive(id, false);
    markBusy(id, false);
  }

  /** Finds the shells that still run. They go on when a page is closed or loaded again. */
  async function findLive(signal: AbortSignal): Promise<void> {
    // A failed or unavailable list gives undefined. The stored list then stays as it is, and the
    // store still becomes ready below.
    const live = await bridge.terminal?.list?.(projectPath).catch(() => undefined);
    if (signal.aborted) return;
    if (live) {
      const known = new Set(store.snapshot().sessions.map(({ id }) => id));
      // A shell already in the list counts wherever its folder is now; an unknown one must be
      // inside the project.
      const ours = live.filter(
        ({ id, cwd }) =>
          !isPanelTerminalId(id) && (known.has(id) || (cwd && isWithinFolder(cwd, projectPath))),
      );
      change({ aliveIds: new Set(ours.map(({ id }) => id)) });
      keep(adoptLiveTerminals(listed(), ours, projectPath));
    }
    // Set before the titles are asked for, so that a slow answer there does not hold up whoever
    // waits for this.
    change({ ready: true });
    const titles = await bridge.terminal?.taskTitles?.().catch(() => undefined);
    if (signal.aborted) return;
    for (const [id, title] of Object.entries(titles ?? {})) takeTaskTitle(id, title);
  }
  const takeTaskTitle = (id: string, title: string) =>
    keep({ sessions: applyTaskTitle(store.snapshot().sessions, id, title) });

  /** Follows the host as long as the project is on screen. */
  function connect(): Stop {
    const visit = new AbortController();
    const { terminal } = bridge;
    const stops = [
      terminal?.onTaskTitle?.(({ id, title }) => takeTaskTitle(id, title)),
      terminal?.onRemoteCreated?.((created) => {
        const { id, cwd } = created;
        if (isPanelTerminalId(id) || !cwd || !isWithinFolder(cwd, projectPath)) return;
        markAlive(id, true);
        keep(adoptLiveTerminals(listed(), [created], projectPath));
      }),
      terminal?.onBusy?.(({ id, busy, command, startedAt }) => {
        const { busyIds, running } = store.snapshot();
        // An event that names neither command nor start leaves the earlier record alone. One with
        // only a start keeps the earlier command, but one with only a command drops the earlier
        // start.
        const isKnown = command !== undefined || startedAt !== undefined;
        const known = command ?? running.get(id)?.command;
        const record = {
          ...(known !== undefined && { command: known }),
          ...(startedAt !== undefined && { startedAt }),
        };
        setBusy(
          withId(busyIds, id, busy),
          busy && isKnown ? new Map(running).set(id, record) : running,
        );
      }),
      terminal?.onActivity?.(({ id, active }) =>
        change({ activeIds: withId(store.snapshot().activeIds, id, active) }),
      ),
      terminal?.onRemoteKilled?.(forget),
    ];
    window.addEventListener('storage', followStorage);
    // Comes after the listeners are on, so that a shell created while the host is answering is not
    // missed.
    void findLive(visit.signal);
    return stopAll([
      () => visit.abort(),
      () => window.removeEventListener('storage', followStorage),
      ...stops.filter((stop) => stop !== undefined),
    ]);
  }

  async function lookWhoIsBusy(signal: AbortSignal): Promise<void> {
    const { sessions, aliveIds, busyIds } = store.snapshot();
    const alive = sessions.map(({ id }) => id).filter((id) => aliveIds.has(id));
    const isBusy = (id: string) => bridge.terminal?.isBusy?.(id).catch(() => false);
    // The answers come in the order of the ids, which the lookup by index below relies on. A
    // failed question counts as not busy.
    const answers = await Promise.all(alive.map(isBusy));
    if (signal.aborted) return;
    const busy = new Set(alive.filter((_, index) => answers[index]));
    // Reusing the old set keeps a poll without news from publishing a snapshot every five seconds.
    setBusy(isSameSet(busy, busyIds) ? busyIds : busy);
  }

  async function lookWhatRuns(signal: AbortSignal): Promise<void> {
    const { busyIds, programs } = store.snapshot();
    const look = async (id: string) =>
      [id, await bridge.terminal?.program?.(id).catch(() => null)] as const;
    // Shells without a known program, or whose question failed, get no entry.
    const found = (await Promise.all([...busyIds].map(look))).flatMap(([id, program]) =>
      program ? [[id, program] as const] : [],
    );
    if (signal.aborted) return;
    const isSame =
      found.length === programs.size && found.every(([id, name]) => programs.get(id) === name);
    if (!isSame) change({ programs: new Map(found) });
  }

  return {
    projectPath,
    snapshot: store.snapshot,
    subscribe: store.subscribe,
    connect,
    watchBusy: () => repeat(lookWhoIsBusy, 0),
    watchPrograms: () => repeat(lookWhatRuns, FIRST_PROGRAM_LOOK_MS),

    select: (id: string) => keep({ ...listed(), activeId: id }),
    /** Adds only the entry. The process starts when a pane shows it. */
    create(folder?: string): string {
      const next = createShell(listed(), projectPath, folder);
      // Marked before it is listed, so no snapshot shows the new shell as one whose process has
      // ended.
      markAlive(next.activeId, true);
      keep(next);
      return next.activeId;
    },
    /** Removes only the entry, not the process. */
    forget,
    close(id: string): void {
      // The entry goes at once, without waiting for the host, and does not return if the kill
      // fails.
      forget(id);
      bridge.terminal?.kill?.(id).catch(() => undefined);
    },
    rename: (id: string, text: string) =>
      keep({ sessions: renameShell(store.snapshot().sessions, id, text) }),
    markAlive,
    markBusy,
    reorder: (draggedId: string, targetId: string, before: boolean) =>
      keep({ sessions: reorderSessions(store.snapshot().sessions, draggedId, targetId, before) }),
  };
}

/**
 * The interval counts from the start, not from the first look: with a delay of 600 ms the looks
 * come at 600, 5000 and 10000 ms. Stopping also aborts the signal, so an answer still on its way
 * is dropped.
 */
function repeat(look: (signal: AbortSignal) => Promise<void>, delayMs: number): Stop {
  const visit = new AbortController();
  const first = setTimeout(() => void look(visit.signal), delayMs);
  const timer = setInterval(() => void look(visit.signal), TERMINAL_POLL_MS);
  return () => {
    visit.abort();
    clearTimeout(first);
    clearInterval(timer);
  };
}
