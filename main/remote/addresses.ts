const withoutSlash = (address: string) => address.replace(/\/+$/, '');

const isHere = ({ hostname }: URL) => hostname === 'localhost' || hostname === '127.0.0.1';

/** "wss://gateway.example", or "" when there is none. There is no public gateway yet. */
export function gatewayUrl(given = process.env.BRENVIK_GATEWAY_URL ?? ''): string {
  if (!URL.canParse(given)) return '';
  const address = new URL(given);
  // The credential of this computer travels in the clear without encryption.
  const isSafe = address.protocol === 'wss:' || (address.protocol === 'ws:' && isHere(address));
  return isSafe ? withoutSlash(given) : '';
}
export const gatewayHttp = () => gatewayUrl().replace(/^ws/, 'http');

/** Where the web client is, with a "/" at the end. "" when there is none. */
export function webAppUrl(given = process.env.BRENVIK_WEB_APP_URL ?? ''): string {
  try {
    const address = new URL(given);
    const { protocol, origin, pathname } = address;
    const isSafe = protocol === 'https:' || (protocol === 'http:' && isHere(address));
    return isSafe ? `${origin}${withoutSlash(pathname)}/` : '';
  } catch {
    return '';
  }
}

/** The address of the web client as people read it. Null without a server. */
export function serverName(): string | null {
  const address = webAppUrl() || gatewayHttp();
  return address.replace(/^https?:\/\//, '').replace(/\/$/, '') || null;
}
