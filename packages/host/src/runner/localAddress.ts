import { stripVTControlCharacters } from 'node:util';

const LOCAL = new Set(['localhost', '127.0.0.1', '0.0.0.0']);
/** Only one that something follows is whole: output may stop anywhere. */
const ADDRESS = /https?:\/\/[^\s"'<>`]+(?=[\s"'<>`])/g;
const LONGEST = 2000;

/** The first address on this machine in a text, as a browser can open it. */
export function localAddressIn(text: string): string | undefined {
  for (const [address] of text.matchAll(ADDRESS)) {
    if (!URL.canParse(address)) continue;
    const url = new URL(address);
    // "http://localhost@elsewhere" begins like one and leads away.
    if (!LOCAL.has(url.hostname) || url.username || url.password) continue;
    if (url.hostname === '0.0.0.0') url.hostname = 'localhost';
    return url.href;
  }
  return undefined;
}

/** Looks for the address while output comes in, whatever colours and cuts run through it. */
export function createAddressFinder(): (output: string) => string | undefined {
  let found: string | undefined;
  let rest = '';
  return (output) => {
    if (found) return found;
    rest += output;
    found = localAddressIn(stripVTControlCharacters(rest));
    rest = rest.slice(-LONGEST);
    return found;
  };
}
