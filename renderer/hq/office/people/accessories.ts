/*
 * Builds what a figure wears on its head as a single mesh, placed relative to the head bone.
 * Headphones and hats are put together from simple shapes, while glasses and hearing aids come
 * from loaded models. Either way the parts get their colours written into their corners and are
 * merged, so one material without a texture is enough. Only hats use the measured head; the rest
 * sits at fixed places.
 */
import {
  type Box3,
  BufferAttribute,
  type BufferGeometry,
  Color,
  CylinderGeometry,
  Mesh,
  MeshStandardMaterial,
  SphereGeometry,
  TorusGeometry,
} from 'three';
import { RoundedBoxGeometry } from 'three/examples/jsm/geometries/RoundedBoxGeometry.js';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import type { Accessory } from '../../people/agentLook';
import { loadModel } from '../scene/loadModel';
import { meshesOf } from '../scene/meshes';
import { texelsOf } from './characterModel';

interface Worn {
  readonly geometry: BufferGeometry;
  readonly roughness: number;
}
/** Each part has its colour at its corners, so that the whole thing is one mesh. */
function coloured(geometry: BufferGeometry, colourAt: (corner: number) => Color): BufferGeometry {
  // mergeGeometries takes either only indexed parts or only parts without an index. Dropping the
  // index here lets spheres, tori and rounded boxes go together.
  const plain = geometry.index ? geometry.toNonIndexed() : geometry;
  const { count } = plain.getAttribute('position');
  const colours = new Float32Array(count * 3);
  // Three numbers for each corner: corner 2 fills places 6 to 8.
  for (let corner = 0; corner < count; corner += 1) colourAt(corner).toArray(colours, corner * 3);
  plain.setAttribute('color', new BufferAttribute(colours, 3));
  return plain;
}
const solid = (geometry: BufferGeometry, colour: string, x: number, y: number, z: number) => {
  // One Color serves all corners, as coloured only copies its numbers out.
  const color = new Color(colour);
  return coloured(geometry.translate(x, y, z), () => color);
};

/** Hats are boxes with their corners rounded away, so they look knitted. */
const roundness = (...sides: readonly number[]) =>
  sides.reduce((sum, side) => sum + Math.abs(side) ** 2.7, 0) ** (-1 / 2.7);

/**
 * The upper half of a ball, open below, with its rim at y = 0 and its top at `height`. Width and
 * depth are full sizes, hence the halves.
 */
function dome(width: number, height: number, depth: number): BufferGeometry {
  const geometry = new SphereGeometry(1, 28, 12, 0, 2 * Math.PI, 0, Math.PI / 2);
  const position = geometry.getAttribute('position');
  for (let corner = 0; corner < position.count; corner += 1) {
    const [x, y, z] = [position.getX(corner), position.getY(corner), position.getZ(corner)];
    // Pushes the corner outwards until its sides, each to the power of 2.7, add up to 1. On an
    // axis the scale is 1; between two axes, at 0.707 and 0.707, it is about 1.09, which makes the
    // outline squarer.
    const scale = roundness(x, y, z);
    position.setXYZ(corner, (x * scale * width) / 2, y * scale * height, (z * scale * depth) / 2);
  }
  // The normals of the ball no longer fit the moved corners.
  geometry.computeVertexNormals();
  return geometry;
}
function band(width: number, height: number, depth: number): BufferGeometry {
  const geometry = new CylinderGeometry(1, 1, height, 36, 1);
  const position = geometry.getAttribute('position');
  for (let corner = 0; corner < position.count; corner += 1) {
    // In the middle of an end both are 0. There roundness would give Infinity, and 0 times that is
    // NaN, which would spoil the mesh.
    const [x, z] = [position.getX(corner), position.getZ(corner)];
    // The middles of the two ends stay where they are.
    const scale = x || z ? roundness(x, z) / 2 : 0;
    position.setX(corner, x * scale * width).setZ(corner, z * scale * depth);
  }
  return geometry;
}
/**
 * A radius of 0.48 of the shortest side stays just under the half that would fit, so thin parts
 * look like pads.
 */
const roundedBox = (width: number, height: number, depth: number) =>
  new RoundedBoxGeometry(width, height, depth, 4, Math.min(width, height, depth) * 0.48);

function headphones(): Worn {
  const cup = (side: -1 | 1) => [
    solid(roundedBox(0.05, 0.12, 0.12), '#2f3236', 0.23 * side, 0.14, 0.005),
    solid(roundedBox(0.012, 0.09, 0.09), '#6fd3c1', 0.26 * side, 0.14, 0.005),
  ];
  // Half a ring, open below. Its ends come down at x = ±0.235, inside the cups at ±0.23.
  const ring = new TorusGeometry(0.235, 0.018, 8, 32, Math.PI);
  const parts = [solid(ring, '#26282c', 0, 0.15, 0.005), ...cup(-1), ...cup(1)];
  return { geometry: mergeGeometries(parts), roughness: 0.5 };
}

/** `head` is measured from the head bone. */
function hat(kind: 'beanie' | 'cap', head: Box3): Worn {
  // The limits keep a large head mesh from blowing up the hat. For a head from -0.2 to 0.2 across
  // and -0.16 to 0.17 deep, width is 0.41, front 0.185, depth 0.355 and middle 0.0075, so the hat
  // reaches 0.01 behind the head.
  const top = Math.min(head.max.y, 0.4);
  const width = Math.min(head.max.x - head.min.x, 0.46) + 0.01;
  const front = head.max.z + 0.015;
  const depth = front - Math.max(head.min.z, -0.2) + 0.01;
  const middle = front - depth / 2;
  // Each dome is raised to its rim, so that height is taken off again: with top at 0.32 the beanie
  // is 0.17 high from 0.22 and ends at 0.39. The second part is the beanie's fold or the cap's
  // peak, about half of which sticks out in front.
  const parts =
    kind === 'beanie'
      ? [
          solid(dome(width - 0.01, top + 0.07 - 0.22, depth - 0.01), '#9c4a3a', 0, 0.22, middle),
          solid(band(width + 0.015, 0.08, depth + 0.015), '#7e3a2e', 0, 0.25, middle),
        ]
      : [
          solid(dome(width, top + 0.015 - 0.25, depth), '#2f4a6f', 0, 0.25, middle),
          solid(band(0.75 * width, 0.018, 0.26), '#26405f', 0, 0.26, front - 0.005),
        ];
  return { geometry: mergeGeometries(parts), roughness: 0.85 };
}

const AIDS = {
  glasses: { model: 'aid-glasses', at: [0, 0.145, 0.105] },
  sunglasses: { model: 'aid-sunglasses', at: [0, 0.145, 0.105] },
  hearing: { model: 'aid_hearing', at: [-0.205, 0.07, 0] },
} as const;

async function aid(kind: keyof typeof AIDS): Promise<Worn> {
  const { model, at } = AIDS[kind];
  // Only `at` moves the parts. A position or scale set on a mesh of the model is not carried over,
  // so its geometry must already have the right size.
  const parts = meshesOf((await loadModel(`hq-people/${model}`)).scene).map((mesh) => {
    const geometry = mesh.geometry.toNonIndexed().translate(at[0], at[1], at[2]);
    const uv = geometry.getAttribute('uv');
    // The colour of each corner is looked up in the map by its uv, so the merged mesh needs no
    // texture.
    const texel = texelsOf(mesh);
    return coloured(geometry, (corner) => new Color(texel(uv.getX(corner), uv.getY(corner))));
  });
  return { geometry: mergeGeometries(parts), roughness: 0.45 };
}

/** What somebody wears on the head, for the head bone. */
export async function makeAccessory(kind: Accessory, head: Box3): Promise<Mesh | undefined> {
  if (kind === 'none') return undefined;
  const { geometry, roughness } = await (kind === 'headphones'
    ? headphones()
    : kind === 'beanie' || kind === 'cap'
      ? hat(kind, head)
      : aid(kind));
  // Geometry and material are new for each call, because the figure that wears them disposes of
  // both.
  const mesh = new Mesh(geometry, new MeshStandardMaterial({ vertexColors: true, roughness }));
  mesh.castShadow = true;
  return mesh;
}
