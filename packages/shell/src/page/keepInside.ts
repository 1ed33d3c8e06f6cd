import type { holdDefault as HoldDefault } from './holdDefault';

/** Keeps links to other sites, new windows and dropped files from replacing the app. */
export function keepInside(
  page: Window & typeof globalThis,
  holdDefault: typeof HoldDefault,
  leave: (address: string) => void,
): void {
  const { location } = page;
  page.open = (address) => {
    if (address) leave(new URL(address, page.document.baseURI).href);
    return null;
  };

  const follow = (event: MouseEvent) => {
    const path = event.composedPath() as Element[];
    const link = path.find(({ localName }) => localName === 'a' || localName === 'area');
    const { href, target } = (link ?? {}) as HTMLAnchorElement;
    if (!href || event.button === 2) return;
    const hasOtherTarget = target !== '' && !/^_(self|top|parent)$/.test(target);
    const opensWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!hasOtherTarget && !opensWindow) return;
    const isTaken = holdDefault(event);
    setTimeout(() => isTaken() || leave(href));
  };
  page.addEventListener('click', follow, true);
  page.addEventListener('auxclick', follow, true);

  const { navigation } = page as unknown as { navigation: EventTarget };
  navigation.addEventListener('navigate', (event) => {
    const { url } = (event as unknown as { destination: { url: string } }).destination;
    const { origin, pathname } = new URL(url);
    const isOwn = origin === location.origin && pathname === location.pathname;
    if (isOwn || url.startsWith('blob:') || !event.cancelable) return;
    event.preventDefault();
    leave(url);
  });

  const isEditable = (node: EventTarget | null) => {
    const { isContentEditable, localName } = (node ?? {}) as HTMLElement;
    return isContentEditable || localName === 'input' || localName === 'textarea';
  };
  for (const kind of ['dragover', 'drop'] as const) {
    page.addEventListener(kind, (event) => {
      if (event.defaultPrevented || isEditable(event.target)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
  // The browser's menu would offer to go back, to reload and to inspect the page.
  page.addEventListener('contextmenu', (event) => event.preventDefault());
}
