/*
 * Recolours a character model for one person without losing its lighter and darker tones.
 * `repaint` works out one new colour for each ink, so corners that share an ink share the result.
 * `paintCharacter` then writes those colours corner by corner into a cloned geometry.
 */
import {
  BufferAttribute,
  type BufferGeometry,
  type Color,
  Color as Colour,
  MathUtils,
} from 'three';
import type { CharacterModel } from './characterModel';
import type { PaintedCorner } from './characterRegions';
import { fromHsl, hexOf, hslOf } from './colour';

type FigureColours = Readonly<Record<'hair' | 'skin' | 'top', string>>;

/** The shading of the model survives around the chosen colour. */
export function repaint(
  { region, colour }: PaintedCorner,
  base: CharacterModel['base'],
  chosen: FigureColours,
): Color {
  const own = hslOf(colour);
  const { clamp } = MathUtils;
  if (region === 'clothes') {
    // White, grey and black cloth stays.
    if (own.s <= 0.22) return new Colour(colour);
    const { h, s, l } = hslOf(hexOf(chosen.top));
    // For cloth 0x3070c0 (lightness 0.47) and top #6e2f3a (0.31), the shift is (0.47 - 0.55) * 0.4
    // = -0.03, which gives 0.28.
    return fromHsl(h, Math.min(s, 0.4), clamp(l + (own.l - 0.55) * 0.4, 0.12, 0.5));
  }
  const middle = base[region];
  if (middle === undefined) return new Colour(colour);
  // An ink equal to the middle tone has no difference to carry over, so it becomes the chosen
  // colour, within the saturation limit.
  const tone = hslOf(middle);
  const { h, s, l } = hslOf(hexOf(chosen[region]));
  const [mostColour, shading] = region === 'hair' ? [0.55, 0.55] : [1, 0.85];
  return fromHsl(
    h,
    clamp(s + (own.s - tone.s) * 0.2, 0, mostColour),
    clamp(l + (own.l - tone.l) * shading, 0, 1),
  );
}

/** A copy of the model's geometry in these colours. */
export function paintCharacter(
  { inks, inkOf, base }: CharacterModel,
  geometry: BufferGeometry,
  chosen: FigureColours,
): BufferGeometry {
  const colours = inks.map((ink) => repaint(ink, base, chosen));
  const painted = new Float32Array(inkOf.length * 3);
  for (const [corner, ink] of inkOf.entries()) colours[ink]?.toArray(painted, corner * 3);
  // The clone leaves the model's own geometry unpainted for the next person.
  return geometry.clone().setAttribute('color', new BufferAttribute(painted, 3));
}
