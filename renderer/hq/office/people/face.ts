/*
 * Paints a face on a canvas and puts it on a small plane for the head of a figure. makeFace looks
 * for a picture with the same preset and colours, and has paintFace draw one only if there is
 * none. The pictures are shared and counted, while each figure has its own plane and material. For
 * the count to hold, letGo must be called exactly once for each face.
 */
import { type CanvasTexture, Mesh, MeshStandardMaterial, PlaneGeometry } from 'three';
import type { CharacterPreset } from '../../people/agentLook';
import { drawnTexture, lighter } from '../scene/drawnTexture';

/**
 * The same proportions as the plane of 0.25 by 0.196, so circles stay round.
 */
const [WIDTH, HEIGHT] = [500, 392];
const IN_FRONT = 0.173;
const IN_FRONT_OF_BEARD = 0.165;

interface FaceLook {
  readonly preset: CharacterPreset;
  readonly hair: string;
  readonly skin: string;
}

const pictures = new Map<string, { readonly texture: CanvasTexture; users: number }>();

/** Figures with the same face share its picture. The last one gives it back. */
export function makeFace(look: FaceLook): { readonly mesh: Mesh; readonly letGo: () => void } {
  const { id, face } = look.preset;
  // The eyes, smile and beard are covered by the id of the preset. Anything else that changes the
  // picture must become part of this name, or figures would get each other's faces.
  const name = [id, look.hair, look.skin].join();
  const picture = pictures.get(name) ?? {
    texture: drawnTexture(WIDTH, HEIGHT, (context) => paintFace(context, look)),
    users: 0,
  };
  pictures.set(name, picture);
  picture.users += 1;
  // The offset draws the plane ahead of the skin just behind it in the depth test, so that the two
  // do not flicker.
  const material = new MeshStandardMaterial({
    ...{ map: picture.texture, transparent: true, roughness: 0.8 },
    ...{ polygonOffset: true, polygonOffsetFactor: -2 },
    // The clear part of the plane would leave an outline in the ambient occlusion.
    depthWrite: false,
  });
  const mesh = new Mesh(new PlaneGeometry(0.25, 0.196), material);
  mesh.position.set(0, 0.115, (face.hasBeard ? IN_FRONT_OF_BEARD : IN_FRONT) + 0.002);
  return {
    mesh,
    // With two users the first call leaves 1 and the texture stays; the second disposes of it and
    // forgets the name, so the next such face is painted anew. A second call for the same face
    // would take away another figure's share.
    letGo() {
      mesh.geometry.dispose();
      material.dispose();
      picture.users -= 1;
      if (picture.users > 0) return;
      picture.texture.dispose();
      pictures.delete(name);
    },
  };
}

function paintFace(c: CanvasRenderingContext2D, { preset, hair, skin }: FaceLook) {
  const { eyes, smile, isFemale, hasBeard } = preset.face;
  const [W, H] = [WIDTH, HEIGHT];
  const darker = (colour: string, by: number) => lighter(colour, -by);
  const fill = (colour: string, draw: () => void) => {
    c.beginPath();
    draw();
    c.fillStyle = colour;
    c.fill();
  };
  const stroke = (colour: string, width: number, draw: () => void) => {
    c.beginPath();
    draw();
    c.strokeStyle = colour;
    c.lineWidth = width;
    c.lineCap = 'round';
    c.stroke();
  };
  const disc = (x: number, y: number, radius: number) => () => c.arc(x, y, radius, 0, 2 * Math.PI);

  // Width and height of an eye and the height of its middle: 82.5, about 57 and about 180 pixels.
  // Everything around the eye is measured in these.
  const [ew, eh, ey] = [0.165 * W, 0.145 * H, 0.46 * H];
  function paintEye(side: -1 | 1) {
    // `side` mirrors the drawing: the eyes are centred at x = 145 and 355.
    const ex = W / 2 + 0.21 * W * side;
    const brow = ey - 1.55 * eh;
    const [top, low, end] = isFemale ? [0.42, 0.05, 0.48] : [0.25, -0.12, 0.62];
    // The brow runs from its inner end to the outer one along the upper edge and back along the
    // lower.
    fill(darker(hair, 0.08), () => {
      const start = ex - 0.62 * ew * side;
      c.moveTo(start, brow + 0.15 * eh);
      c.quadraticCurveTo(ex, brow - eh * top, ex + 0.68 * ew * side, brow + 0.12 * eh);
      c.quadraticCurveTo(ex, brow - eh * low + 0.32 * eh, start, brow + eh * end);
    });
    c.save();
    fill('#f6f3ee', () => c.ellipse(ex, ey, ew / 2, eh / 2, 0, 0, 2 * Math.PI));
    // fill leaves its path in place, so this clips to the white of the eye just drawn. Nothing may
    // be drawn between the two. restore lifts the clip again before the lids.
    c.clip();
    const [ix, iy, ir] = [ex + 0.04 * ew * side, ey + 0.05 * eh, 0.62 * eh];
    // The iris is about 70 pixels across and the eye only 57 high, so the clip cuts it off above
    // and below.
    fill(eyes, disc(ix, iy, ir));
    fill(darker(eyes, 0.12), disc(ix, iy, 0.5 * ir));
    fill('#16120f', disc(ix, iy, 0.38 * ir));
    // Shifted without `side`, so the light falls on both eyes from the same direction.
    fill('rgba(255,255,255,0.9)', disc(ix - 0.32 * ir, ey - 0.3 * ir, 0.2 * ir));
    fill('rgba(60,35,25,0.28)', () => c.rect(ex - ew, ey - 0.55 * eh, 2 * ew, 0.28 * eh));
    c.restore();
    // y grows downwards on a canvas, so these angles give the upper lid, and those of the last
    // stroke the fold below the eye.
    stroke('#2a1d17', (isFemale ? 0.026 : 0.018) * H, () =>
      c.ellipse(ex, ey, ew / 2, eh / 2, 0, 1.05 * Math.PI, 1.95 * Math.PI),
    );
    if (isFemale) {
      stroke('#2a1d17', 0.014 * H, () => {
        c.moveTo(ex + 0.48 * ew * side, ey - 0.18 * eh);
        c.lineTo(ex + 0.62 * ew * side, ey - 0.42 * eh);
      });
    }
    stroke(darker(skin, 0.12), 0.008 * H, () =>
      c.ellipse(ex, ey + 0.12 * eh, 0.45 * ew, 0.5 * eh, 0, 0.2 * Math.PI, 0.8 * Math.PI),
    );
  }
  paintEye(-1);
  paintEye(1);

  c.globalAlpha = 0.6;
  stroke(darker(skin, 0.09), 0.016 * H, () => {
    c.moveTo(0.47 * W, 0.7 * H);
    c.quadraticCurveTo(W / 2, 0.725 * H, 0.53 * W, 0.7 * H);
  });
  c.globalAlpha = 0.35;
  stroke(darker(skin, 0.09), 0.01 * H, () => {
    c.moveTo(0.525 * W, 0.56 * H);
    c.lineTo(0.53 * W, 0.66 * H);
  });
  // Back to full strength, or the mouth would be faint as well.
  c.globalAlpha = 1;
  if (hasBeard) return;

  // A larger smile lifts the corners: at 1 they are about 14 pixels above y.
  const [y, corner, left, right] = [0.84 * H, 0.84 * H - 0.035 * H * smile, 0.37 * W, 0.63 * W];
  fill(isFemale ? '#b9675f' : darker(skin, 0.16), () => {
    c.moveTo(left, corner);
    c.quadraticCurveTo(W / 2, y + 0.025 * H, right, corner);
    c.quadraticCurveTo(W / 2, y + H * (isFemale ? 0.085 : 0.055), left, corner);
  });
  stroke('#5a2e26', 0.014 * H, () => {
    c.moveTo(left, corner);
    c.quadraticCurveTo(W / 2, y + 0.03 * H, right, corner);
  });
}
