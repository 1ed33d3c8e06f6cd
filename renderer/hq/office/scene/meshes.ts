import {
  BoxGeometry,
  Color,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
  PlaneGeometry,
  type Texture,
} from 'three';

export const meshesOf = (object: Object3D): readonly Mesh[] => {
  const meshes: Mesh[] = [];
  object.traverse((child) => {
    if (child instanceof Mesh) meshes.push(child);
  });
  return meshes;
};

export const paint = (
  color: string,
  roughness: number,
  more: MeshStandardMaterialParameters = {},
) => new MeshStandardMaterial({ color: new Color(color), roughness, ...more });

export function boxMesh(
  [width, height, depth]: readonly [number, number, number],
  material: Material,
  x = 0,
  y = 0,
  z = 0,
): Mesh {
  const mesh = new Mesh(new BoxGeometry(width, height, depth), material);
  mesh.position.set(x, y, z);
  mesh.castShadow = true;
  mesh.receiveShadow = true;
  return mesh;
}

/** Lies on the floor with its middle at the given point. */
export function flatMesh(
  [width, depth]: readonly [number, number],
  material: Material,
  x = 0,
  y = 0,
  z = 0,
): Mesh {
  const mesh = new Mesh(new PlaneGeometry(width, depth).rotateX(-Math.PI / 2), material);
  mesh.position.set(x, y, z);
  mesh.receiveShadow = true;
  return mesh;
}

const SHARED = 'isShared';
/** Marks what other objects use, too, so that `release` leaves it alone. */
export function shared<Thing extends { userData: Record<string, unknown> }>(thing: Thing): Thing {
  thing.userData[SHARED] = true;
  return thing;
}

/**
 * Gives back the memory of the graphics card. At the end of a scene `isLast` releases shared things, too: a material
 * keeps every renderer alive that has drawn it. The next scene prepares them again.
 */
export function release(object: Object3D, isLast = false): void {
  for (const { geometry, material } of meshesOf(object)) {
    if (isLast || !geometry.userData[SHARED]) geometry.dispose();
    for (const own of [material].flat()) {
      if (own.userData[SHARED] && !isLast) continue;
      const { map } = own as Material & { readonly map?: Texture | null };
      map?.dispose();
      own.dispose();
    }
  }
  object.removeFromParent();
}
