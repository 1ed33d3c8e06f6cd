/**
 * Keeps the browser from acting on an event, while the page still sees whether one of its own handlers took it. The
 * answer is good once all handlers have run.
 */
export function holdDefault(event: Event): () => boolean {
  event.preventDefault();
  let isTaken = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => isTaken },
    preventDefault: {
      value: () => {
        isTaken = true;
      },
    },
  });
  return () => isTaken;
}
