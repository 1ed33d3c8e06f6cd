import { setTimeout as pause } from 'node:timers/promises';
import { Backlog } from './backlog';
import type { Screen } from './screen';

/** Sent at one go, in characters. */
const PIECE = 32 * 1024;
/**
 * So much may be on its way to a client, in characters, as far as its line takes it quickly. Whatever else the client
 * waits for lies behind it.
 */
const MOST_UNDER_WAY = 128 * 1024;
const LEAST_UNDER_WAY = 8 * 1024;
/** What is on its way may take this much longer than a key on the empty line. */
const LATE_MS = 40;
/** The end of a shell waits no longer than this for the lines of its clients. */
const LAST_WORDS_MS = 2000;
/** A burst comes whole and at once, with the pictures in it. */
const BURST = 1024 * 1024;
/** What goes on faster than this is a flood, in characters a millisecond: more than a user can see of it. */
const PACE = 512;
/** From one look at a flooding terminal to the next: longer where a look itself takes long. */
const LOOK_MS = 100;
const LONGEST_REST_MS = 250;
/** No screen has more. */
const SEEN_LINES = 200;
const MOST_SEEN = 64 * 1024;
/** A flood is over when no more than this came since the last look, in characters. */
const CALM = 16 * 1024;
/** After this silence the next look does not wait for its time: a flood has ended, and its prompt is there. */
const SILENCE_MS = 15;
/** The history may come while the user types, if it could not come earlier. */
const LATEST_HISTORY_MS = 1000;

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
  private state: 'away' | 'following' | 'gone' = 'away';
  /** What the client has missed for good. Without its screen it cannot go on with what waits. */
  private missing: 'nothing' | 'history' | 'screen' = 'nothing';
  private readonly waiting = new Backlog();
  private readonly underWay: { readonly length: number; readonly taken: Promise<void> }[] = [];
  private unmarked = 0;
  private mostUnderWay = 2 * PIECE;
  private quickestMs = Number.POSITIVE_INFINITY;
  /** What may still come before it counts as a flood. */
  private allowance = BURST;
  private countedAt = 0;
  /** What came since the last look. */
  private news = 0;
  private floodedAt = 0;
  /** The last rest took its whole time. */
  private hasRested = false;
  private isSending = false;
  private isSendingScreen = false;

  constructor(
    private readonly screen: Screen,
    private readonly line: Line,
  ) {}

  isFollowing(): boolean {
    return this.state === 'following';
  }

  /** From the next character on. */
  begin(): void {
    this.state = 'following';
  }

  /** The screen with its history first; what is printed meanwhile follows right after it. */
  async show(): Promise<void> {
    this.state = 'following';
    this.isSending = true;
    // Nobody types into a page that waits for its first picture, so this goes as fast as it can.
    await this.sendScreen(true, async (piece) => this.line.send(piece));
    // A flood that goes on does not come whole on top of it.
    this.allowance = 0;
    this.countedAt = performance.now();
    void this.line.taken().then(() => this.sendOn());
  }

  hear(text: string): void {
    if (this.state !== 'following') return;
    this.news += text.length;
    if (this.missing !== 'screen') this.waiting.add(text);
    if (this.waiting.length > BURST) this.skip();
    if (!this.isSending) void this.sendOn();
  }

  /** The shell has ended: its last words go out, also to a client that is behind. */
  async finish(): Promise<void> {
    const isBehind = this.missing !== 'nothing' || this.isSendingScreen;
    const { state } = this;
    this.leave();
    if (state !== 'following') return;
    const endsAt = performance.now() + LAST_WORDS_MS;
    if (isBehind) {
      for (const piece of await this.screen.capture()) {
        await Promise.race([this.send(piece), pause(Math.max(0, endsAt - performance.now()))]);
      }
    } else if (this.waiting.length > 0) this.line.send(this.waiting.take());
  }

  leave(): void {
    this.state = 'gone';
  }

  private async sendOn(): Promise<void> {
    this.isSending = true;
    while (this.state === 'following' && (this.waiting.length > 0 || this.missing !== 'nothing')) {
      if (this.missing === 'nothing') await this.sendPiece();
      else await this.look();
    }
    this.isSending = false;
  }

  private async sendPiece(): Promise<void> {
    const text = this.waiting.take(Math.min(PIECE, this.mostUnderWay / 2));
    await this.send(text);
    if (!this.isFlood(text.length)) return;
    await this.rest(LOOK_MS);
    if (this.waiting.length > MOST_SEEN) this.skip();
  }

  private isFlood(length: number): boolean {
    const now = performance.now();
    const earned = (now - this.countedAt) * PACE;
    this.countedAt = now;
    this.allowance = Math.min(BURST, this.allowance + earned) - length;
    return this.allowance < 0;
  }

  private async look(): Promise<void> {
    const began = performance.now();
    if (this.news > CALM) this.floodedAt = began;
    else if ((this.hasRested && !this.news) || began - this.floodedAt > LATEST_HISTORY_MS) {
      await this.sendScreen();
      return;
    }
    this.skip();
    if (this.missing === 'screen') await this.sendScreen(false);
    else this.line.send(this.waiting.take());
    await this.rest(Math.min(LOOK_MS + 3 * (performance.now() - began), LONGEST_REST_MS));
  }

  /** Until the client has time for the next look. */
  private async rest(longestMs: number): Promise<void> {
    this.news = 0;
    await this.line.taken();
    let isOver = false;
    void Promise.all([this.line.taken(true), pause(longestMs)]).then(() => {
      isOver = true;
    });
    let before: number;
    do {
      before = this.news;
      await pause(SILENCE_MS);
    } while (!isOver && (this.news === 0 || this.news > before));
    this.hasRested = isOver;
  }

  /** Leaves out what nobody will see. */
  private skip(): void {
    const { length } = this.waiting;
    if (this.missing !== 'screen' && this.waiting.leaveOutAbove(SEEN_LINES)) {
      if (this.waiting.length < length) this.missing = 'history';
      if (this.waiting.length <= MOST_SEEN) return;
    }
    this.waiting.clear();
    this.missing = 'screen';
  }

  private async sendScreen(
    withHistory = true,
    send = (piece: string) => this.send(piece),
  ): Promise<void> {
    this.waiting.clear();
    this.missing = withHistory ? 'nothing' : 'history';
    this.isSendingScreen = true;
    for (const piece of await this.screen.capture(withHistory)) {
      if (this.state === 'following') await send(piece);
    }
    this.isSendingScreen = false;
  }

  /** Waits while much is on its way to the client. */
  private async send(text: string): Promise<void> {
    this.line.send(text);
    this.unmarked += text.length;
    if (this.unmarked < this.mostUnderWay / 4) return;
    const sentAt = performance.now();
    const ahead = this.unmarked + this.lengthUnderWay();
    const taken = this.line.taken().then(() => this.measure(ahead, performance.now() - sentAt));
    this.underWay.push({ length: this.unmarked, taken });
    this.unmarked = 0;
    while (this.lengthUnderWay() >= this.mostUnderWay) await this.underWay.shift()?.taken;
  }

  private lengthUnderWay(): number {
    return this.underWay.reduce((sum, { length }) => sum + length, 0);
  }

  /** `length` characters have taken this long. */
  private measure(length: number, tookMs: number): void {
    this.quickestMs = Math.min(this.quickestMs, tookMs);
    const lateMs = Math.max(tookMs - this.quickestMs, LATE_MS / 4);
    const fitting = Math.min((length / lateMs) * LATE_MS, this.mostUnderWay * 2);
    this.mostUnderWay = Math.min(Math.max(fitting, LEAST_UNDER_WAY), MOST_UNDER_WAY);
  }
}
