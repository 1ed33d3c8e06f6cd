/** What a shell reports about its commands in invisible sequences of the output. */
export type ShellMark =
  | { readonly kind: 'start' }
  | { readonly kind: 'command'; readonly value: string }
  | { readonly kind: 'end'; readonly value?: string };

/** A piece of output. When it ends with a mark, the mark is part of the text. */
interface OutputSegment {
  readonly text: string;
  readonly mark?: ShellMark;
}

const INTRODUCER = '\x1b]133;';
/** An open mark that grows longer than this is taken for plain text. */
const MARK_CARRY_LIMIT = 512;

/** The end of a control sequence: BEL or ESC \, whichever comes first. */
function findOscEnd(text: string, from: number): { end: number; body: string } | undefined {
  const bell = text.indexOf('\x07', from);
  const string = text.indexOf('\x1b\\', from);
  if (bell < 0 && string < 0) return undefined;
  const isBell = string < 0 || (bell >= 0 && bell < string);
  const at = isBell ? bell : string;
  return { end: at + (isBell ? 1 : 2), body: text.slice(from, at) };
}

function shellMarkOf(body: string): ShellMark | undefined {
  const value = body.slice(2);
  if (body[0] === 'C') return { kind: 'start' };
  if (body[0] === 'E') return { kind: 'command', value };
  if (body[0] === 'D') return value ? { kind: 'end', value } : { kind: 'end' };
  return undefined;
}

/** The last characters, when they may be the beginning of a mark's introducer. */
function openIntroducer(text: string): string {
  const at = text.lastIndexOf('\x1b');
  const rest = at < 0 || text.length - at >= INTRODUCER.length ? '' : text.slice(at);
  return INTRODUCER.startsWith(rest) ? rest : '';
}

/** Reads output that arrives in pieces. What may be half a mark is kept for the next piece. */
export function parseShellMarks(
  chunk: string,
  carry = '',
): { segments: OutputSegment[]; carry: string } {
  const text = carry + chunk;
  const segments: OutputSegment[] = [];
  let taken = 0;
  let from = text.indexOf(INTRODUCER);
  const plainUntil = (end: number) => {
    if (end > taken) segments.push({ text: text.slice(taken, end) });
  };
  while (from >= 0) {
    const bodyAt = from + INTRODUCER.length;
    const found = findOscEnd(text, bodyAt);
    if (!found && text.length - from <= MARK_CARRY_LIMIT) {
      plainUntil(from);
      return { segments, carry: text.slice(from) };
    }
    const mark = found && shellMarkOf(found.body);
    if (mark) {
      segments.push({ text: text.slice(taken, found.end), mark });
      taken = found.end;
    }
    from = text.indexOf(INTRODUCER, found?.end ?? bodyAt);
  }
  const open = openIntroducer(text.slice(taken));
  plainUntil(text.length - open.length);
  return { segments, carry: open };
}
