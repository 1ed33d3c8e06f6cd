import type { TerminalInfo, TerminalSize } from '@brenvik/shared-types';
import type { IPty } from 'node-pty';
import type { HostCore } from '../hostCore';
import { endShell } from './endProcesses';
import { OutputFlow } from './outputFlow';
import { OutputLog } from './outputLog';
import { MOST_WITH_CLIENTS, paceOf } from './pace';
import { type ProcessRow, workingFolder } from './processes';
import type { SavedTerminal } from './savedTerminals';
import { Screen } from './screen';
import { ShellWatch } from './shellWatch';

/** Characters that the screen may have before it to read. */
const MOST_UNREAD = 8 * 1024 * 1024;

/** One shell with its screen. It lives until its process has ended, whoever looks at it. */
export class Session {
  readonly log = new OutputLog();
  readonly screen: Screen;
  readonly watch: ShellWatch;
  private openedAt = Date.now();
  pinned = false;
  /** Clients that have had everything this terminal shows. */
  readonly followers = new Set<string>();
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
      // With a window open its own terminal answers; two answers would end up as typed text.
      if (core.clients.list().length === 0) pty.write(answer);
    });
    this.watch = new ShellWatch(core, info.id, pty.pid, this.screen);
    const pace = paceOf(pty, () => this.isFlooding());
    pty.onData((text) => {
      this.flow.add(text);
      pace();
    });
    pty.onExit(({ exitCode, signal }) => {
      void this.flow.finish().then(() => {
        this.watch.end();
        this.screen.end();
        tell.ended(exitCode || (signal ? 128 + signal : 0));
      });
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
      // Its shell has just ended; the event that says so is on its way.
    }
    this.flow.flush();
    this.screen.resize(size);
  }

  /** Gives one client the screen as it stands; what is printed meanwhile follows right after it, for everyone. */
  show(clientId: string): Promise<void> {
    this.followers.add(clientId);
    return this.flow.hold(async () => {
      for (const piece of await this.screen.capture()) {
        this.core.events.emitTo(clientId, this.dataChannel, piece);
      }
    });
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

  /** Begins with what an earlier terminal of the same id showed, and a note for those who look at it. */
  continueFrom({ openedAt, shown, title, pinned = false }: SavedTerminal, note: string): void {
    this.openedAt = openedAt;
    this.log.add(shown);
    this.screen.write(shown);
    this.watch.taskTitle = title;
    this.pinned = pinned;
    // The command that ran has ended without telling how.
    this.flow.add(`\x1b]133;D\x07\r\n\x1b[2m${note}\x1b[m\r\n`);
  }

  end(rows?: ProcessRow[]): void {
    endShell(this.pty.pid, rows);
  }

  private send(text: string): void {
    this.log.add(text);
    this.screen.write(text);
    this.core.events.emit(this.dataChannel, text);
    this.watch.heard(text);
    this.tell.printed();
  }

  private isFlooding(): boolean {
    const unread = this.screen.unread + this.flow.length;
    return unread > MOST_UNREAD || this.core.events.backlog() > MOST_WITH_CLIENTS;
  }
}
