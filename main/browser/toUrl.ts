const SEARCH = 'https://www.google.com/search?q=';
const HTTP = /^https?:\/\//i;
/** "localhost:5173", "example.org:8080" and "10.0.0.5:3000" look like a scheme and are none. */
const HOST_WITH_PORT = /^(localhost|[\w-]+(\.[\w-]+)+):\d+(?=$|[/?#])/i;
const SCHEME = /^[a-z][a-z0-9+.-]*:/i;
const LOCAL_HOST = /^(localhost|\d{1,3}(\.\d{1,3}){3})(:\d+)?(?=$|[/?#])/i;

export const isWebAddress = (address: string) => HTTP.test(address);

/** The address that a typed text stands for: itself, a host, or a search. Undefined if it must not be opened. */
export function toUrl(typed: string): string | undefined {
  // Half a pair cannot be encoded.
  const text = typed.trim().replace(/\p{Surrogate}/gu, '');
  if (!text) return undefined;
  if (isWebAddress(text)) return text;
  if (SCHEME.test(text) && !HOST_WITH_PORT.test(text)) return undefined;
  if (LOCAL_HOST.test(text)) return `http://${text}`;
  if (/\s/.test(text) || !text.includes('.')) return `${SEARCH}${encodeURIComponent(text)}`;
  return `https://${text}`;
}
