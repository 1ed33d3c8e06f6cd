/** What a shell or a program reports in invisible sequences of its output. */
export type ShellSignal =
  | { readonly kind: 'started' }
  | { readonly kind: 'command'; readonly text: string }
  | { readonly kind: 'ended'; readonly exitCode?: number }
  | { readonly kind: 'title'; readonly text: string };

const INTRODUCER = '\x1b]';
/** An open sequence that grows longer than this is taken for plain text. */
const LONGEST = 2048;

function signalOf(body: string): ShellSignal | undefined {
  if (/^[02];/.test(body)) return { kind: 'title', text: body.slice(2) };
  if (!body.startsWith('133;')) return undefined;
  const text = body.slice(6);
  if (body[4] === 'C') return { kind: 'started' };
  if (body[4] === 'E') return { kind: 'command', text };
  if (body[4] !== 'D') return undefined;
  const exitCode = text === '' ? Number.NaN : Number(text);
  return Number.isNaN(exitCode) ? { kind: 'ended' } : { kind: 'ended', exitCode };
}

/** Reads output that arrives in pieces, cut at any position. */
export class ShellSignals {
  private open = '';

  read(chunk: string): ShellSignal[] {
    if (this.open === '' && !chunk.includes('\x1b')) return [];
    const text = this.open + chunk;
    this.open = '';
    const signals: ShellSignal[] = [];
    let from = text.indexOf(INTRODUCER);
    while (from >= 0) {
      const bodyAt = from + INTRODUCER.length;
      // A sequence ends with BEL or with ESC \. The ESC of a new sequence ends an unfinished one.
      const ends = [text.indexOf('\x07', bodyAt), text.indexOf('\x1b', bodyAt)];
      const end = Math.min(...ends.filter((at) => at >= 0));
      if (end === Number.POSITIVE_INFINITY) {
        if (text.length - from <= LONGEST) this.open = text.slice(from);
        return signals;
      }
      const signal = signalOf(text.slice(bodyAt, end));
      if (signal) signals.push(signal);
      from = text.indexOf(INTRODUCER, end);
    }
    if (text.endsWith('\x1b')) this.open = '\x1b';
    return signals;
  }
}
