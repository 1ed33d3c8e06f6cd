import type {
  Bounds,
  Off,
  Site,
  SiteCookie,
  SiteEvents,
  SiteHistory,
  SiteOptions,
} from '../contract';
import { Emitter } from '../emitter';
import { siteOpenScript, siteScript } from '../page/scripts';
import type { ChromiumWindow, FileField } from './chromiumWindow';
import { eachFrame } from './eachFrame';
import type { Pipe, Session } from './protocol';
import { SITE_WORLD, type SiteWatch, watchSite } from './siteWatch';
import { within } from './within';

/** The caller stops a load that takes too long. */
const LOAD_DEADLINE_MS = 120_000;
/** A page that does not answer for so long while another one is wanted is ended. */
const HANGING_MS = 2000;
/** Long enough for the site to draw itself once after it was hidden. */
const PICTURE_MS = 5000;

interface FrameInfo {
  readonly id: string;
  readonly parentId?: string;
  readonly url: string;
  readonly urlFragment?: string;
  readonly unreachableUrl?: string;
}
interface Paused {
  readonly requestId: string;
  readonly frameId: string;
  readonly request: { readonly url: string };
  readonly redirectedRequestId?: string;
}
interface Entries {
  readonly currentIndex: number;
  readonly entries: readonly { readonly id: number; readonly url: string }[];
}
interface Cookie {
  readonly name: string;
  readonly domain: string;
  readonly path: string;
  readonly expires: number;
  readonly httpOnly: boolean;
  readonly secure: boolean;
  readonly session: boolean;
  readonly sameSite?: string;
}

const withoutHash = (address: string) => (URL.parse(address)?.href ?? address).replace(/#.*$/s, '');

/** A site that the app's page shows in a `<controlledframe>`: a page of its own, with storage of its own. */
export class ChromiumSite implements Site {
  readonly window: ChromiumWindow;
  readonly id: number;
  readonly targetId: string;
  isOpen = true;
  address = '';
  title = '';
  isLoading = false;
  #origin: string | undefined;
  history: SiteHistory = { addresses: [], position: -1 };
  readonly #pipe: Pipe;
  readonly #page: Session;
  readonly #options: SiteOptions & Pick<Site, 'inspect'>;
  readonly #events = new Emitter<SiteEvents>();
  readonly #watch: SiteWatch;
  /** The address of the load that this process has started, until its request leaves. */
  #ownLoad: string | undefined;
  #loadCount = 0;
  /** After a crash it has none until it loads another document. */
  #hasProcess = true;
  /** Another document was requested and has not come yet. */
  #isOnTheWay = false;
  /** The browser shows a page of its own, because none came. */
  #isMissing = false;
  #isShown = false;
  #reading: Promise<void> | undefined;
  #mustReadAgain = false;
  #picture: Promise<unknown> = Promise.resolve();

  constructor(
    id: number,
    window: ChromiumWindow,
    pipe: Pipe,
    target: { readonly targetId: string; readonly page: Session },
    options: SiteOptions & Pick<Site, 'inspect'>,
  ) {
    this.id = id;
    this.window = window;
    this.targetId = target.targetId;
    this.#pipe = pipe;
    this.#page = target.page;
    this.#options = options;
    this.#watch = watchSite(pipe, target.targetId, {
      console: (...line) => this.#events.emit('console', ...line),
      requestFailed: (...request) => this.#events.emit('requestFailed', ...request),
      fact: ([fact, detail]) => {
        if (fact === 'input') this.#events.emit('input');
        else if (fact === 'title') this.#setTitle(detail);
        else void window.link.serve('pressKey', id, detail).catch(() => undefined);
      },
    });
  }

  on<E extends keyof SiteEvents>(event: E, listener: SiteEvents[E]): Off {
    return this.#events.on(event, listener);
  }

  async prepare(): Promise<void> {
    const page = this.#page;
    page.on('Page.frameStartedNavigating', (event: Navigation) => this.#startedNavigating(event));
    page.on('Page.frameStartedLoading', ({ frameId }: { frameId: string }) => {
      if (frameId === this.targetId) this.#setLoading(true);
    });
    page.on('Page.frameStoppedLoading', ({ frameId }: { frameId: string }) => {
      if (frameId === this.targetId) this.#setLoading(false);
    });
    page.on('Page.frameNavigated', ({ frame }: { frame: FrameInfo }) => {
      if (frame.parentId) return;
      this.title = '';
      this.#hasProcess = true;
      this.#isMissing = frame.unreachableUrl !== undefined;
      this.#isOnTheWay = false;
      this.#moved(frame.unreachableUrl ?? `${frame.url}${frame.urlFragment ?? ''}`);
    });
    page.on(
      'Page.navigatedWithinDocument',
      ({ frameId, url }: { frameId: string; url: string }) => {
        if (frameId !== this.targetId) return;
        this.#events.emit('loading', url, true);
        this.#moved(url);
      },
    );
    page.on('Fetch.requestPaused', (paused: Paused) => this.#judge(paused));
    page.on('Page.fileChooserOpened', (field: FileField) => this.window.chooseFor(field, page));
    await Promise.all([
      page.send('Page.enable'),
      page.send('Page.setInterceptFileChooserDialog', { enabled: true }),
      this.showAppearance(),
      eachFrame(this.#pipe, page, (frame) => this.#addScripts(frame)),
    ]);
  }

  /** Keeps keys from the browser. Ctrl+R in a site would reload the whole window. */
  async #addScripts(frame: Session): Promise<void> {
    await frame.send('Page.enable');
    const add = (source: string, world: object = {}) =>
      frame.send('Page.addScriptToEvaluateOnNewDocument', {
        source,
        runImmediately: true,
        ...world,
      });
    await Promise.all([
      add(siteScript(process.platform), { worldName: SITE_WORLD }),
      add(siteOpenScript),
    ]);
  }

  async showAppearance(): Promise<void> {
    await this.#page.send('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: this.window.appearance }],
    });
  }

  // ---- What happens in the site

  #startedNavigating({ frameId, url, navigationType }: Navigation): void {
    const isSameDocument = /same/i.test(navigationType);
    if (frameId !== this.targetId || isSameDocument) return;
    this.#isOnTheWay = true;
    this.#watch.hearMethods(false);
    this.#events.emit('loading', url, false);
  }

  #setLoading(isLoading: boolean): void {
    if (this.isLoading === isLoading) return;
    this.isLoading = isLoading;
    if (!isLoading) {
      this.#isOnTheWay = false;
      this.#events.emit('stopped');
      this.#watch.hearMethods(true);
      if (this.#isMissing) this.#tellFailure().catch(() => undefined);
      this.#isMissing = false;
      // While the page changes its process, the browser does not tell the history.
      void this.#readHistory();
    }
    this.#events.emit('changed');
  }

  #moved(address: string): void {
    // The empty page that it starts with is none.
    this.address = address.startsWith('about:blank?site=') ? '' : address;
    this.#events.emit('changed');
    void this.#readHistory();
    void this.#allowClipboard();
  }

  /** The browser never asks for it in a site, and refuses. */
  async #allowClipboard(): Promise<void> {
    const { origin = 'null' } = URL.parse(this.address) ?? {};
    if (origin === 'null' || origin === this.#origin) return;
    this.#origin = origin;
    const set = (name: string) => {
      const setting = this.#options.mayUse(name, this.address) ? 'granted' : 'denied';
      return this.#pipe.browser.send('Browser.setPermission', {
        ...{ permission: { name }, setting, origin },
      });
    };
    await Promise.all(['clipboard-read', 'clipboard-write'].map(set)).catch(() => undefined);
  }

  /** Why no page came stands only on the one that the browser shows in its place. */
  async #tellFailure(): Promise<void> {
    const { address } = this;
    const error = await this.run<string | undefined>(
      `document.querySelector('.error-code')?.textContent`,
    );
    if (error) this.#events.emit('requestFailed', address, error, undefined);
  }

  #setTitle(title: string): void {
    if (this.title === title) return;
    this.title = title;
    this.#events.emit('changed');
  }

  /** All moves during one reading are covered by one more reading after it. */
  #readHistory(): Promise<void> {
    if (this.#reading) this.#mustReadAgain = true;
    this.#reading ??= this.#entries()
      .then(({ entries, currentIndex }) => {
        this.history = { addresses: entries.map(({ url }) => url), position: currentIndex };
        this.#events.emit('changed');
      })
      .catch(() => undefined) // The site has closed.
      .finally(() => {
        this.#reading = undefined;
        if (this.#mustReadAgain) void this.#readHistory();
        this.#mustReadAgain = false;
      });
    return this.#reading;
  }

  /** Without the empty page at the start. */
  async #entries(): Promise<Entries> {
    const { entries, currentIndex } = await this.#page.send<Entries>('Page.getNavigationHistory');
    const isEmptyFirst = entries[0]?.url.startsWith('about:blank?site=') ? 1 : 0;
    return { entries: entries.slice(isEmptyFirst), currentIndex: currentIndex - isEmptyFirst };
  }

  /** A document is requested, by the main frame or by a frame in it. */
  #judge({ requestId, frameId, request, redirectedRequestId }: Paused): void {
    const isOwn = !redirectedRequestId && this.#ownLoad === withoutHash(request.url);
    if (frameId === this.targetId && isOwn) this.#ownLoad = undefined;
    const mayPass =
      frameId !== this.targetId ||
      isOwn ||
      this.#options.mayLoad(request.url, redirectedRequestId ? 'redirect' : 'page');
    const answer = mayPass
      ? this.#page.send('Fetch.continueRequest', { requestId })
      : this.#page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => undefined); // The page has moved on meanwhile.
  }

  /** A report of the frame page. */
  learn(fact: string, details: unknown[]): void {
    if (fact === 'newWindow') {
      this.#events.emit('newWindow', String(details[0]));
    } else if (fact === 'permission') {
      const [question, permission, address] = details;
      const isAllowed = this.#options.mayUse(String(permission), String(address));
      void this.window.link.serve('answerSite', Number(question), isAllowed).catch(() => undefined);
    }
  }

  crashed(): void {
    this.#hasProcess = false;
    this.#setLoading(false);
    this.#events.emit('gone');
  }

  ended(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.#watch.stop();
    this.#setLoading(false);
    this.#events.emit('closed');
  }

  // ---- What is asked of it

  async load(address: string): Promise<void> {
    this.#loadCount += 1;
    const load = this.#loadCount;
    this.#watch.hearMethods(false);
    await this.#endHanging();
    // A page can ask for a hundred windows at once. Only the latest address is loaded.
    if (load !== this.#loadCount) throw new Error('ERR_ABORTED');
    this.#ownLoad = withoutHash(address);
    const { errorText } = await this.#page.send<{ errorText?: string }>(
      'Page.navigate',
      { url: address },
      LOAD_DEADLINE_MS,
    );
    // The browser shows a page of its own when none came.
    await this.#whenStopped();
    if (errorText) throw new Error(errorText.replace(/^net::/, ''));
    if (load !== this.#loadCount) throw new Error('ERR_ABORTED');
  }

  /** A page that does not answer lets no other one in, so its process is ended. */
  async #endHanging(): Promise<void> {
    if (!this.#hasProcess) return;
    // While another page is on its way, the browser holds all questions back. It refuses to stop one that is just taking
    // over from the last.
    if (this.#isOnTheWay) await this.stop().catch(() => undefined);
    const hangs = await this.#page.send('Runtime.evaluate', { expression: '0' }, HANGING_MS).then(
      () => false,
      (error: Error) => /did not answer/.test(error.message),
    );
    if (!hangs || !this.isOpen) return;
    const gone = new Promise<void>((resolve) => {
      const off = this.on('gone', () => {
        off();
        resolve();
      });
    });
    void this.#page.send('Page.crash', {}, HANGING_MS).catch(() => undefined);
    await within(HANGING_MS, gone, 'Ending the page');
  }

  #whenStopped(): Promise<void> {
    if (!this.isLoading) return Promise.resolve();
    return new Promise((resolve) => {
      const off = this.on('stopped', () => {
        off();
        resolve();
      });
    });
  }

  async go(steps: number): Promise<void> {
    const { entries, currentIndex } = await this.#entries();
    const entry = entries[currentIndex + steps];
    if (!entry) return;
    this.#loadCount += 1;
    this.#ownLoad = withoutHash(entry.url);
    await this.#page.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  async reload(): Promise<void> {
    this.#loadCount += 1;
    await this.#endHanging();
    this.#ownLoad = withoutHash(this.address);
    // The browser's own command would reload the whole window.
    await this.window.link.serve('reloadSite', this.id);
  }

  async guard(isOn: boolean): Promise<void> {
    if (isOn) await this.#page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
    else await this.#page.send('Fetch.disable');
  }

  async stop(): Promise<void> {
    await this.#page.send('Page.stopLoading');
  }

  async place(bounds: Bounds | undefined): Promise<void> {
    this.#isShown = bounds !== undefined;
    const look = bounds ? 'shown' : 'hidden';
    await this.window.link.serve('placeSite', this.id, bounds ?? null, look);
  }

  async run<T>(expression: string): Promise<T> {
    const { executionContextId: contextId } = await this.#page.send<{ executionContextId: number }>(
      'Page.createIsolatedWorld',
      { frameId: this.targetId, worldName: 'reader' },
    );
    return await this.#page.evaluate<T>(expression, { userGesture: true, contextId });
  }

  /** One after the other, because the site is shown for the time of its picture. */
  capture(options: { maxWidth?: number; quality?: number } = {}): Promise<Uint8Array> {
    const picture = this.#picture.then(() => this.#capture(options));
    this.#picture = picture.catch(() => undefined);
    return picture;
  }

  async #capture({ maxWidth = Number.POSITIVE_INFINITY, quality = 72 }): Promise<Uint8Array> {
    const { link } = this.window;
    // The browser draws nothing that is hidden.
    const isHidden = !this.#isShown;
    if (isHidden) await link.serve('placeSite', this.id, null, 'clear');
    try {
      const [width, height, ratio] = await this.#page.evaluate<[number, number, number]>(
        '[innerWidth, innerHeight, devicePixelRatio]',
      );
      const scale = Math.min(1, maxWidth / (width * ratio));
      const { data } = await this.#page.send<{ data: string }>(
        'Page.captureScreenshot',
        {
          format: 'jpeg',
          quality,
          ...(scale < 1 && { clip: { x: 0, y: 0, width, height, scale } }),
        },
        PICTURE_MS,
      );
      return Buffer.from(data, 'base64');
    } finally {
      if (isHidden && !this.#isShown) await link.serve('placeSite', this.id, null, 'hidden');
    }
  }

  async cookies(): Promise<readonly SiteCookie[]> {
    const { cookies } = await this.#page.send<{ cookies: readonly Cookie[] }>(
      'Network.getCookies',
      { urls: [this.address] },
    );
    return cookies.map(({ name, domain, path, secure, httpOnly, session, expires, sameSite }) => ({
      ...{ name, domain, path, secure, httpOnly, session },
      ...(!session && { expires: expires * 1000 }),
      ...(sameSite && { sameSite: sameSite.toLowerCase() }),
    }));
  }

  async clearStorage(): Promise<void> {
    const { origin } = new URL(this.address);
    await this.#page.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  }

  inspect(): Promise<Site> {
    return this.#options.inspect();
  }

  async close(): Promise<void> {
    // The window may be closed already.
    await this.window.link.serve('closeSite', this.id).catch(() => undefined);
    this.ended();
  }
}

interface Navigation {
  readonly frameId: string;
  readonly url: string;
  readonly navigationType: string;
}
