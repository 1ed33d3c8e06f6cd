import type { AgentAppearance } from '@brenvik/shared-types';
import {
  Box3,
  DirectionalLight,
  HemisphereLight,
  NeutralToneMapping,
  PerspectiveCamera,
  PMREMGenerator,
  Scene,
  SRGBColorSpace,
  Vector3,
  WebGLRenderer,
  type WebGLRendererParameters,
} from 'three';
import { RoomEnvironment } from 'three/examples/jsm/environments/RoomEnvironment.js';
import { buildFigure } from './figure';
import { armBones, relaxArms } from './pose';

/** A renderer with a clear ground for one figure, and a scene in which light comes from all around. */
export function createStage(options: WebGLRendererParameters, roomLight: number) {
  const renderer = new WebGLRenderer({ ...options, antialias: true, alpha: true });
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = NeutralToneMapping;
  renderer.toneMappingExposure = 0.66;
  const scene = new Scene();
  const generator = new PMREMGenerator(renderer);
  const room = new RoomEnvironment();
  const environment = generator.fromScene(room, 0.04);
  room.dispose();
  generator.dispose();
  scene.environment = environment.texture;
  scene.environmentIntensity = roomLight;
  return {
    ...{ renderer, scene },
    dispose() {
      environment.dispose();
      renderer.dispose();
      renderer.forceContextLoss();
    },
  };
}

const SIZE = 160;
const camera = new PerspectiveCamera(20, 1, 0.05, 20);
let studio: ReturnType<typeof createStage> | undefined;

/** All portraits are drawn in this one, however many people there are. */
function openStudio() {
  if (studio) return studio;
  const stage = createStage({ preserveDrawingBuffer: true }, 0.6);
  stage.renderer.setPixelRatio(1);
  stage.renderer.setSize(SIZE, SIZE, false);
  const light = new DirectionalLight('#ffffff', 1.6);
  light.position.set(-2, 4, 3);
  stage.scene.add(new HemisphereLight('#ffffff', '#8a8a8a', 1.2), light);
  // The browser takes the oldest context back when there are many. The next portrait opens a new studio.
  stage.renderer.domElement.addEventListener('webglcontextlost', () => {
    if (studio === stage) studio = undefined;
  });
  studio = stage;
  return stage;
}

async function draw(look: AgentAppearance): Promise<string> {
  const { renderer, scene } = openStudio();
  const figure = await buildFigure(look);
  const { model } = figure;
  relaxArms(armBones(model));
  scene.add(model);
  model.updateMatrixWorld(true);
  const box = new Box3().setFromObject(model);
  const { x, z } = box.getCenter(new Vector3());
  const height = box.max.y - box.min.y;
  const target = new Vector3(x, box.max.y - 0.3 * height, z);
  camera.position.set(0.45, 0.06, 1.55).multiplyScalar(height).add(target);
  camera.lookAt(target);
  renderer.render(scene, camera);
  const picture = renderer.domElement.toDataURL('image/png');
  figure.dispose();
  return picture;
}

/** Safari has no idle callbacks. */
const whenIdle = () =>
  new Promise<void>((resolve) => {
    if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: 1000 });
    else setTimeout(resolve, 50);
  });

const portraits = new Map<string, Promise<string>>();
let queue: Promise<unknown> = Promise.resolve();

/** The head and shoulders of a look, as the address of a picture. Each look is drawn once, in a moment of rest. */
export function renderPortrait(look: AgentAppearance): Promise<string> {
  const { character, colors = {}, accessory = 'none' } = look;
  const name = JSON.stringify([character, colors.hair, colors.skin, colors.top, accessory]);
  const known = portraits.get(name);
  if (known) return known;
  const portrait = queue.then(whenIdle).then(() => draw(look));
  portraits.set(name, portrait);
  queue = portrait.catch(() => {});
  return portrait;
}
