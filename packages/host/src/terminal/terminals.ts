import { relative, resolve } from 'node:path';
import {
  failure,
  type TerminalCreateAnswer,
  type TerminalInfo,
  type TerminalOutput,
  type TerminalSize,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { readProcesses } from './processes';
import { Session } from './session';
import { startShell } from './startShell';

const DEFAULT_SIZE: TerminalSize = { cols: 80, rows: 24 };
const LARGEST = 5000;
/** How long a tab may be on its way from one window to another. */
const TRANSFER_MS = 30_000;

const isSize = (value: number | undefined): value is number =>
  Number.isInteger(value) && Number(value) > 0 && Number(value) <= LARGEST;

function liesIn(folder: string, path: string): boolean {
  const way = relative(resolve(folder), resolve(path));
  return !way.startsWith('..') && !resolve(path, way).startsWith('..');
}

/** All terminals of this host, by the ids that the pages chose. */
export class Terminals {
  private readonly sessions = new Map<string, Session>();
  private readonly starting = new Map<string, Promise<TerminalCreateAnswer>>();
  /** By terminal id: the client that gives it away. */
  private readonly transfers = new Map<string, string>();

  constructor(private readonly core: HostCore) {}

  get(id: string): Session | undefined {
    return this.sessions.get(id);
  }

  list(projectPath?: string | null): TerminalInfo[] {
    const all = [...this.sessions.values()].map(({ info }) => info);
    return projectPath ? all.filter(({ cwd }) => liesIn(projectPath, cwd)) : all;
  }

  /** Starts a terminal, or joins it: then the client first gets what it shows. */
  async create(
    clientId: string,
    id: string,
    cwd: string,
    cols?: number,
    rows?: number,
  ): Promise<TerminalCreateAnswer> {
    await this.starting.get(id);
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

  write(id: string, data: string): boolean {
    const session = this.sessions.get(id);
    session?.write(data);
    return session !== undefined;
  }

  /** Every accepted call is told to every window, also one that changes nothing: senders count their own. */
  resize(id: string, cols: number, rows: number): void {
    const session = this.sessions.get(id);
    if (!session || !isSize(cols) || !isSize(rows)) return;
    session.resize({ cols, rows });
    this.core.events.emit('terminal:sizeChanged', { id, cols, rows });
  }

  kill(clientId: string, id: string): void {
    // The window that a tab left closes its own copy: the terminal goes on in the other one.
    if (this.transfers.get(id) === clientId) return;
    const session = this.sessions.get(id);
    if (!session) return;
    session.end();
    this.core.clients.emitToOthers(clientId, 'terminal:remoteKilled', id);
  }

  markForTransfer(clientId: string, ids: readonly string[]): void {
    for (const id of ids) {
      this.transfers.set(id, clientId);
      setTimeout(() => {
        if (this.transfers.get(id) === clientId) this.transfers.delete(id);
      }, TRANSFER_MS).unref();
    }
  }

  /** The output of a terminal that another window gave away; nothing for any other. */
  attach(id: string): TerminalOutput | null {
    const session = this.sessions.get(id);
    return this.transfers.delete(id) && session ? session.log.readFrom(0) : null;
  }

  taskTitles(): Record<string, string> {
    const titles: Record<string, string> = {};
    for (const [id, { watch }] of this.sessions) if (watch.taskTitle) titles[id] = watch.taskTitle;
    return titles;
  }

  endAll(): void {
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
    this.open(info, size, started.pty);
    this.core.clients.emitToOthers(clientId, 'terminal:remoteCreated', info);
    recordFeedEvent(this.core, 'terminal-opened', { terminalId: info.id, cwd: info.cwd });
    return { success: true, ...size };
  }

  private open(info: TerminalInfo, size: TerminalSize, pty: Session['pty']): void {
    const { id, cwd } = info;
    const session = new Session(this.core, info, size, pty, (exitCode) => {
      this.sessions.delete(id);
      this.core.events.emit(`terminal:exit:${id}`, exitCode);
      recordFeedEvent(this.core, 'terminal-exited', { terminalId: id, exitCode, cwd });
    });
    this.sessions.set(id, session);
  }
}
