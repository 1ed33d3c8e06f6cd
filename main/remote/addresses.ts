const withoutSlash = (address: string) => address.replace(/\/+$/, '');

/** "wss://gateway.example", or "" when there is none. There is no public gateway yet. */
export const gatewayUrl = () => withoutSlash(process.env.BRENVIK_GATEWAY_URL ?? '');
export const gatewayHttp = () => gatewayUrl().replace(/^ws/, 'http');

/** Where the web client is, with a "/" at the end. "" when there is none. */
export function webAppUrl(given = process.env.BRENVIK_WEB_APP_URL ?? ''): string {
  try {
    const { protocol, hostname, origin, pathname } = new URL(given);
    const isHere = hostname === 'localhost' || hostname === '127.0.0.1';
    const isSafe = protocol === 'https:' || (protocol === 'http:' && isHere);
    return isSafe ? `${origin}${withoutSlash(pathname)}/` : '';
  } catch {
    return '';
  }
}
