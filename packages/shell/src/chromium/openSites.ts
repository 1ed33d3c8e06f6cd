/*
 * Opens web pages as sites inside the app's windows and follows them until the browser destroys
 * them. `open` numbers the site, asks the window to create it, and waits until the browser reports
 * a webview whose address carries that number. It then attaches to this target and keeps the site
 * by target id, through which later crashes and endings reach it. Inspecting a site opens another
 * one in the same window, which shows tools from a local server.
 */
import type { SiteOptions } from '../contract';
import { ChromiumSite } from './chromiumSite';
import type { ChromiumWindow } from './chromiumWindow';
import type { Pipe } from './protocol';
import { relayTools } from './toolsRelay';
import { startToolsServer } from './toolsServer';
import { within } from './within';

const OPEN_DEADLINE_MS = 10_000;

/** The browser's description of a page, a frame or a worker. */
export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

/** Opens the sites in the pages of the app and knows those that are open. */
export class OpenSites {
  readonly #pipe: Pipe;
  readonly #sites = new Map<string, ChromiumSite>();
  /** Those that wait for the browser to create their page, by id. */
  readonly #waiting = new Map<number, (targetId: string) => void>();
  #lastId = 0;

  readonly #program: string;

  constructor(pipe: Pipe, program: string) {
    this.#pipe = pipe;
    this.#program = program;
    const { browser } = pipe;
    // Both events are needed, because a webview may be created before it has the address with its
    // number.
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged']) {
      browser.on(event, ({ targetInfo }: { targetInfo: TargetInfo }) => this.#seen(targetInfo));
    }
    browser.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
      this.#sites.get(targetId)?.ended();
      this.#sites.delete(targetId);
    });
    browser.on('Target.targetCrashed', ({ targetId }: { targetId: string }) =>
      this.#sites.get(targetId)?.crashed(),
    );
  }

  get all(): readonly ChromiumSite[] {
    return [...this.#sites.values()];
  }

  #seen({ type, targetId, url }: TargetInfo): void {
    if (type !== 'webview') return;
    // `about:blank?site=7` gives 7. Other addresses give NaN, for which nothing waits.
    const id = Number(/^about:blank\?site=(\d+)$/.exec(url)?.[1]);
    this.#waiting.get(id)?.(targetId);
    this.#waiting.delete(id);
  }

  async open(
    window: ChromiumWindow,
    options: SiteOptions,
    anchor = '--site',
  ): Promise<ChromiumSite> {
    this.#lastId += 1;
    const id = this.#lastId;
    // Registered before the window is asked, because the browser may report the page before the
    // window answers.
    const created = new Promise<string>((resolve) => this.#waiting.set(id, resolve));
    try {
      await window.link.serve('openSite', id, options.storage, anchor);
      const targetId = await within(OPEN_DEADLINE_MS, created, 'Opening the site');
      const { sessionId } = await this.#pipe.browser.send<{ sessionId: string }>(
        'Target.attachToTarget',
        { targetId, flatten: true },
      );
      const page = this.#pipe.session(sessionId);
      const site: ChromiumSite = new ChromiumSite(
        id,
        window,
        this.#pipe,
        { targetId, page },
        {
          ...options,
          // Must not be called before the constructor has returned, since `site` has no value
          // until then.
          inspect: () => this.#inspect(site),
        },
      );
      // Entered before `prepare`, so that a crash or end during the preparation already reaches
      // the site.
      this.#sites.set(targetId, site);
      await site.prepare();
      return site;
    } catch (error) {
      // A failure of the clean-up is swallowed, so that the caller sees the error that caused it.
      this.#waiting.delete(id);
      await window.link.serve('closeSite', id).catch(() => undefined);
      throw error;
    }
  }

  /**
   * The lifetimes are chained: when the inspected site closes, it closes the tools, and their
   * closing stops the server. If the tools cannot be opened, the server is stopped at once.
   */
  async #inspect(site: ChromiumSite): Promise<ChromiumSite> {
    const server = await startToolsServer(this.#program, (socket) => {
      const reload = () => void site.reload().catch(() => undefined);
      void relayTools(this.#pipe, site.targetId, socket, reload).catch(() => socket.close());
    });
    try {
      const own = new URL(server.address).origin;
      const options: SiteOptions = {
        storage: 'tools',
        // The tools may load addresses of their own server and no others.
        mayLoad: (address) => new URL(address).origin === own,
        mayUse: (permission) => /^clipboard/.test(permission),
      };
      const tools = await this.open(site.window, options, '--site-tools');
      tools.on('closed', server.stop);
      site.on('closed', () => void tools.close());
      tools.load(server.address).catch(() => undefined); // It says so itself.
      return tools;
    } catch (error) {
      server.stop();
      throw error;
    }
  }
}
