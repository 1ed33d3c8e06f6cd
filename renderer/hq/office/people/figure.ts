/*
 * Puts a figure together from a painted copy of a character model, a face and an accessory, and
 * takes it apart again. The character is loaded first, because the accessory needs its measured
 * head; both hang on the head bone and so follow the animation. Clips and the source model are
 * shared between figures, while dispose frees what belongs to this one.
 */
import type { AgentAppearance, Stop } from '@brenvik/shared-types';
import {
  type AnimationClip,
  AnimationMixer,
  MeshStandardMaterial,
  type Object3D,
  type SkinnedMesh,
} from 'three';
import { clone } from 'three/examples/jsm/utils/SkeletonUtils.js';
import { ACCESSORIES, CHARACTER_PRESETS, characterPreset } from '../../people/agentLook';
import { meshesOf } from '../scene/meshes';
import { makeAccessory } from './accessories';
import { loadCharacter } from './characterModel';
import { makeFace } from './face';
import { paintCharacter } from './paintCharacter';

/** Somebody with a body, a face and what they wear. Its feet are at 0, and it looks along z. */
export interface Figure {
  readonly model: Object3D;
  readonly mixer: AnimationMixer;
  readonly clip: (name: string) => AnimationClip | undefined;
  readonly dispose: Stop;
}

export async function buildFigure(look: AgentAppearance): Promise<Figure> {
  // An unknown character becomes the first preset, and an unknown accessory becomes 'none', so an
  // old or odd look still gives a figure.
  const preset = characterPreset(look.character) ?? CHARACTER_PRESETS[0];
  if (!preset) throw new Error('There are no characters.');
  const character = await loadCharacter(preset.base);
  const accessory = ACCESSORIES.find((known) => known === look.accessory) ?? 'none';
  const worn = await makeAccessory(accessory, character.head);

  const colours = { ...preset.colors, ...look.colors };
  // This clone gives the copy bones of its own; otherwise figures would move together.
  const model = clone(character.scene);
  const [body] = meshesOf(model) as [SkinnedMesh];
  // Each figure has its own material: one of them can glow.
  const material = new MeshStandardMaterial({ vertexColors: true, roughness: 0.75 });
  material.envMapIntensity = 0.5;
  // dispose throws this geometry away, so it must belong to this figure and not to the shared
  // character.
  body.geometry = paintCharacter(character, body.geometry, colours);
  body.material = material;
  body.castShadow = true;
  // Its bounds are those of the resting figure.
  body.frustumCulled = false;
  // Made after everything that is awaited, so a failed load leaves no face picture counted.
  const face = makeFace({ preset, ...colours });
  const head = model.getObjectByName('head');
  head?.add(face.mesh);
  if (worn) head?.add(worn);

  const mixer = new AnimationMixer(model);
  return {
    ...{ model, mixer },
    clip: (name) => character.clips.find((clip) => clip.name === name),
    dispose() {
      // Actions are stopped before the mixer forgets the model they move.
      mixer.stopAllAction();
      mixer.uncacheRoot(model);
      model.removeFromParent();
      face.letGo();
      // The bones lie in a texture.
      body.skeleton.dispose();
      // The face is not in this list: letGo has freed its plane and material, and its picture may
      // still be in use.
      for (const mesh of [body, worn]) {
        mesh?.geometry.dispose();
        (mesh?.material as MeshStandardMaterial | undefined)?.dispose();
      }
    },
  };
}
