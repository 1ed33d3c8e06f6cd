import type { TerminalOutput } from '@brenvik/shared-types';

const KEPT = 512 * 1024;

/** The latest output under a cursor that only grows: it counts every character there ever was. */
export class OutputLog {
  private readonly pieces: string[] = [];
  private length = 0;

  constructor(private cursor = 0) {}

  add(text: string): void {
    this.pieces.push(text);
    this.cursor += text.length;
    this.length += text.length;
    while (this.length - (this.pieces[0]?.length ?? 0) >= KEPT) {
      this.length -= this.pieces.shift()?.length ?? 0;
    }
  }

  /** A cursor from before the kept output, or from nowhere, gets all that is kept. */
  readFrom(since: number): TerminalOutput {
    const start = this.cursor - this.length;
    const known = since >= start && since <= this.cursor ? since - start : 0;
    return { data: this.pieces.join('').slice(known), cursor: this.cursor };
  }
}
