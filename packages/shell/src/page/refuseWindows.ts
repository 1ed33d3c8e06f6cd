/*
 * Catches both ways to a new window, `window.open` and clicks on links, and passes the address to
 * `leave`. Targets within the window, including named iframes, keep their normal course.
 */
import type { holdDefault as HoldDefault } from './holdDefault';

/** A page gets no new windows. What would open in one is handed to `leave`. */
export function refuseWindows(
  page: Window & typeof globalThis,
  holdDefault: typeof HoldDefault,
  leave: (address: string) => void,
): void {
  const { open, document } = page;
  const isHere = (target = '') =>
    /^_(self|parent|top)$/i.test(target) ||
    Array.from(document.getElementsByName(target)).some(({ localName }) => localName === 'iframe');

  page.open = (address, target, features) => {
    if (isHere(target)) return Reflect.apply(open, page, [address, target, features]);
    // Relative addresses are resolved against the page's base; without an address nothing is
    // handed over.
    if (address) leave(new URL(address, document.baseURI).href);
    return null;
  };

  const follow = (event: MouseEvent) => {
    const path = event.composedPath() as Element[];
    const link = path.find(({ localName }) => localName === 'a' || localName === 'area');
    const { href, target } = (link ?? {}) as HTMLAnchorElement;
    // The right button also fires `auxclick`, but follows no link.
    if (!href || event.button === 2) return;
    const hasOtherTarget = target !== '' && !isHere(target);
    const opensWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!hasOtherTarget && !opensWindow) return;
    const isTaken = holdDefault(event);
    // The timer runs after the page's own handlers, so a click they prevented is not handed on.
    setTimeout(() => isTaken() || leave(href));
  };
  page.addEventListener('click', follow, true);
  page.addEventListener('auxclick', follow, true);
}
