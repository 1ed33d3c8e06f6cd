import {
  type AnimationClip,
  Box3,
  BufferAttribute,
  type BufferGeometry,
  MathUtils,
  type Mesh,
  type MeshStandardMaterial,
  type Object3D,
  SkinnedMesh,
  type Texture,
  Vector3,
} from 'three';
import { mergeGeometries, mergeVertices } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { clone } from 'three/examples/jsm/utils/SkeletonUtils.js';
import { loadModel } from '../scene/loadModel';
import { meshesOf } from '../scene/meshes';
import {
  type BodyPart,
  type CharacterRegions,
  type Corner,
  characterRegions,
  type PaintedCorner,
} from './characterRegions';

/** A model that is ready to be painted. All figures with it are copies of this one. */
export interface CharacterModel {
  /** It has one mesh, so that a figure costs one draw call besides its face. */
  readonly scene: Object3D;
  readonly clips: readonly AnimationClip[];
  readonly base: CharacterRegions['base'];
  /** What is to be painted, and for each corner of the mesh its number in that list. */
  readonly inks: readonly PaintedCorner[];
  readonly inkOf: Uint16Array;
  /** Measured from the head bone, for hats. */
  readonly head: Box3;
}

type Texel = (u: number, v: number) => number;
let colourMap: Texel | undefined;

/** All models share one colour map. */
export function texelsOf(mesh: Mesh): Texel {
  colourMap ??= readTexels((mesh.material as MeshStandardMaterial).map);
  return colourMap;
}
function readTexels(texture: Texture | null): Texel {
  const image = texture?.image as ImageBitmap | undefined;
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!image || !context) throw new Error('The figures have no colours.');
  const { width, height } = image;
  Object.assign(context.canvas, { width, height });
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  return (u, v) => {
    const column = MathUtils.clamp(Math.floor(u * width), 0, width - 1);
    const row = MathUtils.clamp(Math.floor(v * height), 0, height - 1);
    const [red = 0, green = 0, blue = 0] = data.subarray((row * width + column) * 4);
    return (red << 16) | (green << 8) | blue;
  };
}

/** The bone that moves the corner most tells what it belongs to. */
function partOf(mesh: Mesh, { attributes }: BufferGeometry, corner: number): BodyPart {
  const { skinIndex, skinWeight } = attributes;
  if (!(mesh instanceof SkinnedMesh) || !skinIndex || !skinWeight) {
    return mesh.name.includes('head') ? 'head' : 'torso';
  }
  let strongest = 0;
  for (let slot = 1; slot < 4; slot += 1) {
    const weight = skinWeight.getComponent(corner, slot);
    if (weight > skinWeight.getComponent(corner, strongest)) strongest = slot;
  }
  const bone = mesh.skeleton.bones[skinIndex.getComponent(corner, strongest)]?.name ?? '';
  return (['head', 'arm', 'leg'] as const).find((part) => bone.includes(part)) ?? 'torso';
}
function cornersOf(mesh: Mesh, geometry: BufferGeometry): readonly Corner[] {
  const { position, normal, uv } = geometry.attributes;
  const texel = texelsOf(mesh);
  return Array.from({ length: position?.count ?? 0 }, (_, corner) => ({
    colour: texel(uv?.getX(corner) ?? 0, uv?.getY(corner) ?? 0),
    part: partOf(mesh, geometry, corner),
    x: position?.getX(corner) ?? 0,
    y: position?.getY(corner) ?? 0,
    forward: normal?.getZ(corner) ?? 0,
  }));
}

async function readCharacter(base: string): Promise<CharacterModel> {
  const source = await loadModel(`hq-people/character-${base}`);
  const scene = clone(source.scene);
  const meshes = meshesOf(scene);
  const parts = meshes.map((mesh) =>
    mesh.geometry.index ? mesh.geometry.toNonIndexed() : mesh.geometry.clone(),
  );
  const corners = meshes.flatMap((mesh, index) => cornersOf(mesh, parts[index] as BufferGeometry));
  const regions = characterRegions(base, corners);

  const numbers = new Map<string, number>();
  const inks: PaintedCorner[] = [];
  const inkOf = regions.corners.map((painted) => {
    const name = `${painted.region} ${painted.colour}`;
    const known = numbers.get(name);
    if (known !== undefined) return known;
    numbers.set(name, inks.length);
    return inks.push(painted) - 1;
  });
  const joined = mergeGeometries(parts);
  joined.deleteAttribute('uv');
  joined.setAttribute('ink', new BufferAttribute(Uint16Array.from(inkOf), 1));
  // Corners that have stayed the same are drawn once.
  const geometry = mergeVertices(joined);
  const ink = geometry.getAttribute('ink').array as Uint16Array;
  geometry.deleteAttribute('ink');
  const head = headOf(scene);
  const [body, ...others] = meshes;
  for (const mesh of others) mesh.removeFromParent();
  if (body) body.geometry = geometry;
  return { scene, clips: source.animations, base: regions.base, inks, inkOf: ink, head };
}

/** Of a model that does not tell. */
const PLAIN_HEAD = new Box3(new Vector3(-0.2, 0, -0.16), new Vector3(0.2, 0.32, 0.17));
function headOf(scene: Object3D): Box3 {
  const [mesh, bone] = ['head-mesh', 'head'].map((name) => scene.getObjectByName(name));
  if (!mesh || !bone) return PLAIN_HEAD;
  const neck = bone.getWorldPosition(new Vector3());
  return new Box3()
    .setFromBufferAttribute((mesh as Mesh).geometry.getAttribute('position') as BufferAttribute)
    .translate(neck.negate());
}

const characters = new Map<string, Promise<CharacterModel>>();

/** Read once for each model. One that failed is tried again the next time. */
export function loadCharacter(base: string): Promise<CharacterModel> {
  const known = characters.get(base);
  if (known) return known;
  const reading = readCharacter(base);
  characters.set(base, reading);
  reading.catch(() => characters.delete(base));
  return reading;
}
