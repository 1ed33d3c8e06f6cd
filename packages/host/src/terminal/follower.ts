import { setTimeout as pause } from 'node:timers/promises';
import { type Screen, withoutHidden } from './screen';

/** In characters. Whatever else a client waits for lies behind no more than this. */
const MOST_UNDER_WAY = 64 * 1024;
/** A burst comes whole and at once, with the pictures in it. */
const BURST = 1024 * 1024;
/** What goes on faster than this is a flood, in characters a millisecond: more than a user can see of it. */
const PACE = 512;
/** From one look at a flooding terminal to the next: longer where a look itself takes long. */
const LOOK_MS = 100;
const LONGEST_REST_MS = 250;
/** No screen has more. */
const SEEN_LINES = 200;
/** A flood is over when no more than this came since the last look, in characters. */
const CALM = 16 * 1024;

/** The way to one client. */
interface Line {
  readonly send: (text: string) => void;
  /** Ends when the client has read what was sent to it so far, or has gone. */
  readonly taken: (whenIdle?: boolean) => Promise<void>;
}

/**
 * One client of a terminal. It gets every character as long as it keeps up. When it does not, nobody waits for it: it
 * sees what a flood has come to a few times a second, and gets the screen with its history anew when the flood is over.
 */
export class Follower {
  private state: 'away' | 'following' | 'behind' | 'gone' = 'away';
  /** Continues what the client has, unless something that counts is missing in between. */
  private waiting = '';
  private isTorn = false;
  private underWay = 0;
  /** What may still come before it counts as a flood. */
  private allowance = BURST;
  private countedAt = 0;
  /** What came since the last look. */
  private missed = 0;
  private isSending = false;
  private isReadingScreen = false;

  constructor(
    private readonly screen: Screen,
    private readonly line: Line,
  ) {}

  /** From the next character on. */
  begin(): void {
    this.state = 'following';
  }

  /** The screen with its history first; what is printed meanwhile follows right after it. */
  async show(): Promise<void> {
    this.state = 'following';
    this.isSending = true;
    await this.sendScreen();
    void this.line.taken().then(() => this.sendOn());
  }

  hear(text: string): void {
    if (this.state !== 'following' && this.state !== 'behind') return;
    this.waiting += text;
    this.missed += text.length;
    if (this.waiting.length > BURST) {
      this.state = 'behind';
      this.shorten();
    }
    if (!this.isSending) void this.sendOn();
  }

  /** The shell has ended: its last words go out, also to a client that is behind. */
  async finish(): Promise<void> {
    const { state, isReadingScreen } = this;
    this.leave();
    if (state === 'behind' || isReadingScreen) this.sendAll(await this.screen.capture());
    else if (this.waiting) this.line.send(this.waiting);
  }

  leave(): void {
    this.state = 'gone';
  }

  private async sendOn(): Promise<void> {
    this.isSending = true;
    while (this.state === 'behind' || (this.state === 'following' && this.waiting)) {
      if (this.state === 'behind') await this.look();
      else await this.sendPiece();
    }
    this.isSending = false;
  }

  private async sendPiece(): Promise<void> {
    const text = this.waiting.slice(0, MOST_UNDER_WAY);
    this.waiting = this.waiting.slice(text.length);
    this.line.send(text);
    this.underWay += text.length;
    const isFlood = this.isFlood(text.length);
    if (!isFlood && this.underWay < MOST_UNDER_WAY) return;
    this.missed = 0;
    await Promise.all([this.line.taken(isFlood), isFlood && pause(LOOK_MS)]);
    this.underWay = 0;
    if (isFlood && this.waiting.length > MOST_UNDER_WAY) this.state = 'behind';
  }

  private isFlood(length: number): boolean {
    const now = performance.now();
    const earned = (now - this.countedAt) * PACE;
    this.countedAt = now;
    this.allowance = Math.min(BURST, this.allowance + earned) - length;
    return this.allowance < 0;
  }

  private async look(): Promise<void> {
    const isOver = this.missed <= CALM;
    this.missed = 0;
    if (isOver) {
      this.state = 'following';
      await this.sendScreen();
      await this.line.taken();
      return;
    }
    const began = performance.now();
    this.shorten();
    if (this.isTorn) await this.sendScreen(false);
    else {
      this.line.send(this.waiting);
      this.waiting = '';
    }
    const restMs = Math.min(LOOK_MS + 3 * (performance.now() - began), LONGEST_REST_MS);
    await Promise.all([this.line.taken(true), pause(restMs)]);
  }

  /** Leaves what is seen in the end, if that can be told from the text alone. */
  private shorten(): void {
    this.waiting = withoutHidden(this.waiting, SEEN_LINES);
    if (this.waiting.length <= MOST_UNDER_WAY) return;
    this.isTorn = true;
    this.waiting = '';
  }

  private async sendScreen(withHistory = true): Promise<void> {
    this.waiting = '';
    this.isTorn = false;
    this.isReadingScreen = true;
    const pieces = await this.screen.capture(withHistory);
    this.isReadingScreen = false;
    if (this.state !== 'gone') this.sendAll(pieces);
  }

  private sendAll(pieces: readonly string[]): void {
    for (const piece of pieces) this.line.send(piece);
  }
}
