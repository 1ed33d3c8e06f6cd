/** Follows a value softly, whatever the time between two pictures. Both times in the same unit. */
export const smoothToward = (
  current: number,
  target: number,
  timeConstant: number,
  elapsed: number,
) => current + (target - current) * (1 - Math.exp(-elapsed / Math.max(0.001, timeConstant)));

/** Silence in the four bands of the voice orb. */
export const ORB_SILENT_BANDS = new Float32Array(4);
