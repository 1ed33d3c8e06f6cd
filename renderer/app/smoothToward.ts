/** The levels of the voice orb while nobody speaks. */
export const ORB_SILENT_BANDS = new Float32Array(4);

/** One step of a movement that slows as it nears its target, and takes as long at any frame rate. */
export const smoothToward = (
  current: number,
  target: number,
  timeConstant: number,
  elapsed: number,
): number =>
  current + (target - current) * (1 - Math.exp(-elapsed / Math.max(0.001, timeConstant)));
