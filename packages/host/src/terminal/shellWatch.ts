import type { HostCore } from '../hostCore';
import { type FeedNews, recordFeedEvent } from '../recordFeedEvent';
import { agentToolOf, taskOfTitle } from './agentTools';
import { foregroundCommands, runsSomething, workingFolder } from './processes';
import { endOfScreen, isOnlyReport, questionIn, questionOfNumberedMenu } from './question';
import type { Screen } from './screen';
import { type ShellSignal, ShellSignals } from './shellSignals';

/** Silence after which a shell counts as having stopped printing. */
const QUIET_MS = 1000;
/** An agent that printed this long and then fell silent has given an answer. */
const REPLY_MS = 3000;
const LINES_OF_A_REPLY = 14;

type TerminalNews =
  Extract<FeedNews, { terminalId: string }> extends infer News
    ? News extends unknown
      ? Omit<News, 'terminalId' | 'cwd'>
      : never
    : never;

interface Running {
  readonly startedAt: number;
  readonly cwd: Promise<string | undefined>;
  command?: string;
  announced?: true;
  tool?: string;
}

/**
 * Follows one shell by its output, and reports three things: a command runs (busy), a program prints (activity), a
 * program waits for an answer (waiting). No timer runs while nothing is printed.
 */
export class ShellWatch {
  lastOutputAt = Date.now();
  lastCommand = '';
  taskTitle: string | undefined;
  private readonly signals = new ShellSignals();
  private windowTitle = '';
  private marksSeen = false;
  private running: Running | undefined;
  private printingSince: number | undefined;
  /** What the user has typed since the last Enter or other control key. */
  private typedText = '';
  /** What the shell waits to have answered. */
  private question: string | undefined;
  private quiet: NodeJS.Timeout | undefined;

  constructor(
    private readonly core: HostCore,
    private readonly id: string,
    private readonly shell: number,
    private readonly screen: Screen,
  ) {}

  heard(text: string): void {
    this.lastOutputAt = Date.now();
    if (this.printingSince === undefined) {
      this.printingSince = this.lastOutputAt;
      this.core.events.emit('terminal:activity', { id: this.id, active: true });
    }
    this.setWaiting(undefined);
    for (const signal of this.signals.read(text)) this.take(signal);
    // The text of a command comes right after its start. A shell that sends no text is busy as well.
    this.announceStart();
    this.quiet ??= setTimeout(() => this.listenOn(), QUIET_MS);
  }

  typed(input: string): void {
    if (isOnlyReport(input)) return;
    this.setWaiting(undefined);
    const line = (this.typedText + input).split(/\p{Cc}/u).at(-1) ?? '';
    this.typedText = line.slice(-100);
  }

  /** Sends the current state to a page that has just loaded, or was away. From then on it gets every change. */
  retell(clientId: string): void {
    const { id, running, question } = this;
    const { events } = this.core;
    const waiting = { id, waiting: question !== undefined, ...(question && { question }) };
    events.emitTo(clientId, 'terminal:busy', running ? this.busy(running) : { id, busy: false });
    events.emitTo(clientId, 'terminal:waiting', waiting);
    events.emitTo(clientId, 'terminal:activity', { id, active: this.printingSince !== undefined });
  }

  isBusy(): boolean {
    return this.marksSeen ? this.running !== undefined : runsSomething(this.shell);
  }

  /** The agent tool in the foreground, if there is one. */
  program(): string | undefined {
    if (this.running?.tool) return this.running.tool;
    const tool = foregroundCommands(this.shell).map(agentToolOf).find(Boolean);
    if (this.running && tool) {
      this.running.tool = tool;
      this.nameTask();
    }
    return tool;
  }

  /** The question that a program waits to have answered. */
  get waitsFor(): string | undefined {
    return this.question;
  }

  end(): void {
    clearTimeout(this.quiet);
    this.setWaiting(undefined);
    if (this.printingSince !== undefined) {
      this.core.events.emit('terminal:activity', { id: this.id, active: false });
    }
    if (this.running) this.commandEnded(undefined);
  }

  private take(signal: ShellSignal): void {
    if (signal.kind === 'title') {
      this.takeTitle(signal.text);
      return;
    }
    if (signal.kind === 'ended') {
      this.announceStart();
      this.commandEnded(signal.exitCode);
    } else if (signal.kind === 'started') {
      this.marksSeen = true;
      this.running = { startedAt: Date.now(), cwd: workingFolder(this.shell) };
    } else if (this.running && !this.running.announced) {
      this.running.command = signal.text;
      this.lastCommand = signal.text;
    }
  }

  private announceStart(): void {
    const { running, core } = this;
    if (!running || running.announced) return;
    running.announced = true;
    core.events.emit('terminal:busy', this.busy(running));
    const { command } = running;
    if (command) void this.tell(running, { kind: 'command-started', command });
  }

  private busy({ startedAt, command }: Running) {
    return { id: this.id, busy: true, startedAt, ...(command && { command }) };
  }

  private commandEnded(exitCode: number | undefined): void {
    const { running, id, core } = this;
    if (!running) return;
    this.running = undefined;
    core.events.emit('terminal:busy', { id, busy: false });
    const durationMs = Date.now() - running.startedAt;
    const { command = '', tool } = running;
    if (tool) void this.tell(running, { kind: 'agent-finished', command, durationMs });
    else if (exitCode !== undefined) {
      void this.tell(running, { kind: 'command-finished', command, durationMs, exitCode });
    }
  }

  /** Shells set titles as well, but only agents name a task there, sometimes before we know that an agent runs. */
  private takeTitle(text: string): void {
    this.windowTitle = text;
    if (this.running && this.program()) this.nameTask();
  }

  private nameTask(): void {
    const { tool, command } = this.running ?? {};
    const title = tool && taskOfTitle(this.windowTitle, tool, command);
    if (!title || title === this.taskTitle) return;
    this.taskTitle = title;
    this.core.events.emit('terminal:taskTitle', { id: this.id, title });
  }

  private listenOn(): void {
    const silentMs = Date.now() - this.lastOutputAt;
    if (silentMs < QUIET_MS) {
      this.quiet = setTimeout(() => this.listenOn(), QUIET_MS - silentMs);
      return;
    }
    this.quiet = undefined;
    const printedMs = this.lastOutputAt - (this.printingSince ?? this.lastOutputAt);
    this.printingSince = undefined;
    this.core.events.emit('terminal:activity', { id: this.id, active: false });
    if (this.isBusy()) void this.readScreen(printedMs);
  }

  private async readScreen(printedMs: number): Promise<void> {
    const { lastOutputAt, running, screen } = this;
    const lines = await screen.lastLines(LINES_OF_A_REPLY);
    if (lastOutputAt !== this.lastOutputAt || running !== this.running) return;
    const end = endOfScreen(screen.buffer);
    // The user is writing the answer, or a line that looks like a question.
    if (this.typedText && end.before.endsWith(this.typedText)) return;
    const tool = this.program();
    // A known agent fills the screen as well, and its questions are for the user.
    const isUnknown = !tool && screen.isFilled;
    const question = isUnknown ? questionOfNumberedMenu(end) : questionIn(end);
    if (question) this.setWaiting(question);
    else if (tool && printedMs >= REPLY_MS) {
      const preview = lines.join('\n').slice(-400);
      const command = running?.command ?? tool;
      void this.tell(running, { kind: 'agent-replied', command, preview });
    }
  }

  private setWaiting(question: string | undefined): void {
    if (question === this.question) return;
    this.question = question;
    const told = { id: this.id, waiting: question !== undefined, ...(question && { question }) };
    this.core.events.emit('terminal:waiting', told);
    if (question) void this.tell(this.running, { kind: 'terminal-waiting', question });
  }

  private async tell(running: Running | undefined, news: TerminalNews): Promise<void> {
    const cwd = await running?.cwd;
    recordFeedEvent(this.core, { ...news, terminalId: this.id, ...(cwd && { cwd }) } as FeedNews);
  }
}
