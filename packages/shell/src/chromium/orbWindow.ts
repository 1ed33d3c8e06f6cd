import type { Bounds } from '../contract';
import { ChromiumWindow } from './chromiumWindow';
import type { X11 } from './x11';

/** The browser draws an edge of this width around its pages. */
const EDGE = 4;

type Circle = readonly [x: number, y: number, radius: number];

/**
 * A window that is cut to a circle. It always has its largest size, because a window that changes its size flickers. Its
 * page lies in the middle and has the size that was asked for.
 */
export class OrbWindow extends ChromiumWindow {
  #x11: X11 | undefined;
  #circle: Circle | undefined;
  #ratio = 1;
  #corner: readonly [x: number, y: number] | undefined;

  /** `systemId` is the window on X11 that was taken from the window manager. */
  taken(systemId: number, x11: X11, pixelRatio: number): void {
    this.systemId = systemId;
    this.#x11 = x11;
    this.#ratio = pixelRatio;
    this.#cut();
  }

  #cut(): void {
    if (this.#circle && this.systemId) this.#x11?.cut(this.systemId, ...this.#circle);
  }

  override async setBounds({ x, y, width, height }: Partial<Bounds>): Promise<void> {
    const { bounds: before, options } = this;
    const bounds = {
      ...{ x: x ?? before.x, y: y ?? before.y },
      ...{ width: width ?? before.width, height: height ?? before.height },
    };
    this.bounds = bounds;
    const { maximum = options.size } = options;
    const size = { width: maximum.width + 2 * EDGE, height: maximum.height + 2 * EDGE };
    const left = Math.floor(bounds.x + (bounds.width - size.width) / 2);
    const top = Math.floor(bounds.y + (bounds.height - size.height) / 2);
    if (!this.systemId || !this.#x11) {
      await this.requestBounds({ windowState: 'normal' });
      await this.requestBounds({ left, top, ...size });
      return;
    }
    const corner = [left * this.#ratio, top * this.#ratio] as const;
    if (`${corner}` !== `${this.#corner}`) this.#x11.move(this.systemId, ...corner);
    this.#corner = corner;
    if (bounds.width !== before.width || bounds.height !== before.height)
      await this.link.serve('resizePage', bounds.width, bounds.height);
  }

  protected override learn(fact: string, details: unknown[]): void {
    if (fact === '~outline') {
      this.#circle = [Number(details[0]), Number(details[1]), Number(details[2])];
      this.#cut();
    }
    // Only we move it. A click on it does not move the focus, even if the browser reports it.
    else if (!['~bounds', '~focus', '~blur'].includes(fact)) super.learn(fact, details);
  }
}
