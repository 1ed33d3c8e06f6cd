import { stripVTControlCharacters } from 'node:util';

const LOCAL = new Set(['localhost', '127.0.0.1', '0.0.0.0']);
/** Output can break off in the middle of an address: it is complete when something follows it. */
const ADDRESS = /https?:\/\/[^\s"'<>`]+(?=[\s"'<>`])/g;
const LONGEST = 2000;

/** The first address on this machine in a text, as a browser can open it. */
export function localAddressIn(text: string): string | undefined {
  for (const [address] of text.matchAll(ADDRESS)) {
    if (!URL.canParse(address)) continue;
    const url = new URL(address);
    // "http://localhost@elsewhere" looks local and leads to another machine.
    if (!LOCAL.has(url.hostname) || url.username || url.password) continue;
    if (url.hostname === '0.0.0.0') url.hostname = 'localhost';
    return url.href;
  }
  return undefined;
}

/** Finds the address in output that arrives in pieces, also with colour codes inside it. */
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
