/*
 * Marks one figure at a time. `hover` moves the glow from the old figure to the new one, and
 * `place` puts the ring under the figure it is given, so it has to be called again whenever that
 * figure moves. The ring is made at the first hover and then reused.
 */
import {
  Mesh,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  RingGeometry,
  type Scene,
} from 'three';
import { meshesOf, release } from './meshes';
import type { OfficeFigure } from './officePeople';

/** A ring on the floor and a glow mark the person under the pointer. */
export function createHighlight(scene: Scene) {
  let hovered: string | null = null;
  let ring: Mesh | undefined;

  function glow(figure: OfficeFigure | undefined, isOn: boolean) {
    for (const { material } of figure ? meshesOf(figure.model) : []) {
      const { emissive } = material as MeshStandardMaterial;
      // Some materials, such as `MeshBasicMaterial`, have no emissive colour.
      if (!emissive) continue;
      emissive.set(isOn ? '#5866d8' : '#000000');
      (material as MeshStandardMaterial).emissiveIntensity = isOn ? 0.25 : 1;
    }
  }
  function makeRing() {
    const colour = { color: '#7c8cff', opacity: 0.9, transparent: true, depthWrite: false };
    const mesh = new Mesh(
      new RingGeometry(0.3, 0.38, 48).rotateX(-Math.PI / 2),
      new MeshBasicMaterial(colour),
    );
    mesh.renderOrder = 1;
    scene.add(mesh);
    return mesh;
  }

  return {
    hovered: () => hovered,
    /** Answers whether somebody else is marked now. */
    hover(id: string | null, figures: readonly OfficeFigure[]): boolean {
      if (id === hovered) return false;
      const find = (wanted: string | null) => figures.find((figure) => figure.id === wanted);
      // The old glow goes first. If a figure has left the list meanwhile, `find` gives undefined
      // and `glow` does nothing.
      glow(find(hovered), false);
      glow(find(id), true);
      hovered = id;
      if (id !== null) ring ??= makeRing();
      return true;
    },
    place(figure: OfficeFigure | undefined) {
      if (!ring) return;
      // Without a figure the ring is only hidden, ready for the next one.
      ring.visible = figure !== undefined;
      if (figure) ring.position.set(figure.model.position.x, 0.012, figure.model.position.z);
    },
    dispose() {
      if (ring) release(ring);
    },
  };
}
