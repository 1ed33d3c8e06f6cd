/** What only this computer's pages remember. Without storage (private windows, a full disk) they just forget. */
export function readStorage(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Nothing, when it cannot be read: what it held is a convenience. */
export function readStoredJson(key: string): unknown {
  try {
    return JSON.parse(readStorage(key) ?? 'null');
  } catch {
    return null;
  }
}

/** A size; what is none reads as the other. */
export function readStoredNumber(key: string, otherwise: number): number {
  const stored = Number(readStorage(key));
  return Number.isFinite(stored) && stored > 0 ? stored : otherwise;
}

/** No text: the key goes. */
export function writeStorage(key: string, text: string | undefined): void {
  try {
    if (text === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  } catch {
    // Forgotten at the next start, and nothing else.
  }
}
