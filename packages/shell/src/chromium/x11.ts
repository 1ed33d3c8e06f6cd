import type { Size } from '../contract';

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
  SendEvent(window: number, propagate: number, mask: number, event: Buffer): void;
  require(extension: string, done: Done): void;
  on(event: string, listener: (error: Error) => void): void;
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

/** Properties of X11 windows that the browser does not offer: a minimum size, a shape, staying on top. */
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

  /** The window gets clicks but never the keyboard focus. */
  async refuseFocus(window: number): Promise<void> {
    const { WM_HINTS = 0 } = this.#client.atoms;
    const hints = Buffer.alloc(36);
    (await this.#property(window, WM_HINTS)).copy(hints);
    const saysInput = 1;
    hints.writeUInt32LE(hints.readUInt32LE(0) | saysInput, 0);
    hints.writeUInt32LE(0, 4);
    this.#client.ChangeProperty(0, window, WM_HINTS, WM_HINTS, 32, hints);
    const protocols = await this.#atom('WM_PROTOCOLS');
    const takeFocus = await this.#atom('WM_TAKE_FOCUS');
    const kept = (await this.#numbers(window, 'WM_PROTOCOLS')).filter((one) => one !== takeFocus);
    const { ATOM = 4 } = this.#client.atoms;
    this.#client.ChangeProperty(
      0,
      window,
      protocols,
      ATOM,
      32,
      Buffer.from(Uint32Array.from(kept).buffer),
    );
  }

  /** Shows the window above all others and on every workspace, but in no list of windows. */
  async keepAbove(window: number): Promise<void> {
    const state = await this.#atom('_NET_WM_STATE');
    for (const name of ['ABOVE', 'STICKY', 'SKIP_TASKBAR', 'SKIP_PAGER']) {
      const event = Buffer.alloc(32);
      event.writeUInt8(33, 0); // a client message
      event.writeUInt8(32, 1);
      event.writeUInt32LE(window, 4);
      event.writeUInt32LE(state, 8);
      event.writeUInt32LE(1, 12); // add
      event.writeUInt32LE(await this.#atom(`_NET_WM_STATE_${name}`), 16);
      event.writeUInt32LE(1, 24); // asked by an application
      this.#client.SendEvent(this.#root, 0, 0x180000, event);
    }
  }

  /** Cuts the window to these lines. Clicks beside them reach the window below. */
  cut(
    window: number,
    lines: readonly (readonly [left: number, top: number, width: number])[],
  ): void {
    const { Kind, Op } = this.#shape;
    const rectangles = lines.map((line) => [...line, 1]);
    for (const kind of [Kind.Bounding, Kind.Input]) {
      this.#shape.Rectangles(Op.Set, kind, window, 0, 0, rectangles, 0);
    }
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
