/** What only this computer's pages remember. Without storage (private windows, a full disk) they just forget. */
export function readStorage(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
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
