/*
 * Converts colours to hue, saturation and lightness, and judges whether two of them look alike.
 * Results of hslOf are kept for each colour and handed out again, so callers must not change them.
 */
import { Color, type HSL, SRGBColorSpace } from 'three';

const known = new Map<number, HSL>();

/** Hue, saturation and lightness as they are seen on the screen. three means linear light otherwise. */
export function hslOf(colour: number): HSL {
  const found = known.get(colour);
  if (found) return found;
  const hsl = new Color(colour).getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace);
  known.set(colour, hsl);
  return hsl;
}
export const fromHsl = (h: number, s: number, l: number) =>
  new Color().setHSL(h, s, l, SRGBColorSpace);
export const hexOf = (colour: string) => new Color(colour).getHex();

const isGrey = ({ s }: HSL) => s < 0.16;

export function isSimilar(one: number, other: number): boolean {
  const [a, b] = [hslOf(one), hslOf(other)];
  // The hue of a grey says little, so two greys are compared by lightness alone, and a grey is
  // never similar to a colour.
  if (isGrey(a) && isGrey(b)) return Math.abs(a.l - b.l) < 0.3;
  if (isGrey(a) || isGrey(b)) return false;
  // Hue is a circle: 0.98 and 0.02 are 0.96 apart one way but 0.04 the other, which counts as
  // similar.
  const apart = Math.abs(a.h - b.h);
  return Math.min(apart, 1 - apart) < 0.07 && Math.abs(a.s - b.s) < 0.35;
}
