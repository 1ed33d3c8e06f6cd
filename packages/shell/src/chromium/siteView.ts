import type { ShellWindow, WebView } from '../contract';
import { siteScript } from '../page/scripts';
import type { Session } from './protocol';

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

  /** Its keys would otherwise reach the browser: Ctrl+R there loads the whole window again. */
  async keepKeys(pressed: (chord: string) => void): Promise<void> {
    const site = this.#site;
    site.on('Runtime.bindingCalled', ({ payload }: { payload: string }) => pressed(payload));
    // A world of our own in the page, which the site cannot reach.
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
