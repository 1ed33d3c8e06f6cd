/**
 * Lets turns wait for each other that could not be told apart: two that write in one folder, or two that continue the
 * same conversation of the provider. First come, first served.
 */
export function createTurnOrder() {
  const line: { readonly keys: readonly string[]; readonly ended: Promise<void> }[] = [];

  return {
    /** Answers when it is the turn's time, with the function that lets the next ones go on. */
    async take(keys: readonly string[], signal: AbortSignal, onWaiting: () => void) {
      const before = line.filter((other) => other.keys.some((key) => keys.includes(key)));
      let end = () => {};
      const place = { keys, ended: new Promise<void>((resolve) => (end = resolve)) };
      if (keys.length > 0) line.push(place);
      if (before.length > 0) {
        onWaiting();
        const stopped = new Promise<void>((resolve) =>
          signal.addEventListener('abort', () => resolve(), { once: true }),
        );
        await Promise.race([Promise.all(before.map(({ ended }) => ended)), stopped]);
      }
      return () => {
        const index = line.indexOf(place);
        if (index >= 0) line.splice(index, 1);
        end();
      };
    },
  };
}
