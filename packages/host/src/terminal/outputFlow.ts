/** A key's echo must not wait; what follows within this time goes together. */
const SLICE_MS = 4;
/** In characters. A piece this big goes at once. */
const PIECE = 64 * 1024;

/** Gathers output into few pieces: single keys at once, floods in big ones. */
export class OutputFlow {
  private readonly pending: string[] = [];
  private timer: NodeJS.Timeout | undefined;
  private sentAt = 0;
  private readonly works = new Set<Promise<void>>();
  /** Characters that wait here. */
  length = 0;

  constructor(private readonly send: (text: string) => void) {}

  add(text: string): void {
    this.pending.push(text);
    this.length += text.length;
    if (this.works.size > 0) return;
    if (this.length >= PIECE || performance.now() - this.sentAt > SLICE_MS) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), SLICE_MS);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.length === 0 || this.works.size > 0) return;
    const text = this.pending.join('');
    this.pending.length = 0;
    this.length = 0;
    this.sentAt = performance.now();
    this.send(text);
  }

  /** Nothing leaves while `work` runs, so that what it sends stands exactly between before and after. */
  async hold(work: () => Promise<void>): Promise<void> {
    this.flush();
    const done = work();
    this.works.add(done);
    try {
      await done;
    } finally {
      this.works.delete(done);
      this.flush();
    }
  }

  /** Ends when the last of it has left. */
  async finish(): Promise<void> {
    while (this.works.size > 0) await Promise.allSettled(this.works);
    this.flush();
  }
}
