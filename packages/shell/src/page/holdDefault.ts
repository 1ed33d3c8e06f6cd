/**
 * Prevents the browser's action for an event, but hides that from the page. The returned function tells whether one of
 * the page's own handlers prevented it. It is valid after all handlers have run.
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
