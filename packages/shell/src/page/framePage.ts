import type { holdDefault } from './holdDefault';
import type { keepInside } from './keepInside';
import type { keepKeys } from './keepKeys';
import type { refuseWindows } from './refuseWindows';
import type { reportConsole } from './reportConsole';
import type { PageServices, pageServices } from './services';
import type { siteFrames } from './siteFrames';

/**
 * The top document of every window. It holds the app's page in a frame of the same origin, because only a frame can be
 * zoomed without the other windows. It also does what works in a top document only: drag areas, focus, closing.
 */

/** What the frame page gives to the first script of each document in its frame. */
export interface FrameLink {
  readonly socketAddress: string;
  readonly platform: string;
  readonly isDesktop: boolean;
  readonly findsPaths: boolean;
  /** Posts a message and waits for its answer, also while the page unloads. */
  readonly ask: (id: number, text: string) => string;
  readonly getZoom: () => number;
  readonly setZoom: (factor: number) => void;
}

export interface FrameOptions {
  readonly page: string;
  readonly socketAddress: string;
  readonly platform: string;
  /** False in a tab of an ordinary browser, which has no drag areas, keeps its own keys and closes without a question. */
  readonly isDesktop: boolean;
  readonly findsPaths: boolean;
  readonly isDeveloping: boolean;
  /** The browser draws the window's buttons over the page. */
  readonly hasControls: boolean;
  /** The window is cut to a circle that its page names, and its page is smaller than the window. */
  readonly pageSize?: { readonly width: number; readonly height: number };
}

export interface FrameTools {
  readonly holdDefault: typeof holdDefault;
  readonly keepInside: typeof keepInside;
  readonly keepKeys: typeof keepKeys;
  readonly pageServices: typeof pageServices;
  readonly refuseWindows: typeof refuseWindows;
  readonly reportConsole: typeof reportConsole;
  readonly siteFrames: typeof siteFrames;
}

export const frameHtml = (
  title: string,
  theme: string,
  background: string,
  script = '',
): string => `<!doctype html>
<html><head><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<meta name="viewport" content="width=device-width,initial-scale=1,interactive-widget=resizes-content">
<link rel="manifest" href="/.well-known/manifest.webmanifest">
<meta name="theme-color" content="${escapeHtml(theme)}">
<style>html,body{margin:0;height:100%;overflow:hidden;background:${escapeHtml(background)}}
iframe{position:fixed;inset:0;width:100%;height:100%;border:0}
i{position:fixed;app-region:drag}i.fixed{app-region:no-drag}</style>
</head><body>${script}</body></html>`;

const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export function framePage(options: FrameOptions, tools: FrameTools): void {
  const {
    holdDefault,
    keepInside,
    keepKeys,
    pageServices,
    refuseWindows,
    reportConsole,
    siteFrames,
  } = tools;
  const policy = (
    window as unknown as {
      trustedTypes?: {
        createPolicy: (name: string, rules: object) => { createScriptURL: (url: string) => string };
      };
    }
  ).trustedTypes?.createPolicy('shell', { createScriptURL: (url: string) => url });

  const frame = document.createElement('iframe');

  // ---- The connection to the desktop process
  const shared = new SharedArrayBuffer(256 * 1024);
  const flags = new Int32Array(shared, 0, 3);
  const room = new Uint8Array(shared, 12);
  const workerAddress = '/~shell/worker.js';
  const worker = new Worker(policy?.createScriptURL(workerAddress) ?? workerAddress);
  // Bound now, because the app's page can reach this document and replace its functions.
  const post = worker.postMessage.bind(worker) as (message: unknown) => void;
  post({ shared, address: `${options.socketAddress}&line=frame` });
  const tell = (fact: string, ...details: unknown[]) =>
    post({ id: 0, text: JSON.stringify([0, fact, details]) });
  const services = { ...pageServices(frame), ...siteFrames(frame, tell) };
  const decoder = new TextDecoder();
  const { load, store, notify } = Atomics;

  let isWorkerUp = false;
  worker.onmessage = ({ data }) => {
    if (data === 'up') isWorkerUp = true;
    else if (data === 'down') options.isDesktop || showEnd();
    else void serve(data);
  };

  const { apply } = Reflect;
  const { open, setRequestHeader, send } = XMLHttpRequest.prototype;
  /**
   * The worker cannot start while this thread waits. Until it has started, a synchronous request carries the message, in
   * the only header that reaches the server of an isolated app.
   */
  function askEarly(text: string): string {
    const key = new URL(options.socketAddress).searchParams.get('key');
    const request = new XMLHttpRequest();
    apply(open, request, ['GET', '/~shell/ask', false]);
    const message = `application/x-shell;key=${key};message=${encodeURIComponent(text)}`;
    apply(setRequestHeader, request, ['accept', message]);
    apply(send, request, []);
    if (request.status !== 200) throw new Error('The desktop process does not answer.');
    return request.responseText;
  }

  function ask(id: number, text: string): string {
    if (!isWorkerUp) return askEarly(text);
    store(flags, 0, 0);
    post({ id, text });
    const parts: Uint8Array[] = [];
    for (let end = performance.now() + 10_000; ; ) {
      if (load(flags, 0) === 0) {
        if (performance.now() > end) throw new Error('The desktop process does not answer.');
        continue;
      }
      parts.push(room.slice(0, flags[1]));
      if (flags[2]) break;
      end = performance.now() + 10_000;
      store(flags, 0, 0);
      notify(flags, 0);
    }
    return parts
      .map((part, index) => decoder.decode(part, { stream: index < parts.length - 1 }))
      .join('');
  }

  /** For a tab that stays open after Brenvik has ended or has moved the window to another tab. */
  function showEnd(): void {
    frame.remove();
    const note = document.createElement('p');
    note.textContent =
      'Brenvik no longer answers here. It has ended, or this window is open in another tab.';
    note.style.cssText = 'font:16px system-ui;color:gray;text-align:center;margin-top:40vh';
    document.body.append(note);
  }

  async function serve(order: string): Promise<void> {
    const [id, name, args] = JSON.parse(order) as [number, keyof PageServices, unknown[]];
    const service = services[name] as (...args: unknown[]) => Promise<unknown>;
    try {
      tell('~served', id, await service(...args));
    } catch (error) {
      tell('~refused', id, error instanceof Error ? error.message : `${error}`);
    }
  }

  // ---- The colours of the system
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const reportAppearance = () => tell('~appearance', dark.matches ? 'dark' : 'light');
  dark.addEventListener('change', reportAppearance);
  reportAppearance();

  // ---- The app's page
  frame.allow =
    'microphone;clipboard-read;clipboard-write;fullscreen;cross-origin-isolated;autoplay';
  /**
   * Only after the page has connected. If the empty document of a new frame is touched, the browser reuses its global
   * object for the page and does not run our script there.
   */
  const app = () => frame.contentWindow as Window & typeof globalThis;

  let served: Document | null = null;
  function connectShell(): FrameLink | undefined {
    const current = frame.contentDocument;
    // Our script runs before those of the page, so it is the first caller in each document.
    if (!current || current === served) return undefined;
    served = current;
    watchPage(app());
    return {
      socketAddress: `${options.socketAddress}&line=page`,
      platform: options.platform,
      isDesktop: options.isDesktop,
      findsPaths: options.findsPaths,
      ask,
      getZoom: () => Number(frame.style.zoom) || 1,
      setZoom: (factor) => {
        frame.style.zoom = String(factor);
        drawDragAreasSoon();
      },
    };
  }
  Object.defineProperty(window, 'connectShell', { value: connectShell });

  function watchPage(page: Window & typeof globalThis): void {
    const markControls = () => {
      page.document.documentElement.dataset.windowControls = '';
    };
    if (options.hasControls) {
      page.document.addEventListener('readystatechange', markControls, { once: true });
    }
    page.addEventListener('focus', reportFocus);
    page.addEventListener('blur', reportFocus);
    page.addEventListener('load', () => {
      const navigation = page.performance.getEntriesByType('navigation')[0];
      const { responseStatus = 200 } = (navigation ?? {}) as { responseStatus?: number };
      tell('~loaded', responseStatus, page.location.href);
      if (document.hasFocus()) page.focus();
    });
    const paint = new page.PerformanceObserver(() => {
      paint.disconnect();
      tell('~painted');
    });
    paint.observe({ type: 'paint', buffered: true });
    if (!options.isDesktop) {
      reportConsole(page, (...line) => tell('~console', ...line));
    } else {
      const leave = (address: string) => tell('~external', address);
      refuseWindows(page, holdDefault, leave);
      keepInside(page, leave);
      keepKeys(
        page,
        holdDefault,
        options.platform,
        (chord) => tell('~key', chord),
        options.isDeveloping,
      );
      page.addEventListener('DOMContentLoaded', () => {
        const changes = new page.MutationObserver(drawDragAreasSoon);
        changes.observe(page.document, { subtree: true, childList: true, attributes: true });
        drawDragAreasSoon();
      });
      page.addEventListener('resize', drawDragAreasSoon);
    }
    if (options.pageSize) {
      const changes = new page.MutationObserver(reportOutline);
      const attributes = { subtree: true, attributeFilter: ['data-outline'] };
      page.addEventListener('DOMContentLoaded', () => changes.observe(page.document, attributes));
      addEventListener('resize', reportOutline);
    }
  }

  /** The circle in the middle of the page, in pixels from the corner of the window. Its radius is `data-outline`. */
  function reportOutline(): void {
    const round = frame.contentDocument?.querySelector<HTMLElement>('[data-outline]');
    if (!round) return;
    const border = (outerWidth - innerWidth) / 2;
    const x = border + frame.offsetLeft + frame.offsetWidth / 2;
    const y = border + frame.offsetTop + frame.offsetHeight / 2;
    const circle = [x, y, Number(round.dataset.outline)];
    tell('~outline', ...circle.map((length) => length * devicePixelRatio));
  }

  // ---- The focus can be in any document of the window
  let isFocused = false;
  function reportFocus(): void {
    setTimeout(() => {
      if (isFocused === document.hasFocus()) return;
      isFocused = !isFocused;
      tell(isFocused ? '~focus' : '~blur');
    });
  }
  addEventListener('focus', () => {
    if (served && frame.isConnected) app().focus();
    reportFocus();
  });
  addEventListener('blur', reportFocus);
  const reportBounds = () =>
    tell('~bounds', screenX, screenY, outerWidth, outerHeight, document.hidden);
  for (const event of ['resize', 'move']) addEventListener(event, reportBounds);
  document.addEventListener('visibilitychange', reportBounds);
  reportBounds();

  // ---- Drag areas: `data-drag` moves the window, except under controls and layers
  const CONTROLS =
    '[data-no-drag],[data-drag] :is(a,button,input,select,textarea,iframe,controlledframe,[role=button],[role=tab],[draggable=true])';
  const LAYERS = '[role=menu],[role=listbox],[role=dialog],[role=alertdialog]';
  let isDue = false;
  let drawn = '';
  function drawDragAreasSoon(): void {
    // After the next frame the layout is up to date, and reading it is cheap.
    if (isDue) return;
    isDue = true;
    setTimeout(() => requestAnimationFrame(() => setTimeout(drawDragAreas)), 80);
  }
  function drawDragAreas(): void {
    isDue = false;
    const page = frame.contentDocument;
    if (!page?.querySelector('[data-drag]')) return;
    const zoom = Number(frame.style.zoom) || 1;
    const boxes = (selector: string, name: string) =>
      [...page.querySelectorAll(selector)].map((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        const [left, top, wide, high] = [x, y, width, height].map((side) => `${side * zoom}px`);
        return [name, `left:${left};top:${top};width:${wide};height:${high}`] as const;
      });
    const areas = [...boxes('[data-drag]', ''), ...boxes(`${CONTROLS},${LAYERS}`, 'fixed')];
    const now = JSON.stringify(areas);
    if (now === drawn) return;
    drawn = now;
    for (const old of document.querySelectorAll('i')) old.remove();
    for (const [className, style] of areas) {
      const area = document.createElement('i');
      area.className = className;
      area.style.cssText = style;
      frame.before(area);
    }
  }

  if (options.isDesktop) addEventListener('beforeunload', (event) => event.preventDefault());
  frame.addEventListener('load', () => {
    const isWithoutBridge = frame.contentDocument && frame.contentDocument !== served;
    if (isWithoutBridge) app().location.reload();
  });
  const start = () => {
    const { width, height } = options.pageSize ?? {};
    if (width && height) void services.resizePage(width, height);
    frame.src = options.page;
    document.body.append(frame);
  };
  if (document.body) start();
  else document.addEventListener('DOMContentLoaded', start);
}
