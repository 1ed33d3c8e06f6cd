/** Ends what a function has started. The caller keeps it and calls it once. */
export type Stop = () => void;

/** Combines several stops into one. What was started last ends first, and one that fails keeps no other from ending. */
export function stopAll(stops: readonly Stop[]): Stop {
  return () => {
    const errors: unknown[] = [];
    for (const stop of [...stops].reverse()) {
      try {
        stop();
      } catch (error) {
        errors.push(error);
      }
    }
    if (errors.length > 0) throw errors[0];
  };
}
