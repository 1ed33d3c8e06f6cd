/**
 * The address that the preview frame may show. The app's own origin is none: in a frame that may run scripts of its own
 * origin, a page of ours would reach the whole app.
 */
export function previewAddress(typed: string, ownOrigin: string): string | undefined {
  const text = typed.trim();
  if (!text) return undefined;
  const url = URL.parse(/^https?:\/\//i.test(text) ? text : `https://${text}`);
  if (!url || !/^https?:$/.test(url.protocol) || url.origin === ownOrigin) return undefined;
  return url.href;
}
