/** Ends what a function has started. The caller keeps it and calls it once. */
export type Stop = () => void;

/** Combines several stops into one. What was started last ends first. */
export function stopAll(stops: readonly Stop[]): Stop {
  return () => {
    for (const stop of [...stops].reverse()) stop();
  };
}
