/** In characters. The emulator reads one in a few milliseconds, and between them the page draws and answers. */
const PIECE = 64 * 1024;
/** Enough that the emulator never waits for us. */
const MAX_IN_FLIGHT = 4;
/** A good part of a second. What is shown by then is old news, and most of the rest would scroll away unseen. */
const MAX_WAITING = 4 * 1024 * 1024;
/** Where this much comes within a second, more of it is on its way. */
const FLOOD = 1024 * 1024;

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
  /** What came in this half of a second, and in the one before. */
  let lately = 0;
  let before = 0;
  let halfBegan = 0;
  const readers: { readonly until: number; readonly resolve: () => void }[] = [];

  function count(characters: number): void {
    came += characters;
    const halves = Math.floor((performance.now() - halfBegan) / 500);
    if (halves > 0) {
      before = halves === 1 ? lately : 0;
      lately = 0;
      halfBegan += halves * 500;
    }
    lately += characters;
  }

  function leave(characters: number): void {
    gone += characters;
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
      count(text.length);
      if (length > MAX_WAITING) skip();
      pump();
    },
    /** The user has stopped a program, and wants to see it stand still: what a flood left on its way is of no use. */
    hurry(): void {
      count(0);
      if (lately + before > FLOOD) skip();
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
