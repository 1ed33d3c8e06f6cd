import type { TerminalInfo, TerminalSize } from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { endShell } from './endProcesses';
import { Follower } from './follower';
import { OutputFlow } from './outputFlow';
import { OutputLog } from './outputLog';
import { type ProcessRow, workingFolder } from './processes';
import type { SavedTerminal } from './savedTerminals';
import { Screen } from './screen';
import { ShellWatch } from './shellWatch';

/** One shell with its screen. It lives until its process has ended, with or without clients. */
export class Session {
  readonly log = new OutputLog();
  readonly screen: Screen;
  readonly watch: ShellWatch;
  private openedAt = Date.now();
  pinned = false;
  private readonly followers = new Map<string, Follower>();
  private readonly flow = new OutputFlow((text) => this.send(text));
  private readonly dataChannel: `terminal:data:${string}`;

  constructor(
    private readonly core: HostCore,
    readonly info: TerminalInfo,
    public size: TerminalSize,
    private readonly pty: IPty,
    private readonly tell: {
      readonly printed: () => void;
      readonly ended: (exitCode: number) => void;
    },
  ) {
    this.dataChannel = `terminal:data:${info.id}`;
    this.screen = new Screen(size, (answer) => {
      // A page that shows it answers by itself. The program would take a second answer for typed text.
      if (![...this.followers.values()].some((follower) => follower.isFollowing())) {
        pty.write(answer);
      }
    });
    this.watch = new ShellWatch(core, info.id, pty.pid, this.screen);
    pty.onData((text) => {
      this.flow.add(text);
      if (this.screen.isFull) void this.waitForScreen();
    });
    pty.onExit(({ exitCode, signal }) => {
      this.flow.flush();
      void Promise.all([...this.followers.values()].map((follower) => follower.finish())).then(
        () => {
          this.watch.end();
          this.screen.end();
          tell.ended(exitCode || (signal ? 128 + signal : 0));
        },
      );
    });
  }

  get pid(): number {
    return this.pty.pid;
  }

  write(data: string): void {
    this.watch.typed(data);
    this.pty.write(data);
  }

  resize(size: TerminalSize): void {
    this.size = size;
    try {
      this.pty.resize(size.cols, size.rows);
    } catch {
      // The shell has just ended, and the event will come.
    }
    this.flow.flush();
    this.screen.resize(size);
  }

  /** Whether this client follows the terminal, or has listed it and not opened it. */
  isKnownTo(clientId: string): boolean {
    return this.followers.has(clientId);
  }

  /** Notes that the client knows this terminal. It opens the terminal when it shows it. */
  introduceTo(clientId: string): Follower {
    const known = this.followers.get(clientId);
    if (known) return known;
    const { events } = this.core;
    const follower = new Follower(this.screen, {
      send: (text) => events.emitTo(clientId, this.dataChannel, text),
      taken: (whenIdle) => events.taken(clientId, whenIdle),
    });
    this.followers.set(clientId, follower);
    return follower;
  }

  /** Sends one client the screen as it is now, and from then on everything that is printed. */
  show(clientId: string): Promise<void> {
    this.forget(clientId);
    this.flow.flush();
    return this.introduceTo(clientId).show();
  }

  forget(clientId: string): void {
    this.followers.get(clientId)?.leave();
    this.followers.delete(clientId);
  }

  async describe(): Promise<SavedTerminal> {
    const { openedAt, info, size, watch, pinned } = this;
    const shown = await this.screen.printout();
    return {
      openedAt,
      info,
      size,
      shown,
      pinned,
      folder: await workingFolder(this.pid),
      ...(watch.taskTitle && { title: watch.taskTitle }),
    };
  }

  /** Begins with the text of the earlier terminal with this id, and a note for the user. */
  continueFrom({ openedAt, shown, title, pinned = false }: SavedTerminal, note: string): void {
    this.openedAt = openedAt;
    this.log.add(shown);
    this.screen.write(shown);
    this.watch.taskTitle = title;
    this.pinned = pinned;
    // The command that was running has ended without an exit code.
    this.flow.add(`\x1b]133;D\x07\r\n\x1b[2m${note}\x1b[m\r\n`);
  }

  end(rows?: ProcessRow[]): void {
    endShell(this.pty.pid, rows);
  }

  private send(text: string): void {
    this.log.add(text);
    this.screen.write(text);
    for (const follower of this.followers.values()) follower.hear(text);
    this.watch.heard(text);
    this.tell.printed();
  }

  /** The program waits, as before a real terminal. */
  private async waitForScreen(): Promise<void> {
    this.pty.pause();
    await this.screen.room();
    this.pty.resume();
  }
}
