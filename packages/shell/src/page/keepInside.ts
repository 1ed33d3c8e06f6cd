/** Keeps links to other sites and dropped files from replacing the app. */
export function keepInside(
  page: Window & typeof globalThis,
  leave: (address: string) => void,
): void {
  const { location } = page;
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
