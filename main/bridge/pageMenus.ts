import type { PageShell } from '@brenvik/shell/contract';

/** As much of a window as is needed here; this process has none of its own. */
interface Page {
  dispatchEvent(event: Event): boolean;
  addEventListener(name: string, listener: (event: { readonly detail?: unknown }) => void): void;
}

/**
 * Menus are drawn by the page. It hears of one as an event and claims it with `preventDefault`; the standard items of
 * its own menu that only a window can do come back the same way.
 */
export function connectPageMenus(transport: PageShell, page: Page): void {
  transport.on('menu:popup', (id, items) => {
    const choose = (choice: string | null) => transport.send('menu:popupChosen', [id, choice]);
    const detail = { items, choose };
    const isUnclaimed = page.dispatchEvent(
      new CustomEvent('brenvik:context-menu', { detail, cancelable: true }),
    );
    if (isUnclaimed) choose(null);
  });
  page.addEventListener('brenvik:window-action', ({ detail }) =>
    transport.send('menu:standard', [detail]),
  );
}
