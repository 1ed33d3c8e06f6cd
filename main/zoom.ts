/** Each level draws the page a fifth larger than the one before. */
const STEP = 1.2;

export const zoomFactor = (level: number) => STEP ** level;

/** Rounded, because the way there and back through the factor is not exact. */
export const zoomLevel = (factor: number) => Number((Math.log(factor) / Math.log(STEP)).toFixed(6));
