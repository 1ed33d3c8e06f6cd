import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createTurns } from '@brenvik/shared-types';
import { SavedTerminals } from './savedTerminals';
import type { Session } from './session';

const LOOK_MS = 2000;
const QUIET_MS = 1500;
/** An agent may print for hours: what it shows is then written down this often. */
const PRINTING_MS = 60_000;
/** Writing down may take this part of the time, however many terminals there are. */
const SHARE = 1 / 50;

/** Writes terminals down while they live, so that even a killed service leaves them behind. */
export class TerminalKeeper {
  private readonly files: SavedTerminals;
  /** What has printed since it was written down, and when it began to. */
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
    // Its whole history would wait here to be written for nobody.
    this.changed.delete(session);
    if (this.isClosed) return;
    this.gone.add(session);
    this.files.remove(session.info.id);
  }

  /** From here on the files stay as they are: what ends now comes back with the next service. */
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

/** The folder itself, or what is left of the way to it. */
export function nearestFolder(path: string): string {
  return existsSync(path) || dirname(path) === path ? path : nearestFolder(dirname(path));
}
