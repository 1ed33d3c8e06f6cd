/** What had the focus is gone or hidden. The browser notices the latter only with the next picture. */
export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || !activeElement.checkVisibility();
}
