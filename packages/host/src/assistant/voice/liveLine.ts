import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '@brenvik/shared-types';
import { connectLive, type LiveConnection } from './liveConnection';
import type { LiveEvent } from './liveMessages';
import { type SpeechFault, whyEnded } from './speechFaults';

interface LineParts {
  readonly address: string;
  readonly key: () => string;
  readonly setup: (handle: string | undefined) => Promise<object>;
  readonly hear: (event: LiveEvent) => void;
  /** Nobody speaks and no tool runs. */
  readonly isQuiet: () => boolean;
  /** Another connection stands. The service knows the talk up to the end of the last answer. */
  readonly restored: () => void;
  readonly lost: (reason: string) => void;
}

/** The service may leave the last words unanswered when the sound just stops. */
const MUTED_MS = 1000;
/** Chunks of a quarter of a second, while there is no connection. Older ones are dropped. */
const MOST_WAITING = 4;
/** How long before the end that the service has told there must be another connection. */
const RENEWAL_MS = 5000;
const TRIES_AFTER_MS = [0, 1000, 3000];
/** The service says how long a connection still lives. None lives longer than this. */
const LONGEST_LEFT_MS = 600_000;
/** A service that wants each connection to be renewed at once is given up like one that breaks them. */
const SHORT_MS = 5000;
const LOUD = 0.015;

/** The way to the speech service. Its connections live ten minutes at most, and a talk goes on over several of them. */
export class LiveLine {
  readonly #parts: LineParts;
  readonly #end = new AbortController();
  #connection: LiveConnection | undefined;
  #handle: string | undefined;
  readonly #waiting: string[] = [];
  /** Since the service has last finished an answer. */
  #tries = 0;
  #openedAt = 0;
  #silence: NodeJS.Timeout | undefined;
  #renewal: NodeJS.Timeout | undefined;

  constructor(parts: LineParts) {
    this.#parts = parts;
  }

  /** Answers why it could not connect. */
  async open(): Promise<SpeechFault | undefined> {
    const { address, key, setup } = this.#parts;
    try {
      const found = await connectLive({
        ...{ address, key: key(), setup: await setup(this.#handle), signal: this.#end.signal },
        hear: (event) => this.#hear(event),
        lost: (fault) => void this.#connectAgain(fault),
      });
      if ('text' in found) return found;
      this.#connection = found;
      this.#openedAt = Date.now();
      return undefined;
    } catch (error) {
      // What the model is told first could not be read.
      return { text: messageOf(error), isFinal: true };
    }
  }

  /** What answers a message of one connection is of no use to the next. */
  get connection(): LiveConnection | undefined {
    return this.#connection;
  }

  sendSound(base64: string): void {
    if (!this.#connection) {
      this.#waiting.push(base64);
      if (this.#waiting.length > MOST_WAITING) this.#waiting.shift();
      return;
    }
    const audio = { data: base64, mimeType: 'audio/pcm;rate=16000' };
    this.#connection.send({ realtimeInput: { audio } });
    if (this.#silence) this.#silence.refresh();
    else this.#silence = setTimeout(() => this.#soundHasStopped(), MUTED_MS);
    if (this.#renewal && !isLoud(base64)) this.renewWhenDue();
  }

  #soundHasStopped(): void {
    this.#silence = undefined;
    this.#connection?.send({ realtimeInput: { audioStreamEnd: true } });
  }

  #hear(event: LiveEvent) {
    if (event.kind === 'handle') this.#handle = event.handle;
    if (event.kind === 'turnEnd') this.#tries = 0;
    if (event.kind !== 'leaving') return this.#parts.hear(event);
    clearTimeout(this.#renewal);
    const leftMs = Math.min(event.leftMs, LONGEST_LEFT_MS);
    this.#renewal = setTimeout(() => this.renew(), Math.max(0, leftMs - RENEWAL_MS));
    this.renewWhenDue();
  }

  /** To be called when the talk has come to rest. */
  renewWhenDue(): void {
    if (this.#renewal && this.#parts.isQuiet()) this.renew();
  }

  renew(): void {
    if (this.#connection) void this.#connectAgain();
  }

  async #connectAgain(fault?: SpeechFault): Promise<void> {
    clearTimeout(this.#silence);
    clearTimeout(this.#renewal);
    this.#silence = undefined;
    this.#renewal = undefined;
    // The service refuses a second connection for the same talk.
    this.#connection?.close();
    this.#connection = undefined;
    if (!fault && Date.now() - this.#openedAt > SHORT_MS) this.#tries = 0;

    let latest = fault;
    while (!latest?.isFinal && this.#tries < TRIES_AFTER_MS.length) {
      const delayMs = TRIES_AFTER_MS[this.#tries++];
      await pause(delayMs, undefined, { signal: this.#end.signal }).catch(() => {});
      latest = await this.open();
      if (this.#end.signal.aborted) return;
      if (!latest) {
        this.#parts.restored();
        for (const base64 of this.#waiting.splice(0)) this.sendSound(base64);
        return;
      }
      if (!this.#handle || !(latest.isFinal || /not found/i.test(latest.text))) continue;
      // The service has forgotten the talk. A new one is told what was noted of it.
      this.#handle = undefined;
      latest = undefined;
      this.#tries = 0;
    }
    this.#parts.lost((latest ?? whyEnded(1000, '', '')).text);
  }

  close(): void {
    this.#end.abort();
    clearTimeout(this.#silence);
    clearTimeout(this.#renewal);
    this.#connection?.close();
    this.#connection = undefined;
  }
}

/** The user may be in the middle of a word that the service has not told yet. */
function isLoud(base64: string): boolean {
  const samples = Buffer.from(base64, 'base64');
  const count = samples.length >> 1;
  let sum = 0;
  for (let at = 0; at < count; at++) sum += (samples.readInt16LE(at * 2) / 32_768) ** 2;
  return Math.sqrt(sum / count) > LOUD;
}
