/*
 * Builds wall boxes and a few pieces of furniture from three.js shapes, without a loaded model.
 * BUILT_PIECES leads from a kind of item to its builder, and each builder returns a new group with
 * its parts placed around the item's own origin. Poster and clock get their faces from 2D canvas
 * drawings that are used as textures. The materials at the top are shared between pieces.
 */
import {
  CircleGeometry,
  Color,
  CylinderGeometry,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PlaneGeometry,
} from 'three';
import type { FurnitureItem } from '../plan/roomInterior';
import { drawnTexture } from './drawnTexture';
import { boxMesh, paint, shared } from './meshes';

const METAL = shared(paint('#a9adb1', 0.35, { metalness: 0.5 }));
const DARK = shared(paint('#2a2c30', 0.5));
/**
 * Vertex colours are multiplied with the material's colour, so white lets them through unchanged.
 */
const WALL = shared(paint('#ffffff', 0.92, { vertexColors: true }));
const WALL_SIDE = new Color('#ebe8e3');
const WALL_TOP = new Color('#b9b4ac');
/** The corners of a box's upper face among its 24. */
const UPPER = [8, 9, 10, 11];

/** One material for both colours, so that all walls are drawn at once. */
export function wallBox(size: readonly [number, number, number], x = 0, y = 0, z = 0): Mesh {
  const mesh = boxMesh(size, WALL, x, y, z);
  // Corners 8 to 11 get the top colour and the other 20 the side colour, the underside included.
  const colours = Array.from({ length: 24 }, (_, corner) =>
    (UPPER.includes(corner) ? WALL_TOP : WALL_SIDE).toArray(),
  );
  // 24 corners with three numbers each make 72 values. The material reads them from the attribute
  // named color.
  mesh.geometry.setAttribute('color', new Float32BufferAttribute(colours.flat(), 3));
  return mesh;
}

function buildPartition({ len = 1 }: FurnitureItem): Object3D {
  // 0.14 is half of the height 0.28, so the partition stands on the floor. Without a len it is 1
  // long.
  return new Group().add(wallBox([len, 0.28, 0.07], 0, 0.14));
}

function buildWhiteboard(): Object3D {
  const ink = new MeshBasicMaterial({ color: '#5b78c7' });
  // The widths alternate between 0.35 and 0.5, and the lines go down from 0.84 to 0.63. At z 0.018
  // they lie just in front of the board, whose face is at 0.015.
  const strokes = [0, 1, 2, 3].map((stroke) =>
    boxMesh([0.35 + 0.15 * (stroke % 2), 0.012, 0.005], ink, -0.08, 0.84 - 0.07 * stroke, 0.018),
  );
  const legs = [-0.3, 0.3].map((x) => boxMesh([0.025, 0.72, 0.025], METAL, x, 0.36));
  return new Group().add(
    boxMesh([0.7, 0.42, 0.03], paint('#f4f5f7', 0.35), 0, 0.72),
    ...strokes,
    ...legs,
  );
}

/**
 * The same proportions as the 0.31 by 0.43 plane of the poster, so the drawing isn't stretched.
 */
const [W, H] = [310, 430];
type Draw = (context: CanvasRenderingContext2D) => void;
/**
 * The centre is given in shares of width and height, but the radius in shares of the width alone,
 * which keeps the disc round.
 */
function disc(context: CanvasRenderingContext2D, x: number, y: number, radius: number) {
  context.beginPath();
  context.arc(x * W, y * H, radius * W, 0, 2 * Math.PI);
  context.fill();
}
const POSTER_DESIGNS: readonly { readonly background: string; readonly draw: Draw }[] = [
  {
    background: '#f1e4cf',
    draw(context) {
      context.fillStyle = '#c8553d';
      disc(context, 0.38, 0.42, 0.24);
      context.fillStyle = '#2f4a5c';
      context.fillRect(0.45 * W, 0.5 * H, 0.4 * W, 0.34 * H);
      context.fillStyle = '#d9a441';
      context.fillRect(0.12 * W, 0.74 * H, 0.3 * W, 0.1 * H);
    },
  },
  {
    background: '#24323f',
    draw(context) {
      // Each bar starts 0.14 of the height lower and is 0.1 of the width shorter: from 0.72 wide
      // at 0.16 to 0.32 wide at 0.72.
      for (const [bar, colour] of [
        '#e8b04b',
        '#d9d4cc',
        '#5fb1b6',
        '#c8553d',
        '#f1ede6',
      ].entries()) {
        context.fillStyle = colour;
        context.fillRect(0.14 * W, (0.16 + 0.14 * bar) * H, (0.72 - 0.1 * bar) * W, 0.08 * H);
      }
    },
  },
  {
    background: '#e4ebe4',
    draw(context) {
      context.fillStyle = '#3d5a4c';
      context.beginPath();
      // The outline runs from the lower left corner over the peaks to the lower right one; fill
      // closes it along the bottom.
      context.moveTo(0, H);
      for (const [x, y] of [
        [0.45, 0.35],
        [0.7, 0.6],
        [1, 0.3],
        [1, 1],
      ] as const) {
        context.lineTo(x * W, y * H);
      }
      context.fill();
      context.fillStyle = '#e8b04b';
      disc(context, 0.7, 0.25, 0.1);
    },
  },
  {
    background: '#f3efe8',
    draw(context) {
      context.strokeStyle = '#1d2128';
      context.lineWidth = 0.035 * W;
      for (let arc = 0; arc < 4; arc += 1) {
        context.beginPath();
        // The end moves on by 0.2π per arc and the start by 0.1π, so the sweep grows from π to
        // 1.3π.
        const end = (1 + 0.2 * arc) * Math.PI;
        context.arc(W / 2, H / 2, (0.1 + 0.09 * arc) * W, 0.1 * Math.PI * arc, end);
        context.stroke();
      }
    },
  },
];

function buildPoster({ v = 0 }: FurnitureItem): Object3D {
  // Numbers past the last design wrap around: with four designs, a v of 5 gives design 1.
  const design = POSTER_DESIGNS[v % POSTER_DESIGNS.length];
  const map = drawnTexture(W, H, (context) => {
    context.fillStyle = design?.background ?? '';
    context.fillRect(0, 0, W, H);
    design?.draw(context);
  });
  const picture = new Mesh(new PlaneGeometry(0.31, 0.43), paint('#ffffff', 0.8, { map }));
  // The frame's front is at 0.02, and the small gap keeps the two surfaces from flickering into
  // each other.
  picture.position.set(0, 0.8, 0.021);
  return new Group().add(boxMesh([0.36, 0.48, 0.02], DARK, 0, 0.8, 0.01), picture);
}

const CLOCK = 256;
function drawClock(context: CanvasRenderingContext2D) {
  context.fillStyle = '#fbfaf7';
  context.fillRect(0, 0, CLOCK, CLOCK);
  // From here on the middle of the dial is the origin, for ticks and hands alike.
  context.translate(CLOCK / 2, CLOCK / 2);
  context.strokeStyle = '#1d2128';
  context.lineWidth = 6;
  const line = (x0: number, y0: number, x1: number, y1: number) => {
    context.beginPath();
    context.moveTo(x0, y0);
    context.lineTo(x1, y1);
    context.stroke();
  };
  // Ticks 0, 3, 6 and 9 are 24 long, the others 14. Twelve turns of π/6 make a full circle, so the
  // hands below are drawn upright again.
  for (let tick = 0; tick < 12; tick += 1) {
    line(0, -112, 0, -112 + (tick % 3 === 0 ? 24 : 14));
    context.rotate(Math.PI / 6);
  }
  context.lineCap = 'round';
  context.lineWidth = 9;
  // Canvas y grows downwards, so a negative y points up. This hand is about 61 long, the next
  // about 90.
  line(0, 0, 46, -40);
  context.lineWidth = 6;
  line(0, 0, -18, -88);
  context.fillStyle = '#c8553d';
  context.beginPath();
  context.arc(0, 0, 8, 0, 2 * Math.PI);
  context.fill();
}

function buildClock(): Object3D {
  // A cylinder stands along y; the quarter turn makes its flat end face forwards.
  const rim = new Mesh(new CylinderGeometry(0.1, 0.1, 0.025, 40).rotateX(Math.PI / 2), DARK);
  rim.position.set(0, 0.92, 0.013);
  rim.castShadow = true;
  const map = drawnTexture(CLOCK, CLOCK, drawClock);
  const face = new Mesh(new CircleGeometry(0.088, 40), paint('#ffffff', 0.6, { map }));
  face.position.set(0, 0.92, 0.027);
  return new Group().add(rim, face);
}

/** What is built by program and has no model. */
export const BUILT_PIECES: Readonly<Record<string, (item: FurnitureItem) => Object3D>> = {
  partition: buildPartition,
  whiteboard: buildWhiteboard,
  poster: buildPoster,
  clock: buildClock,
};
/**
 * Both are also keys of BUILT_PIECES. Their backs lie at about z 0, whereas partition and
 * whiteboard are centred on it.
 */
export const WALL_DECOR = new Set(['poster', 'clock']);
