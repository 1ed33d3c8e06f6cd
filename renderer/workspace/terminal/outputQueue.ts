/** In characters. The emulator reads one in a few milliseconds, and between them the page draws and answers. */
const PIECE = 64 * 1024;
/** Enough that the emulator never waits for us. */
const MAX_IN_FLIGHT = 4;
/** A good part of a second. What is shown by then is old news, and most of the rest would scroll away unseen. */
const MAX_WAITING = 4 * 1024 * 1024;
/** What a user who types has the patience for. */
const MAX_LAG = 512 * 1024;

interface OutputQueueOptions {
  /** Hands a piece to the emulator and calls `done` when it has been read. */
  readonly write: (text: string, done: () => void) => void;
  /** The emulator is too far behind, and what waited has been dropped: it needs the screen as it stands now. */
  readonly onSkip: () => void;
}

/** Output on its way into the emulator: in order, and never more at once than a page can take and stay quick. */
export function createOutputQueue({ write, onSkip }: OutputQueueOptions) {
  const waiting: string[] = [];
  let length = 0;
  let inFlight = 0;
  let isHeld = false;
  /** Characters since the beginning: those that came, and those that were read or dropped. */
  let came = 0;
  let gone = 0;
  const readers: { readonly until: number; readonly resolve: () => void }[] = [];

  function leave(count: number): void {
    gone += count;
    while (readers[0] && readers[0].until <= gone) readers.shift()?.resolve();
  }

  function next(): string {
    const [first = ''] = waiting;
    if (first.length > PIECE) {
      waiting[0] = first.slice(PIECE);
      return first.slice(0, PIECE);
    }
    let text = '';
    while (waiting[0] !== undefined && text.length + waiting[0].length <= PIECE) {
      text += waiting.shift();
    }
    return text;
  }

  function skip(): void {
    const dropped = length;
    waiting.length = 0;
    length = 0;
    leave(dropped);
    onSkip();
  }

  function pump(): void {
    while (!isHeld && inFlight < MAX_IN_FLIGHT && length > 0) {
      const text = next();
      length -= text.length;
      inFlight += 1;
      write(text, () => {
        inFlight -= 1;
        leave(text.length);
        pump();
      });
    }
  }

  return {
    add(text: string): void {
      waiting.push(text);
      length += text.length;
      came += text.length;
      if (length > MAX_WAITING) skip();
      pump();
    },
    /** The user does something, and wants to see what it does. */
    hurry(): void {
      if (length > MAX_LAG) skip();
    },
    /** Ends when the emulator has read everything that came so far. */
    caughtUp: () =>
      new Promise<void>((resolve) => {
        readers.push({ until: came, resolve });
        leave(0);
      }),
    /** What comes meanwhile waits. */
    hold(): void {
      isHeld = true;
    },
    release(): void {
      isHeld = false;
      pump();
    },
  };
}
