/** Anything but plain lines and their styles. It can change how the rest looks. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones that only move on in a line
const SPECIAL = /\x1b(?!\[[\d;:]*[mK])|[^\x07-\x0d\x1b\x20-\x7e\xa0-\uffff]/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: a style begins with ESC
const STYLE = /\x1b\[[\d;:]*m/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: a style begins with ESC
const NO_STYLE = /^\x1b\[0?[m;]/;

/** The style that is left on behind these lines. */
function styleAfter(lines: readonly string[]): string {
  // Only the last one of equal styles counts, and nothing before a reset.
  const styles = new Set<string>();
  for (const text of lines.toReversed()) {
    for (const style of text.match(STYLE)?.reverse() ?? []) {
      styles.add(style);
      if (NO_STYLE.test(style)) return [...styles].reverse().join('');
    }
  }
  return [...styles].reverse().join('');
}

/**
 * Output that waits for a reader. Most of a flood scrolls out of sight before anyone can look, and need not be read. The
 * text stays in the pieces in which it came: to join megabytes takes longer than to read through them.
 */
export class Backlog {
  /** Each ends at the end of a line, except the last one. */
  private pieces = [''];
  length = 0;

  add(text: string): void {
    this.length += text.length;
    const end = text.lastIndexOf('\n') + 1;
    const begun = this.pieces.pop() ?? '';
    if (end > 0) this.pieces.push(begun + text.slice(0, end), text.slice(end));
    else this.pieces.push(begun + text);
  }

  /** Takes the next part out. */
  take(most = this.length): string {
    let text = '';
    while (text.length < most && this.pieces.length > 0) text += this.pieces.shift();
    const rest = text.slice(most);
    if (rest || this.pieces.length === 0) this.pieces.unshift(rest);
    this.length -= text.length - rest.length;
    return text.slice(0, most);
  }

  /**
   * Leaves out what has scrolled away above the last lines. False when the text alone cannot tell what that leaves. The
   * first line stays, as it may be the end of something else.
   */
  leaveOutAbove(lastLines: number): boolean {
    let index = this.pieces.length - 1;
    let end = this.pieces[index]?.length ?? 0;
    for (let line = 0; line <= lastLines; line += 1) {
      end = end > 0 ? (this.pieces[index]?.lastIndexOf('\n', end - 1) ?? -1) : -1;
      while (end < 0) {
        index -= 1;
        if (index < 0) return true;
        end = this.pieces[index]?.lastIndexOf('\n') ?? -1;
      }
    }
    const kept = this.pieces.slice(index);
    const gone = this.pieces.slice(0, index + 1);
    const [cut = ''] = kept;
    kept[0] = cut.slice(end + 1);
    gone[index] = cut.slice(0, end + 1);
    const firstLine = gone[0]?.slice(0, gone[0].indexOf('\n') + 1) ?? '';
    gone[0] = gone[0]?.slice(firstLine.length) ?? '';
    if (gone.some((text) => SPECIAL.test(text))) return false;
    this.pieces = [firstLine + styleAfter(gone), ...kept];
    this.length = this.pieces.reduce((length, piece) => length + piece.length, 0);
    return true;
  }

  clear(): void {
    this.pieces = [''];
    this.length = 0;
  }
}
