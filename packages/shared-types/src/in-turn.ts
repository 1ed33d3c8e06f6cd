/**
 * Answers a function that runs tasks one after the other. A failed task rejects only its own promise, and the next one
 * still runs.
 */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(act: () => T | Promise<T>): Promise<T> => {
    const turn = last.then(act);
    last = turn.catch(() => undefined);
    return turn;
  };
}
