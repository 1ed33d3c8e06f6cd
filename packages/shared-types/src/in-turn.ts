/** Runs what it is given one after the other. A failure reaches its own caller, and the next one starts all the same. */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(act: () => T | Promise<T>): Promise<T> => {
    const turn = last.then(act);
    last = turn.catch(() => undefined);
    return turn;
  };
}
