/*
 * Sets up the lights, the environment map and the ground of an office scene, and hands back the
 * controls that change them. `setQuality` decides whether and how finely the sun casts shadows,
 * and `setLighting` applies one preset to lights, background and exposure together. `follow` keeps
 * the sun's shadow square around the view and remembers it in `covered`, so its answer tells the
 * caller when the shadow map is stale.
 */
import {
  Color,
  DirectionalLight,
  HemisphereLight,
  PMREMGenerator,
  RepeatWrapping,
  type Scene,
  type WebGLRenderer,
} from 'three';
import { RoomEnvironment } from 'three/examples/jsm/environments/RoomEnvironment.js';
import { LIGHTING_PRESETS, type OfficeLighting } from '../../settings/finishes';
import { drawnTexture } from './drawnTexture';
import { flatMesh, paint } from './meshes';
import type { View } from './officeCamera';
import type { Quality } from './webgl';

const EXPOSURE: Readonly<Record<OfficeLighting, number>> = { day: 0.7, evening: 0.85, night: 0.85 };
const SHADOW_SIZE: Readonly<Record<Quality, number>> = { full: 2048, lean: 1024, bare: 0 };

/** The lights, what is mirrored in things, and the ground around the office. */
export function createOfficeLights(scene: Scene, renderer: WebGLRenderer) {
  const above = new HemisphereLight();
  const sun = new DirectionalLight();
  const fill = new DirectionalLight('#f2f5ff');
  fill.position.set(30, 8, 6);
  Object.assign(sun.shadow, { bias: -0.0004, normalBias: 0.01, intensity: 0.7, radius: 3 });
  const generator = new PMREMGenerator(renderer);
  const room = new RoomEnvironment();
  // The blurred result lives in its own render target, so the room and the generator can go at
  // once, while the target has to stay until `dispose`.
  const environment = generator.fromScene(room, 0.04);
  room.dispose();
  generator.dispose();
  scene.environment = environment.texture;
  const ground = buildGround();
  scene.add(above, sun, sun.target, fill, ground);
  /** The square that the shadows cover. */
  let covered: { readonly x: number; readonly z: number; readonly radius: number } | undefined;

  return {
    setQuality(quality: Quality) {
      sun.castShadow = quality !== 'bare';
      // three keeps a shadow map once it is allocated, so the old one is dropped and the next
      // render makes one of the new `mapSize`.
      sun.shadow.map?.dispose();
      sun.shadow.map = null;
      sun.shadow.mapSize.setScalar(SHADOW_SIZE[quality]);
    },
    setLighting(name: OfficeLighting) {
      const preset = LIGHTING_PRESETS[name];
      above.color.set(preset.sky);
      above.groundColor.set(preset.ground);
      above.intensity = preset.hemi;
      sun.color.set(preset.sun);
      sun.intensity = preset.sunPower;
      fill.intensity = preset.fill;
      scene.environmentIntensity = preset.env;
      scene.background = new Color(preset.background);
      renderer.toneMappingExposure = EXPOSURE[name];
    },
    /** The sun follows the view lazily. Answers whether the shadows have to be drawn again. */
    follow({ cx, cz, span }: View, aspect: number): boolean {
      // A span of 6 at aspect 2 gives a radius of 19.2. The square then stays until the centre is
      // about 1.54 m away or the radius differs by about 1.15.
      const radius = span * Math.max(1, aspect) * 1.6;
      const isCovered =
        covered !== undefined &&
        Math.hypot(covered.x - cx, covered.z - cz) < 0.08 * covered.radius &&
        Math.abs(covered.radius - radius) < 0.06 * covered.radius;
      if (isCovered) return false;
      covered = { x: cx, z: cz, radius };
      // The offset from the target is fixed, so the light falls from the same direction wherever
      // the view goes.
      sun.position.set(cx - 6, 14, cz + 8);
      sun.target.position.set(cx, 0, cz);
      const sides = { left: -radius, right: radius, top: radius, bottom: -radius };
      Object.assign(sun.shadow.camera, { ...sides, near: 1, far: 60 });
      sun.shadow.camera.updateProjectionMatrix();
      return true;
    },
    dispose() {
      environment.dispose();
      sun.dispose();
    },
  };
}

function buildGround() {
  const map = drawnTexture(256, 256, (context) => {
    context.fillStyle = '#2a2934';
    context.fillRect(0, 0, 256, 256);
    context.strokeStyle = '#3a3946';
    context.lineWidth = 3;
    context.strokeRect(0, 0, 256, 256);
    context.globalAlpha = 0.5;
    context.lineWidth = 1;
    context.strokeRect(128, -1, 0, 258);
    context.strokeRect(-1, 128, 258, 0);
  });
  map.wrapS = RepeatWrapping;
  map.wrapT = RepeatWrapping;
  // 200 repeats over 400 m make tiles of 2 m, which the faint middle lines halve to 1 m.
  map.repeat.set(200, 200);
  return flatMesh([400, 400], paint('#ffffff', 1, { map }), 0, -0.12);
}
