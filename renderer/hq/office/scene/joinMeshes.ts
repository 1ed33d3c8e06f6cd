/*
 * Sorts the meshes of a group by material and kind of geometry and merges each set into one mesh.
 * It works on copies of the geometries and reuses the materials, so the group itself stays as it
 * was and is left for the caller to release.
 */
import { type BufferGeometry, Group, Mesh, type Object3D } from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { meshesOf } from './meshes';

/** Everything in a group as one mesh for each material: a dozen draw calls in place of hundreds. */
export function joinMeshes(group: Object3D): Group {
  group.updateWorldMatrix(true, true);
  const inverse = group.matrixWorld.clone().invert();
  const forms = new Map<string, { readonly like: Mesh; readonly geometries: BufferGeometry[] }>();
  for (const mesh of meshesOf(group)) {
    const { material, matrixWorld, castShadow } = mesh;
    // Bakes the mesh's place within the group into its vertices, because the joined mesh has a
    // single matrix for all.
    const geometry = mesh.geometry.clone().applyMatrix4(matrixWorld.clone().premultiply(inverse));
    geometry.userData = {};
    // Only geometries with the same attributes can be joined.
    const attributes = Object.keys(geometry.attributes).sort().join();
    const materials = [material].flat().map(({ uuid }) => uuid);
    // Geometries with and without an index cannot be merged, and `castShadow` holds for a whole
    // mesh, so both separate the sets.
    const name = [...materials, attributes, Boolean(geometry.index), castShadow].join();
    const form = forms.get(name);
    if (form) form.geometries.push(geometry);
    else forms.set(name, { like: mesh, geometries: [geometry] });
  }
  const joined = new Group();
  for (const { like, geometries } of forms.values()) {
    const mesh = new Mesh(mergeGeometries(geometries), like.material);
    for (const geometry of geometries) geometry.dispose();
    mesh.castShadow = like.castShadow;
    mesh.receiveShadow = like.receiveShadow;
    joined.add(mesh);
  }
  return joined;
}
