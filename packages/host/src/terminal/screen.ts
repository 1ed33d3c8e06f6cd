import type { TerminalSize } from '@brenvik/shared-types';
import { Unicode11Addon } from '@xterm/addon-unicode11';
import headless, { type IBuffer, type IMarker, type Terminal } from '@xterm/headless';
import { Backlog } from './backlog';
import { rowsInUse, rowsText, stateText } from './screenText';

export const HISTORY_LINES = 10_000;
/** Read at one go, in characters: a few milliseconds, in which no key of another terminal is heard. */
const PIECE = 16 * 1024;
/** While text streams in it waits: what scrolls out of the history meanwhile needs no reading. */
const CALM_MS = 20;
/** Looking for such text pays after this much has come, in characters. */
const SIFT_EVERY = 1024 * 1024;
/** What may wait to be read. A user who stops a flood sees it stand still when that is read. */
const MOST_UNREAD = 2 * SIFT_EVERY;
const ROWS_AT_ONCE = 200;
const MARKED_COMMANDS = 300;

const HOLD_DRAWING = '\x1b[?2026h';
const DRAW = '\x1b[?2026l';

interface Mark {
  readonly line: IMarker;
  text: string;
}
type Step = Backlog | TerminalSize | (() => boolean);

/** Screens take turns, so that any number of floods costs the rest of the process one piece at a time. */
const waiting = new Set<Screen>();
let reading = false;

async function readInTurns(): Promise<void> {
  if (reading) return;
  reading = true;
  for (const screen of waiting) {
    waiting.delete(screen);
    await screen.readOn();
    await new Promise(setImmediate);
  }
  reading = false;
}

/** Knows what a terminal shows, its modes and its history, by reading along. */
export class Screen {
  private readonly terminal: Terminal;
  private readonly steps: Step[] = [];
  private readonly marks: Mark[] = [];
  /** Characters that are not read yet. */
  private unread = 0;
  private hasRead: (() => void) | undefined;
  private unsifted = 0;
  private writtenAt = 0;
  /** Steps that somebody waits for. */
  private wanted = 0;
  private calm: NodeJS.Timeout | undefined;

  /** `answer` gets what programs ask a terminal: its kind, where its cursor is. */
  constructor({ cols, rows }: TerminalSize, answer: (data: string) => void) {
    this.terminal = new headless.Terminal({
      cols: Math.max(2, cols),
      rows,
      scrollback: HISTORY_LINES,
      allowProposedApi: true,
      logLevel: 'off',
    });
    this.terminal.loadAddon(new Unicode11Addon());
    this.terminal.unicode.activeVersion = '11';
    this.terminal.onData((data) => data && answer(data));
    this.terminal.parser.registerOscHandler(133, (body) => this.keepMark(body));
  }

  /** A program draws the whole screen: an editor, a pager. */
  get isFilled(): boolean {
    return this.terminal.buffer.active.type === 'alternate';
  }

  /** The lines that it shows, as far as they are read. */
  get buffer(): IBuffer {
    return this.terminal.buffer.active;
  }

  write(text: string): void {
    this.unread += text.length;
    this.unsifted += text.length;
    this.writtenAt = performance.now();
    let backlog = this.steps.at(-1);
    if (!(backlog instanceof Backlog)) {
      backlog = new Backlog();
      this.steps.push(backlog);
    }
    backlog.add(text);
    if (this.unsifted > SIFT_EVERY) this.sift(backlog);
    this.readWhenDue();
  }

  resize(size: TerminalSize): void {
    this.add(size);
  }

  /** Nobody will look at what is not read yet; whoever waits for an answer gets it from the rest. */
  end(): void {
    const asked = this.steps.filter((step) => typeof step === 'function');
    this.steps.splice(0, this.steps.length, ...asked);
    clearTimeout(this.calm);
    if (asked.length === 0) waiting.delete(this);
  }

  /** So much waits to be read that the program should wait, too. */
  get isFull(): boolean {
    return this.unread > MOST_UNREAD;
  }

  /** Ends when more can be written. */
  async room(): Promise<void> {
    while (this.isFull) {
      await new Promise<void>((resolve) => {
        this.hasRead = resolve;
      });
    }
  }

  /** Ends when everything written so far is on the screen. */
  settled(): Promise<void> {
    return new Promise((resolve) => {
      this.add(() => {
        resolve();
        return true;
      });
    });
  }

  /** The last lines with anything on them. */
  async lastLines(count: number): Promise<string[]> {
    await this.settled();
    const buffer = this.terminal.buffer.active;
    const lines: string[] = [];
    for (let row = buffer.length - 1; row >= 0 && lines.length < count; row -= 1) {
      const text = buffer.getLine(row)?.translateToString(true).trimEnd();
      if (text) lines.unshift(text);
    }
    return lines;
  }

  /**
   * What brings any terminal to this very state, once everything written so far is read. What is written meanwhile
   * waits, so the pieces fit together. Nobody sees them arrive one by one.
   */
  async capture(withHistory = true): Promise<string[]> {
    const pieces = await this.take(withHistory, stateText);
    return [`\x1bc${HOLD_DRAWING}`, ...pieces, DRAW];
  }

  /** Only the lines, as a printout that ends below the last one. */
  async printout(): Promise<string> {
    return (await this.take(true, () => '')).join('');
  }

  /** One piece of the work that waits. */
  async readOn(): Promise<void> {
    const [step] = this.steps;
    if (step instanceof Backlog) {
      const text = step.take(PIECE);
      if (step.length === 0) this.steps.shift();
      // Behind a key it reads at once. Else it waits for a timer, which takes longer than the reading.
      this.terminal.input('');
      await new Promise<void>((resolve) => this.terminal.write(text, resolve));
      this.unread -= text.length;
      this.hasRead?.();
    } else if (step) {
      const isDone = typeof step === 'function' ? step() : this.takeSize(step);
      if (isDone) {
        this.steps.shift();
        this.wanted -= 1;
      }
    }
    this.readWhenDue();
  }

  /** Every line, a part at each turn, and what `last` says when all of them are taken. */
  private take(withHistory: boolean, last: (terminal: Terminal) => string): Promise<string[]> {
    return new Promise((resolve) => {
      const pieces: string[] = [];
      let row = -1;
      this.add(() => {
        const buffer = this.terminal.buffer.normal;
        const isFirst = row < 0;
        if (isFirst) row = withHistory ? 0 : buffer.baseY;
        const rows = rowsInUse(buffer);
        const end = Math.min(row + ROWS_AT_ONCE, rows);
        const text = rowsText(buffer, row, end, this.marksByRow());
        // The first row begins no new line, whatever lies above it.
        pieces.push(isFirst && row > 0 ? text.replace(/^\r\n/, '') : text);
        row = end;
        if (row < rows) return false;
        resolve([...pieces, last(this.terminal)]);
        return true;
      });
    });
  }

  private add(step: Exclude<Step, Backlog>): void {
    this.steps.push(step);
    this.wanted += 1;
    this.readWhenDue();
  }

  private readWhenDue(): void {
    if (this.steps.length === 0) return;
    const isCalm = performance.now() - this.writtenAt >= CALM_MS - 1;
    if (this.wanted > 0 || this.isFull || isCalm) {
      waiting.add(this);
      void readInTurns();
    } else {
      this.calm ??= setTimeout(() => {
        this.calm = undefined;
        this.readWhenDue();
      }, CALM_MS);
    }
  }

  private takeSize({ cols, rows }: TerminalSize): true {
    this.terminal.resize(Math.max(2, cols), rows);
    return true;
  }

  private sift(backlog: Backlog): void {
    this.unsifted = 0;
    this.unread -= backlog.length;
    backlog.leaveOutAbove(HISTORY_LINES + this.terminal.rows);
    this.unread += backlog.length;
  }

  private keepMark(body: string): boolean {
    if (!/^[CED]/.test(body) || this.terminal.buffer.active.type === 'alternate') return true;
    const text = `\x1b]133;${body}\x07`;
    const last = this.marks.at(-1);
    const { baseY, cursorY } = this.terminal.buffer.normal;
    if (last && last.line.line === baseY + cursorY) last.text += text;
    else {
      const line = this.terminal.registerMarker(0);
      if (line) this.marks.push({ line, text });
      // A command leaves two marks.
      if (this.marks.length > 2 * MARKED_COMMANDS) this.marks.shift()?.line.dispose();
    }
    return true;
  }

  private marksByRow(): ReadonlyMap<number, string> {
    const gone = this.marks.findLastIndex(({ line }) => line.isDisposed);
    this.marks.splice(0, gone + 1);
    return new Map(this.marks.map(({ line, text }) => [line.line, text]));
  }
}
