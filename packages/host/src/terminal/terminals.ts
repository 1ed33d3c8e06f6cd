import { resolve } from 'node:path';
import {
  failure,
  isWithinFolder,
  type TerminalCreateAnswer,
  type TerminalInfo,
  type TerminalOutput,
  type TerminalSize,
} from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { readProcesses } from './processes';
import { Session } from './session';
import { startShell } from './startShell';
import { nearestFolder, TerminalKeeper } from './terminalKeeper';

const DEFAULT_SIZE: TerminalSize = { cols: 80, rows: 24 };
const LARGEST = 5000;
/** How long the move of a tab to another window may take. */
const TRANSFER_MS = 30_000;
/** When a planned restart has not come after this time, the service goes on as before. */
const RESTART_MS = 30_000;

interface Transfer {
  readonly giver: string;
  readonly at: number;
  isTaken: boolean;
}

const isSize = (value: number | undefined): value is number =>
  Number.isInteger(value) && Number(value) > 0 && Number(value) <= LARGEST;

export const RESTART_NOTE =
  'Brenvik updated its background service — this is a new shell, in the same folder.';

export const LOSS_NOTE =
  "Brenvik's background service had ended — this is a new shell, in the same folder.";

/** All terminals of this host, by the ids that the pages chose. */
export class Terminals {
  private readonly sessions = new Map<string, Session>();
  private readonly starting = new Map<string, Promise<TerminalCreateAnswer>>();
  /** Terminals whose tabs move to another window. */
  private readonly transfers = new Map<string, Transfer>();
  private keeper: TerminalKeeper | undefined;
  private isLeaving = false;
  private isHandedOver = false;
  private staying: NodeJS.Timeout | undefined;

  constructor(private readonly core: HostCore) {}

  get(id: string): Session | undefined {
    return this.sessions.get(id);
  }

  all(): Session[] {
    return [...this.sessions.values()];
  }

  /** Called by a page that has just loaded. It then opens the terminals that it shows. */
  list(clientId: string, projectPath?: string | null): TerminalInfo[] {
    const found = this.all().filter(
      ({ info }) => !projectPath || isWithinFolder(info.cwd, resolve(projectPath)),
    );
    for (const session of found) {
      session.introduceTo(clientId);
      session.watch.retell(clientId);
    }
    return found.map(({ info }) => info);
  }

  /**
   * The terminal that a page uses. After a lost connection or a restart of the service, the page has missed output, so it
   * gets the whole screen again.
   */
  usedBy(clientId: string, id: string): Session | undefined {
    const session = this.sessions.get(id);
    if (session && !session.isKnownTo(clientId) && this.core.clients.get(clientId)) {
      void session.show(clientId);
    }
    return session;
  }

  forgetClient(clientId: string): void {
    for (const session of this.sessions.values()) session.forget(clientId);
  }

  /** Starts a terminal. When it runs already, the client first gets its screen. */
  async create(
    clientId: string,
    id: string,
    cwd: string,
    cols?: number,
    rows?: number,
  ): Promise<TerminalCreateAnswer> {
    while (this.starting.has(id)) await this.starting.get(id);
    const live = this.sessions.get(id);
    if (live) {
      await live.show(clientId);
      return { success: true, ...live.size };
    }
    const size = isSize(cols) && isSize(rows) ? { cols, rows } : DEFAULT_SIZE;
    const start = this.start(clientId, { id, cwd }, size);
    this.starting.set(id, start);
    return start.finally(() => this.starting.delete(id));
  }

  async write(clientId: string, id: string, data: string): Promise<boolean> {
    // Users type on while a shell starts.
    if (this.starting.has(id)) await this.starting.get(id);
    const session = this.usedBy(clientId, id);
    session?.write(data);
    return session !== undefined;
  }

  /** Every accepted call is reported to all windows, even without a change, because the senders count their own. */
  resize(clientId: string, id: string, cols: number, rows: number): void {
    const session = this.usedBy(clientId, id);
    if (!session || !isSize(cols) || !isSize(rows)) return;
    session.resize({ cols, rows });
    this.core.events.emit('terminal:sizeChanged', { id, cols, rows });
  }

  kill(clientId: string, id: string): void {
    // A window that gave a tab away closes its own copy of it, and the terminal runs on in the other window.
    if (this.transferOf(id)?.giver === clientId) return;
    const session = this.sessions.get(id);
    if (!session) return;
    session.end();
    this.core.clients.emitToOthers(clientId, 'terminal:remoteKilled', id);
  }

  markForTransfer(giver: string, ids: readonly string[]): void {
    for (const id of ids) this.transfers.set(id, { giver, at: Date.now(), isTaken: false });
  }

  /** The output of a terminal that another window gave away. It is answered once, and for no other terminal. */
  attach(id: string): TerminalOutput | null {
    const transfer = this.transferOf(id);
    const session = this.sessions.get(id);
    if (!session || !transfer || transfer.isTaken) return null;
    transfer.isTaken = true;
    return session.log.readFrom(0);
  }

  private transferOf(id: string): Transfer | undefined {
    const transfer = this.transfers.get(id);
    if (transfer && Date.now() - transfer.at > TRANSFER_MS) this.transfers.delete(id);
    return this.transfers.get(id);
  }

  /** Shells that only wait at their prompt, unpinned, with nobody connected who could use them. */
  idle(): Session[] {
    const isInUse = (session: Session) =>
      this.core.clients.list().some(({ clientId }) => session.isKnownTo(clientId));
    return this.all().filter(
      (session) => !session.pinned && !isInUse(session) && !session.watch.isBusy(),
    );
  }

  taskTitles(): Record<string, string> {
    const titles: Record<string, string> = {};
    for (const [id, { watch }] of this.sessions) if (watch.taskTitle) titles[id] = watch.taskTitle;
    return titles;
  }

  /** Reopens the terminals of the last service, and from now on saves all terminals for the next one. */
  async reopen(): Promise<void> {
    if (this.keeper) return;
    this.keeper = new TerminalKeeper(this.core.stateDir);
    for (const saved of this.keeper.load()) {
      const { info, size, folder = info.cwd, isHandedOver } = saved;
      if (this.sessions.has(info.id)) continue;
      const started = await startShell(this.core, nearestFolder(folder), size);
      const note = isHandedOver ? RESTART_NOTE : LOSS_NOTE;
      if (started.success) this.open(info, size, started.pty).continueFrom(saved, note);
      else console.error(`[terminal] ${started.error}`);
    }
  }

  /** Saves all terminals for the next service. Clients are not told that the terminals then end. */
  async prepareRestart(isHandedOver = false): Promise<void> {
    this.isLeaving = true;
    this.isHandedOver ||= isHandedOver;
    await this.keeper?.writeLast(this.sessions.values(), this.isHandedOver);
    // When the restart does not come, clients must hear of ends again.
    clearTimeout(this.staying);
    this.staying = setTimeout(() => {
      this.isLeaving = false;
      this.isHandedOver = false;
      this.keeper?.open();
    }, RESTART_MS).unref();
  }

  endAll(): void {
    clearTimeout(this.staying);
    // Saved terminals come back with the next service, so clients are not told that they end.
    this.isLeaving = this.keeper !== undefined;
    this.keeper?.close();
    if (this.sessions.size === 0) return;
    const rows = readProcesses();
    for (const session of this.sessions.values()) session.end(rows);
  }

  private async start(
    clientId: string,
    info: TerminalInfo,
    size: TerminalSize,
  ): Promise<TerminalCreateAnswer> {
    const started = await startShell(this.core, info.cwd, size);
    if (!started.success) return failure(started.error);
    const session = this.open(info, size, started.pty);
    this.keeper?.opened(session);
    // The others hear of it, and open it when they want to show it.
    for (const client of this.core.clients.list()) session.introduceTo(client.clientId);
    session.introduceTo(clientId).begin();
    this.core.clients.emitToOthers(clientId, 'terminal:remoteCreated', info);
    recordFeedEvent(this.core, { kind: 'terminal-opened', terminalId: info.id, cwd: info.cwd });
    return { success: true, ...size };
  }

  private open(info: TerminalInfo, size: TerminalSize, pty: IPty): Session {
    const session = new Session(this.core, info, size, pty, {
      printed: () => this.keeper?.printed(session),
      ended: (exitCode) => this.ended(session, exitCode),
    });
    this.sessions.set(info.id, session);
    return session;
  }

  private ended(session: Session, exitCode: number): void {
    const { id, cwd } = session.info;
    this.sessions.delete(id);
    if (this.isLeaving) return;
    this.keeper?.ended(session);
    this.core.events.emit(`terminal:exit:${id}`, exitCode);
    recordFeedEvent(this.core, { kind: 'terminal-exited', terminalId: id, exitCode, cwd });
  }
}
