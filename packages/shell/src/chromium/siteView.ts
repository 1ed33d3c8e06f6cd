import type { ShellWindow, WebView } from '../contract';
import { siteScript } from '../page/scripts';
import type { ChromiumWindow } from './chromiumWindow';
import type { Pipe, Session } from './protocol';

/** A site that a page shows in a `<controlledframe>`: a page of its own, with storage of its own. */
export class SiteView implements WebView {
  readonly window: ShellWindow;
  address: string;
  title: string;
  readonly #site: Session;

  constructor(window: ShellWindow, site: Session, address: string, title: string) {
    this.window = window;
    this.address = address;
    this.title = title;
    this.#site = site;
  }

  /** Keeps keys from the browser. Ctrl+R in a site would reload the whole window. */
  async keepKeys(pressed: (chord: string) => void): Promise<void> {
    const site = this.#site;
    site.on('Runtime.bindingCalled', ({ payload }: { payload: string }) => pressed(payload));
    // The site cannot reach scripts in another world.
    const world = 'shell';
    await Promise.all([
      site.send('Page.enable'),
      site.send('Runtime.enable'),
      site.send('Runtime.addBinding', { name: 'reportKey', executionContextName: world }),
      site.send('Page.addScriptToEvaluateOnNewDocument', {
        source: siteScript(process.platform),
        worldName: world,
        runImmediately: true,
      }),
    ]);
  }

  async load(address: string): Promise<void> {
    const { errorText } = await this.#site.send<{ errorText?: string }>('Page.navigate', {
      url: address,
    });
    if (errorText) throw new Error(errorText);
  }

  run<T>(expression: string): Promise<T> {
    return this.#site.evaluate<T>(expression, { userGesture: true });
  }

  async capture(quality = 72): Promise<Uint8Array> {
    const picture = { format: 'jpeg', quality };
    const { data } = await this.#site.send<{ data: string }>('Page.captureScreenshot', picture);
    return Buffer.from(data, 'base64');
  }
}

/** The browser's description of a page, a frame or a worker. */
export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly title: string;
  readonly parentId?: string;
}

/** All sites that pages show at the moment. */
export class SiteViews {
  readonly #pipe: Pipe;
  readonly #windows: () => Iterable<ChromiumWindow>;
  /** By target. Undefined while we attach to the site. */
  readonly #sites = new Map<string, SiteView | undefined>();

  constructor(pipe: Pipe, windows: () => Iterable<ChromiumWindow>) {
    this.#pipe = pipe;
    this.#windows = windows;
    const { browser } = pipe;
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged']) {
      browser.on(event, ({ targetInfo }: { targetInfo: TargetInfo }) => {
        // The site may be gone already.
        void this.#seen(targetInfo).catch(() => undefined);
      });
    }
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      this.#sites.delete(targetId);
    });
  }

  [Symbol.iterator](): Iterator<SiteView> {
    return [...this.#sites.values()].flatMap((site) => site ?? []).values();
  }

  async #seen({ type, targetId, url, title, parentId }: TargetInfo): Promise<void> {
    if (type !== 'webview') return;
    const known = this.#sites.get(targetId);
    if (known) Object.assign(known, { address: url, title });
    const window = [...this.#windows()].find((candidate) => candidate.targetId === parentId);
    if (this.#sites.has(targetId) || !window) return;
    this.#sites.set(targetId, undefined);
    const { sessionId } = await this.#pipe.browser.send<{ sessionId: string }>(
      'Target.attachToTarget',
      { targetId, flatten: true },
    );
    const site = new SiteView(window, this.#pipe.session(sessionId), url, title);
    this.#sites.set(targetId, site);
    await site.keepKeys((chord) => window.keyPressed(chord));
  }
}
