import { CanvasTexture, Color, SRGBColorSpace } from 'three';

/** A picture that is drawn by program. */
export function drawnTexture(
  width: number,
  height: number,
  draw: (context: CanvasRenderingContext2D) => void,
): CanvasTexture {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (context) draw(context);
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  texture.anisotropy = 8;
  return texture;
}

/** Lightness is meant as seen on the screen. three takes it for linear light otherwise. */
export function lighter(colour: string, by: number): string {
  const { h, s, l } = new Color(colour).getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace);
  const lightness = Math.min(1, Math.max(0, l + by));
  return `#${new Color().setHSL(h, s, lightness, SRGBColorSpace).getHexString()}`;
}
