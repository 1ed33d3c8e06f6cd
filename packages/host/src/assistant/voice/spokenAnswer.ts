/** How long the page waits before it plays the first piece. */
const LEAD_MS = 60;
/** 24 000 samples of two bytes a second. Four letters of base64 are three bytes. */
const LETTERS_A_MS = (48 * 4) / 3;

/** The words of one answer, and how much of them the user has heard: sound arrives faster than it plays. */
export class SpokenAnswer {
  readonly #words: { readonly text: string; readonly atMs: number }[] = [];
  #lengthMs = 0;
  #endsAt = 0;

  get isEmpty() {
    return this.#words.length === 0;
  }

  hear(audio: string, now = Date.now()): void {
    const ms = audio.length / LETTERS_A_MS;
    this.#lengthMs += ms;
    this.#endsAt = Math.max(this.#endsAt, now + LEAD_MS) + ms;
  }

  add(text: string): void {
    this.#words.push({ text, atMs: this.#lengthMs });
  }

  all(): string {
    return this.#words
      .map(({ text }) => text)
      .join('')
      .trim();
  }

  /** How much the page still has to play. */
  unheardMs(now = Date.now()): number {
    return Math.max(0, this.#endsAt - now);
  }

  /** What has been played until now. */
  played(now = Date.now()): string {
    const playedMs = this.#lengthMs - this.unheardMs(now);
    const heard = this.#words.filter(({ atMs }) => atMs <= playedMs);
    const text = heard
      .map(({ text }) => text)
      .join('')
      .trim();
    return heard.length < this.#words.length && text ? `${text} …` : text;
  }
}
