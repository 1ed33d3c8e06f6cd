/**
 * Puts the blocks of a reply together as paragraphs. When the connection breaks off in the middle of a block, the model
 * is asked again, and mostly begins with the same words. What the user has already seen is then not repeated.
 */
export function createReplyText() {
  let isEmpty = true;
  let needsBreak = false;
  /** What the current block has shown. */
  let block = '';
  /** What the interrupted block had shown. */
  let known = '';

  return {
    begin(): void {
      block = '';
      needsBreak = !isEmpty && known === '';
    },
    /** Answers what the user should see of a new piece. */
    add(piece: string): string {
      block += piece;
      if (known) {
        if (known.startsWith(block)) return '';
        const shown = block.startsWith(known) ? block.slice(known.length) : `\n\n${block}`;
        known = '';
        return shown;
      }
      if (!piece) return '';
      const shown = needsBreak ? `\n\n${piece}` : piece;
      needsBreak = false;
      isEmpty = false;
      return shown;
    },
    complete(): void {
      block = '';
      known = '';
    },
    breakOff(): void {
      // A second interruption can come before the new block has caught up with the first.
      if (block.length > known.length) known = block;
    },
  };
}
