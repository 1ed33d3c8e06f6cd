import type { Off, Size } from '../contract';

interface XEvent {
  readonly name?: string;
  readonly wid: number;
  readonly parent?: number;
  readonly overrideRedirect?: boolean;
}
const SUBSTRUCTURE_NOTIFY = 0x80000;
const RAISE_MS = 100;

type Done = (error: Error | null, value: never) => void;
interface Client {
  readonly atoms: Readonly<Record<string, number>>;
  InternAtom(onlyExisting: boolean, name: string, done: Done): void;
  GetProperty(
    remove: number,
    window: number,
    name: number,
    type: number,
    from: number,
    length: number,
    done: Done,
  ): void;
  ChangeProperty(
    mode: number,
    window: number,
    name: number,
    type: number,
    unit: number,
    data: Buffer,
  ): void;
  ChangeWindowAttributes(window: number, attributes: Readonly<Record<string, number>>): void;
  RaiseWindow(window: number): void;
  MapWindow(window: number): void;
  UnmapWindow(window: number): void;
  MoveWindow(window: number, x: number, y: number): void;
  require(extension: string, done: Done): void;
  readonly display: { readonly resource_mask: number };
  on(event: 'error', listener: (error: Error) => void): void;
  on(event: 'event', listener: (event: XEvent) => void): void;
  off(event: 'event', listener: (event: XEvent) => void): void;
  terminate(): void;
}
interface Shape {
  readonly Kind: { readonly Bounding: number; readonly Input: number };
  readonly Op: { readonly Set: number };
  Rectangles(
    op: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rows: readonly (readonly number[])[],
    order: number,
  ): void;
}

const ask = <T>(call: (done: Done) => void) =>
  new Promise<T>((resolve, reject) => {
    call((error, value) => (error ? reject(error) : resolve(value)));
  });

/** The circle as rectangles, a pixel high each. */
function linesOfCircle(x: number, y: number, radius: number): (readonly number[])[] {
  const lines: (readonly number[])[] = [];
  for (let top = Math.max(0, Math.ceil(y - radius - 0.5)); top + 0.5 <= y + radius; top += 1) {
    const half = Math.sqrt(radius ** 2 - (top + 0.5 - y) ** 2);
    const left = Math.max(0, Math.round(x - half));
    const width = Math.round(x + half) - left;
    if (width > 0) lines.push([left, top, width, 1]);
  }
  return lines;
}

/** Properties of X11 windows that the browser does not offer: a minimum size, a shape, a life of its own. */
export class X11 {
  readonly #client: Client;
  readonly #root: number;
  readonly #shape: Shape;

  private constructor(client: Client, root: number, shape: Shape) {
    this.#client = client;
    this.#root = root;
    this.#shape = shape;
  }

  static async connect(): Promise<X11 | undefined> {
    if (!process.env.DISPLAY) return undefined;
    try {
      // Loaded late, because it is large and the browser should start first.
      // @ts-expect-error it has no types
      const { default: x11 } = await import('x11');
      const display = await ask<{ client: Client; screen: [{ root: number }] }>((done) =>
        x11.createClient(done),
      );
      const { client } = display;
      // A window may have closed since the last request.
      client.on('error', () => {});
      const shape = await ask<Shape>((done) => client.require('shape', done));
      return new X11(client, display.screen[0].root, shape);
    } catch {
      return undefined; // The windows work without these extras.
    }
  }

  async windowsOf(process: number): Promise<number[]> {
    const all = await this.#numbers(this.#root, '_NET_CLIENT_LIST');
    const owners = await Promise.all(all.map((window) => this.#numbers(window, '_NET_WM_PID')));
    return all.filter((_, index) => owners[index]?.[0] === process);
  }

  async setMinimum(window: number, { width, height }: Size): Promise<void> {
    const { WM_NORMAL_HINTS = 0, WM_SIZE_HINTS = 0 } = this.#client.atoms;
    const old = await this.#property(window, WM_NORMAL_HINTS);
    const hints = Buffer.alloc(72);
    old.copy(hints);
    const hasMinimum = 16;
    hints.writeUInt32LE(hints.readUInt32LE(0) | hasMinimum, 0);
    hints.writeInt32LE(width, 20);
    hints.writeInt32LE(height, 24);
    this.#client.ChangeProperty(0, window, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, hints);
  }

  /**
   * Takes the next window of a program from the window manager, before it is shown. It then never gets the focus, is in
   * no list of windows, and stays in front on every workspace. Until it is cut, only the pixel at `middle` is seen: the
   * browser draws no page that is wholly hidden. `sibling` is another window of the program.
   */
  takeNext(
    sibling: number,
    middle: readonly [x: number, y: number],
  ): { readonly taken: Promise<number>; readonly stop: Off } {
    const client = this.#client;
    let taken = 0;
    let raising: NodeJS.Timeout | undefined;
    let tell: (window: number) => void;
    const told = new Promise<number>((resolve) => {
      tell = resolve;
    });
    const isOfProgram = (window: number) => (window ^ sibling) <= client.display.resource_mask;

    const heard = ({ name, wid, parent, overrideRedirect }: XEvent) => {
      if (!taken && name === 'CreateNotify' && parent === this.#root) {
        if (overrideRedirect || !isOfProgram(wid)) return;
        taken = wid;
        // Without a background, parts that come into view keep their colours until the page has drawn them.
        client.ChangeWindowAttributes(wid, { overrideRedirect: 1, backgroundPixmap: 0 });
        this.#shapeTo(wid, [[...middle, 1, 1]]);
        tell(wid);
      } else if (taken && wid === taken && name === 'ReparentNotify') {
        // The window manager was quicker. It gives the window back when that is no longer shown.
        if (parent === this.#root) client.MapWindow(wid);
        else client.UnmapWindow(wid);
      } else if (taken && wid !== taken && (name === 'MapNotify' || name === 'ConfigureNotify')) {
        // Another window may have come to the front.
        raising ??= setTimeout(() => {
          raising = undefined;
          client.RaiseWindow(taken);
        }, RAISE_MS);
      }
    };
    client.on('event', heard);
    client.ChangeWindowAttributes(this.#root, { eventMask: SUBSTRUCTURE_NOTIFY });
    return {
      taken: told,
      stop: () => {
        clearTimeout(raising);
        client.off('event', heard);
        client.ChangeWindowAttributes(this.#root, { eventMask: 0 });
      },
    };
  }

  move(window: number, x: number, y: number): void {
    this.#client.MoveWindow(window, x, y);
  }

  /** Cuts the window to a circle. Clicks beside it reach the window below. */
  cut(window: number, x: number, y: number, radius: number): void {
    this.#shapeTo(window, linesOfCircle(x, y, radius));
  }

  #shapeTo(window: number, rectangles: readonly (readonly number[])[]): void {
    const { Kind, Op } = this.#shape;
    this.#shape.Rectangles(Op.Set, Kind.Bounding, window, 0, 0, rectangles, 0);
  }

  close(): void {
    this.#client.terminate();
  }

  #atom(name: string): Promise<number> {
    return ask((done) => this.#client.InternAtom(false, name, done));
  }
  async #property(window: number, name: number): Promise<Buffer> {
    const { data } = await ask<{ data: Buffer }>((done) =>
      this.#client.GetProperty(0, window, name, 0, 0, 4096, done),
    );
    return data;
  }
  async #numbers(window: number, name: string): Promise<number[]> {
    const data = await this.#property(window, await this.#atom(name)).catch(() => Buffer.alloc(0));
    return Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4));
  }
}
