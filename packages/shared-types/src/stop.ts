/** Ends what a start began. Whoever starts something keeps this, and calls it once. */
export type Stop = () => void;

/** One stop for many: the last thing that started ends first. */
export function stopAll(stops: readonly Stop[]): Stop {
  return () => {
    for (const stop of [...stops].reverse()) stop();
  };
}
