/*
 * Builds the object for one furniture item. A piece from `BUILT_PIECES` goes first; otherwise
 * models are loaded, recoloured for the palette and centred, and in the end every piece gets its
 * place, turn and scale. Materials are kept in `painted` across rooms. They and the loaded
 * geometries are marked as shared, so that releasing one room leaves them to the others.
 */
import { Box3, Color, Group, type MeshStandardMaterial, type Object3D, Vector3 } from 'three';
import type { FinishName } from '../../settings/finishes';
import { FURNITURE_PALETTES, MATERIAL_PRESETS, materialFamily } from '../../settings/finishes';
import type { FurnitureItem } from '../plan/roomInterior';
import { loadModel } from './loadModel';
import { meshesOf, shared } from './meshes';
import { BUILT_PIECES } from './wallPieces';

const painted = new Map<string, MeshStandardMaterial>();

/**
 * The models name their materials after the colours of a finish. Their corners hold baked shade. Each model brings
 * its own "wood", but all furniture shares one: what has the same material is joined into one mesh.
 */
function paletteMaterial(source: MeshStandardMaterial, palette: FinishName): MeshStandardMaterial {
  const { color, emissive, roughness, metalness, opacity, vertexColors } = source;
  // Models share a material only if all these values agree, along with the palette and the name.
  // Leaving one out would give a model the surface of whichever came first.
  const surface = [color.getHex(), emissive.getHex(), roughness, metalness, opacity, vertexColors];
  const name = [palette, source.name, ...surface].join();
  const known = painted.get(name);
  if (known) return known;
  // A clone, because the source belongs to the cached model, which may be needed in another
  // palette.
  const material = shared(source.clone());
  const colours: Readonly<Record<string, string>> = FURNITURE_PALETTES[palette];
  const colour = colours[source.name];
  if (colour) material.color = new Color(colour);
  const family = materialFamily(source.name);
  if (family) Object.assign(material, MATERIAL_PRESETS[family]);
  material.envMapIntensity = 0.6;
  painted.set(name, material);
  return material;
}

async function furnitureModel(name: string, palette: FinishName): Promise<Group> {
  // Cloning makes new nodes, but the geometries remain those of the cached model. That is why they
  // are marked as shared below.
  const model = (await loadModel(`hq-furniture/${name}`)).scene.clone();
  for (const mesh of meshesOf(model)) {
    mesh.castShadow = true;
    mesh.receiveShadow = true;
    shared(mesh.geometry);
    mesh.material = paletteMaterial(mesh.material as MeshStandardMaterial, palette);
  }
  return model;
}

const middleOf = (object: Object3D) => new Box3().setFromObject(object).getCenter(new Vector3());

/** With the middle of its outline at the origin. */
function centreOnFloor(object: Object3D): Group {
  // Measured while the object has no parent, so world and local coordinates agree. The new group
  // around it takes the turn later, which makes the piece turn about its middle.
  const { x, z } = middleOf(object);
  object.position.x -= x;
  object.position.z -= z;
  return new Group().add(object);
}

/** Its parts are measured one by one: people walk between a desk and its chair. */
const IN_PARTS = 'isInParts';
export const partsOf = (object: Object3D): readonly Object3D[] =>
  object.userData[IN_PARTS] ? object.children : [object];

async function buildWorkstation(palette: FinishName): Promise<Group> {
  const names = ['desk', 'computerScreen', 'computerKeyboard', 'chairDesk'];
  const models = await Promise.all(names.map((name) => furnitureModel(name, palette)));
  const [desk, screen, keyboard, chair] = models as [Group, Group, Group, Group];
  // Read before anything moves. Desk, screen and keyboard are shifted by the same offset and keep
  // their arrangement, while the chair's position already refers to the centred desk.
  const { x, z } = middleOf(desk);
  screen.position.set(0.17, 0.384, -0.2);
  keyboard.position.set(0.22, 0.384, 0.02);
  for (const part of [desk, screen, keyboard]) part.position.sub(new Vector3(x, 0, z));
  chair.rotation.y = Math.PI;
  chair.position.set(0.167, 0, 0.323);
  const workstation = new Group().add(...models);
  workstation.userData[IN_PARTS] = true;
  return workstation;
}

export async function buildFurniture(item: FurnitureItem, palette: FinishName): Promise<Object3D> {
  const { model, x, y = 0, z, r, s = 1 } = item;
  const piece = BUILT_PIECES[model]?.(item);
  const object =
    piece ??
    (model === 'workstation'
      ? await buildWorkstation(palette)
      : centreOnFloor(await furnitureModel(model, palette)));
  object.position.set(x, y, z);
  // `r` counts quarter turns, clockwise as seen from above: 1 becomes -90 degrees.
  object.rotation.y = (-r * Math.PI) / 2;
  object.scale.setScalar(s);
  return object;
}
