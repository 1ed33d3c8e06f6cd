/** A key's echo must not wait; what follows within this time goes together. */
const SLICE_MS = 4;
/** In characters. A piece this big goes at once. */
const PIECE = 32 * 1024;

/** Gathers output into few pieces: single keys at once, floods in big ones. */
export class OutputFlow {
  private readonly pending: string[] = [];
  private length = 0;
  private timer: NodeJS.Timeout | undefined;
  private sentAt = 0;

  constructor(private readonly send: (text: string) => void) {}

  add(text: string): void {
    this.pending.push(text);
    this.length += text.length;
    if (this.length >= PIECE || performance.now() - this.sentAt > SLICE_MS) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), SLICE_MS);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.length === 0) return;
    const text = this.pending.join('');
    this.pending.length = 0;
    this.length = 0;
    this.sentAt = performance.now();
    this.send(text);
  }
}
