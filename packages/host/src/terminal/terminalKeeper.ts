import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createTurns } from '@brenvik/shared-types';
import { SavedTerminals } from './savedTerminals';
import type { Session } from './session';

const LOOK_MS = 2000;
const QUIET_MS = 1500;
/** An agent may print for hours. Its screen is saved this often meanwhile. */
const PRINTING_MS = 60_000;
/** Saving takes at most this share of the time, however many terminals there are. */
const SHARE = 1 / 50;

/** Saves terminals while they run, so that they come back even after the service was killed. */
export class TerminalKeeper {
  private readonly files: SavedTerminals;
  /** The terminals that have printed since they were saved, and when they began to. */
  private readonly changed = new Map<Session, number>();
  /** One after the other, so that no older state is written over a newer one. */
  private readonly inTurn = createTurns();
  private readonly gone = new WeakSet<Session>();
  private isLooking = false;
  private isClosed = false;

  constructor(stateDir: string) {
    this.files = new SavedTerminals(stateDir);
  }

  load = () => this.files.load();

  opened({ info, size }: Session): void {
    this.files.add({ openedAt: Date.now(), info, size, shown: '' });
  }

  printed(session: Session): void {
    if (!this.changed.has(session)) this.changed.set(session, Date.now());
    if (!this.isLooking) void this.lookAfterChanges();
  }

  ended(session: Session): void {
    // Otherwise its whole history would stay in memory.
    this.changed.delete(session);
    if (this.isClosed) return;
    this.gone.add(session);
    this.files.remove(session.info.id);
  }

  /** From now on the files stay: terminals that end come back with the next service. */
  close(): void {
    this.isClosed = true;
  }

  open(): void {
    this.isClosed = false;
  }

  async writeLast(sessions: Iterable<Session>, isHandedOver: boolean): Promise<void> {
    this.close();
    await this.inTurn(() =>
      Promise.all([...sessions].map((session) => this.save(session, isHandedOver))),
    );
  }

  private async lookAfterChanges(): Promise<void> {
    this.isLooking = true;
    while (this.changed.size > 0 && !this.isClosed) {
      await pause(LOOK_MS, undefined, { ref: false });
      for (const [session, since] of this.changed) {
        const now = Date.now();
        const isQuiet = now - session.watch.lastOutputAt > QUIET_MS;
        if (this.isClosed || !(isQuiet || now - since > PRINTING_MS)) continue;
        this.changed.delete(session);
        await this.write(session);
        await pause((Date.now() - now) / SHARE, undefined, { ref: false });
      }
    }
    this.isLooking = false;
  }

  private write(session: Session): Promise<void> {
    return this.inTurn(() => this.save(session));
  }

  private async save(session: Session, isHandedOver = false): Promise<void> {
    if (this.gone.has(session)) return;
    await this.files.save({ ...(await session.describe()), isHandedOver });
    // It may have ended meanwhile.
    if (this.gone.has(session)) this.files.remove(session.info.id);
  }
}

/** The folder, or its nearest parent that still exists. */
export function nearestFolder(path: string): string {
  return existsSync(path) || dirname(path) === path ? path : nearestFolder(dirname(path));
}
