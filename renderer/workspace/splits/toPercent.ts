/**
 * Turns a fraction into a percentage string without rounding, so 0.25 gives "25%".
 */
export const toPercent = (fraction: number) => `${fraction * 100}%`;
