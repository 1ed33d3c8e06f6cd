/*
 * Draws one figure on a stand inside the host element and turns it with the pointer. Pointer
 * events only set the wanted angle; the frame loop eases the plate towards it, plays the idle clip
 * and renders. A new look is built in the background and takes the place of the shown figure once
 * it is ready. The caller has to call dispose, since the loop runs until then.
 */
import type { AgentAppearance } from '@brenvik/shared-types';
import {
  type Bone,
  CylinderGeometry,
  DirectionalLight,
  Group,
  HemisphereLight,
  MathUtils,
  Mesh,
  PCFShadowMap,
  PerspectiveCamera,
} from 'three';
import { paint, release } from '../scene/meshes';
import { buildFigure, type Figure } from './figure';
import { createStage } from './portraits';
import { armBones, relaxArms } from './pose';

const FRONT = 0.35;
const TURN_PER_PIXEL = 0.012;
const LONGEST_STEP = 0.1;
const prefersStill = matchMedia('(prefers-reduced-motion: reduce)');

/** One figure on a round stand, which the pointer turns. */
export function createTurntable(host: HTMLElement) {
  const { renderer, scene, dispose } = createStage({}, 0.7);
  renderer.setPixelRatio(Math.min(2, devicePixelRatio || 1));
  renderer.shadowMap.enabled = true;
  renderer.shadowMap.type = PCFShadowMap;
  const canvas = renderer.domElement;
  host.prepend(canvas);

  const key = new DirectionalLight('#ffffff', 2);
  key.position.set(2, 4, 3);
  key.castShadow = true;
  key.shadow.mapSize.setScalar(1024);
  Object.assign(key.shadow, { radius: 6, bias: -0.0004, normalBias: 0.01 });
  // The light stands about 5.4 from the middle, so the stand lies well between near and far. The
  // narrow frame spends the shadow map on the figure alone.
  Object.assign(key.shadow.camera, { left: -1, right: 1, top: 1, bottom: -1, near: 1, far: 10 });
  const fill = new DirectionalLight('#dfe8ff', 0.7);
  fill.position.set(-3, 2, -2);
  const stand = new Mesh(new CylinderGeometry(0.42, 0.45, 0.04, 64), paint('#d9d5ce', 0.8));
  // Half of its height, so that the top of the stand lies at zero.
  stand.position.y = -0.02;
  stand.receiveShadow = true;
  const plate = new Group();
  scene.add(key, fill, new HemisphereLight('#ffffff', '#d6d0c8', 1.1), stand, plate);

  const camera = new PerspectiveCamera(24, 1, 0.1, 50);
  function applySize() {
    // A host without a size would otherwise make the aspect zero or not a number.
    const [width, height] = [Math.max(1, host.clientWidth), Math.max(1, host.clientHeight)];
    renderer.setSize(width, height, false);
    camera.aspect = width / height;
    const upright = Math.tan(MathUtils.degToRad(camera.fov / 2));
    // The larger distance wins, so that height and width both fit. In a square the height decides
    // with about 3.3, at half that width the width does with about 5.2.
    const distance = Math.max(0.7 / upright, 0.55 / (upright * camera.aspect));
    camera.position.set(0, 0.42 + 0.12 * distance, distance);
    camera.lookAt(0, 0.4, 0);
    camera.updateProjectionMatrix();
  }
  const resize = new ResizeObserver(applySize);
  resize.observe(host);
  applySize();

  let shown: { readonly figure: Figure; readonly arms: readonly Bone[] } | undefined;
  let latest = 0;
  let wanted = FRONT;
  let turn = FRONT;
  let drag: { readonly x: number; readonly turn: number } | undefined;
  canvas.addEventListener('pointerdown', (event) => {
    // Starts from the wanted angle, not the drawn one, so a grab during the easing does not lose
    // the rest of the turn.
    drag = { x: event.clientX, turn: wanted };
    canvas.setPointerCapture(event.pointerId);
  });
  canvas.addEventListener('pointermove', (event) => {
    if (drag) wanted = drag.turn + TURN_PER_PIXEL * (event.clientX - drag.x);
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    canvas.addEventListener(end, () => {
      drag = undefined;
    });
  }
  canvas.addEventListener('dblclick', () => {
    wanted = FRONT;
  });

  let last = performance.now();
  let request = requestAnimationFrame(function tick(now) {
    request = requestAnimationFrame(tick);
    // A first frame may be stamped before the loop was set up, and a page in the background leaves
    // long gaps. Neither may run time backwards or make the clip leap.
    const seconds = Math.min(LONGEST_STEP, Math.max(0, now - last) / 1000);
    last = now;
    shown?.figure.mixer.update(prefersStill.matches ? 0 : seconds);
    // Comes after the mixer, which would overwrite the arms with those of the clip.
    relaxArms(shown?.arms ?? []);
    // At 60 frames a second a sixth of the remaining turn is made in each. The limit of 1 keeps it
    // from overshooting.
    turn += (wanted - turn) * Math.min(1, 10 * seconds);
    plate.rotation.y = turn;
    renderer.render(scene, camera);
  });

  return {
    /** Only the latest look counts. One that cannot be built leaves the figure before it. */
    async show(look: AgentAppearance): Promise<void> {
      latest += 1;
      const own = latest;
      const figure = await buildFigure(look);
      if (own !== latest) {
        figure.dispose();
        return;
      }
      shown?.figure.dispose();
      const idle = figure.clip('idle');
      if (idle) figure.mixer.clipAction(idle).play();
      plate.add(figure.model);
      shown = { figure, arms: armBones(figure.model) };
    },
    dispose() {
      // A figure that is still being built finds its number outdated and is disposed of on
      // arrival.
      latest += 1;
      cancelAnimationFrame(request);
      resize.disconnect();
      canvas.remove();
      shown?.figure.dispose();
      release(stand);
      key.dispose();
      dispose();
    },
  };
}
