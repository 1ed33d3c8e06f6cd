const LOCAL = new Set(['localhost', '127.0.0.1', '0.0.0.0', '[::1]']);

/** Whether an address leads to a web server on this computer. */
export function isLocalUrl(address: string): boolean {
  const url = URL.parse(address);
  if (!url || !['http:', 'https:'].includes(url.protocol)) return false;
  return LOCAL.has(url.hostname) || url.hostname.endsWith('.localhost');
}
