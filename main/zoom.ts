/** Each level draws the page a fifth larger than the one before. */
const STEP = 1.2;

export const zoomFactor = (level: number) => STEP ** level;

/** Rounded: a page keeps only six digits of its factor, and the least level must be found again. */
export const zoomLevel = (factor: number) => Number((Math.log(factor) / Math.log(STEP)).toFixed(4));
