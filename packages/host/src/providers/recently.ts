/** Reads a value again only when the last one is older than that. Callers at the same time share one reading. */
export function recently<T>(longestMs: number, read: () => Promise<T>) {
  let last: { at: number; readonly value: Promise<T> } | undefined;
  return {
    get(): Promise<T> {
      if (last && performance.now() - last.at < longestMs) return last.value;
      const reading = { at: Number.POSITIVE_INFINITY, value: read() };
      last = reading;
      reading.value.then(
        () => {
          reading.at = performance.now();
        },
        () => {
          if (last === reading) last = undefined;
        },
      );
      return reading.value;
    },
    forget(): void {
      last = undefined;
    },
  };
}
