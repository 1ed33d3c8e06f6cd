import type { PageShell } from '@brenvik/shell/contract';

/** As much of a window as is needed here; this process has none of its own. */
interface Page {
  dispatchEvent(event: Event): boolean;
  addEventListener(name: string, listener: (event: { readonly detail?: unknown }) => void): void;
}

/**
 * Menus and dialogs are drawn by the page. It hears of one as an event and claims it with `preventDefault`; the
 * standard items of its own menu that only a window can do come back the same way.
 */
export function connectPageRequests(transport: PageShell, page: Page): void {
  transport.on('page:ask', (id, kind, request) => {
    const answer = (value: unknown) => transport.send('page:answered', [id, value]);
    const detail = { request, answer };
    const isUnclaimed = page.dispatchEvent(
      new CustomEvent(String(kind), { detail, cancelable: true }),
    );
    if (isUnclaimed) answer(null);
  });
  page.addEventListener('brenvik:window-action', ({ detail }) =>
    transport.send('menu:standard', [detail]),
  );
}
