import type { Bounds } from '../contract';
import type { SiteKey } from './watchSite';

interface ControlledFrame extends HTMLElement {
  src: string;
  reload(): void;
}
interface SiteEvent extends Event {
  readonly url: string;
  readonly targetUrl: string;
  readonly permission: string;
  readonly request: { allow(): void; deny(): void };
  readonly window: { discard(): void };
}

/** What the frame page does for the sites in the app's page. */
export interface SiteFrames {
  /** Adds the element, whose first address tells the desktop process which site it is. */
  openSite(id: number, storage: string, anchor: string): Promise<void>;
  /** "clear": drawn, but not visible, for a picture. */
  placeSite(id: number, bounds: Bounds | null, look: 'shown' | 'hidden' | 'clear'): Promise<void>;
  reloadSite(id: number): Promise<void>;
  closeSite(id: number): Promise<void>;
  /** The app's page hears a key that a site may not have, as if it had been pressed on the site's element. */
  pressKey(id: number, key: SiteKey): Promise<void>;
  answerSite(question: number, isAllowed: boolean): Promise<void>;
}

export function siteFrames(
  frame: HTMLIFrameElement,
  tell: (fact: string, ...details: unknown[]) => void,
): SiteFrames {
  const sites = new Map<number, ControlledFrame>();
  const questions = new Map<number, SiteEvent['request']>();
  let lastQuestion = 0;
  const siteOf = (id: number) => {
    const site = sites.get(id);
    if (!site?.isConnected) throw new Error('The page is closed.');
    return site;
  };

  /** The pointer passes through a site that cannot be seen, or while something is dragged. */
  const aim = ({ style, dataset }: ControlledFrame) => {
    style.pointerEvents = style.opacity === '0' || dataset.passed === 'true' ? 'none' : 'auto';
  };

  return {
    async openSite(id, storage, anchor) {
      const page = frame.contentDocument;
      if (!page?.body) throw new Error('The window has no page yet.');
      const site = page.createElement('controlledframe') as ControlledFrame;
      const listen = (event: string, listener: (event: SiteEvent) => void) =>
        site.addEventListener(event, listener as (event: Event) => void);
      listen('newwindow', (event) => {
        event.preventDefault();
        event.window.discard();
        // An empty window has the wanted address in its hash.
        const [, wanted] = /^about:blank#(.*)$/s.exec(event.targetUrl) ?? [];
        tell('~site', id, 'newWindow', wanted ? decodeURIComponent(wanted) : event.targetUrl);
      });
      listen('permissionrequest', (event) => {
        event.preventDefault();
        lastQuestion += 1;
        questions.set(lastQuestion, event.request);
        tell('~site', id, 'permission', lastQuestion, event.permission, event.url);
      });
      site.setAttribute('partition', `persist:${storage}`);
      site.dataset.anchor = anchor;
      site.src = `about:blank?site=${id}`;
      site.style.cssText = `position: fixed !important; margin: 0; border: 0; background: white; visibility: hidden;
        left: 0; top: 0; width: 1280px; height: 800px`;
      // What is dragged over the site would be lost to it.
      const follow = ({ type }: Event) => {
        site.dataset.passed = String(type === 'pointerdown');
        aim(site);
      };
      for (const kind of ['pointerdown', 'pointerup', 'pointercancel', 'dragend']) {
        page.addEventListener(kind, follow, true);
      }
      page.body.append(site);
      sites.set(id, site);
    },
    async placeSite(id, bounds, look) {
      const site = siteOf(id);
      const { style, dataset } = site;
      if (bounds) {
        // The bounds are those in the window, the style counts in the zoomed page.
        const zoom = Number(frame.style.zoom) || 1;
        const at = (side: string, points: number) =>
          `anchor(${dataset.anchor} ${side}, ${points / zoom}px)`;
        const size = (side: string, points: number) =>
          `anchor-size(${dataset.anchor} ${side}, ${points / zoom}px)`;
        style.left = at('left', bounds.x);
        style.top = at('top', bounds.y);
        style.width = size('width', bounds.width);
        style.height = size('height', bounds.height);
      }
      style.visibility = look === 'hidden' ? 'hidden' : 'visible';
      style.opacity = look === 'clear' ? '0' : '1';
      aim(site);
    },
    async reloadSite(id) {
      siteOf(id).reload();
    },
    async closeSite(id) {
      sites.get(id)?.remove();
      sites.delete(id);
    },
    async pressKey(id, key) {
      const site = siteOf(id);
      const page = frame.contentWindow as (Window & typeof globalThis) | null;
      if (!page) return;
      site.dispatchEvent(
        new page.KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }),
      );
    },
    async answerSite(question, isAllowed) {
      const request = questions.get(question);
      questions.delete(question);
      if (isAllowed) request?.allow();
      else request?.deny();
    },
  };
}
