/**
 * Runs in a site. A new window that could reach its opener stops the site for good, because a debugger is attached to the
 * browser. The site gets no windows anyway, so it asks only for those without an opener.
 */
export function dropOpeners(): void {
  const { open } = window;
  const { apply } = Reflect;
  const isHere = (target = '') =>
    /^_(self|parent|top)$/i.test(target) ||
    Array.from(document.getElementsByName(target)).some(({ localName }) => localName === 'iframe');

  window.open = (address, target, features) => {
    if (isHere(target)) return apply(open, window, [address, target, features]);
    apply(open, window, [address, '_blank', 'noopener']);
    return null;
  };
  const drop = (event: Event) => {
    for (const element of event.composedPath()) {
      if (!(element instanceof Element) || !/^(a|area|form)$/.test(element.localName)) continue;
      const target = element.getAttribute('target');
      if (target && !isHere(target)) element.setAttribute('rel', 'noopener');
    }
  };
  for (const kind of ['click', 'auxclick', 'submit']) addEventListener(kind, drop, true);
}
