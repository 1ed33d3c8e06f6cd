import { type GLTF, GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';

const loader = new GLTFLoader();
const models = new Map<string, Promise<GLTF>>();

/** Loads a model of the office once: "hq-furniture/desk". One that failed is tried again the next time. */
export function loadModel(name: string): Promise<GLTF> {
  const known = models.get(name);
  if (known) return known;
  const loading = loader.loadAsync(new URL(`${name}.glb`, document.baseURI).href);
  models.set(name, loading);
  loading.catch(() => models.delete(name));
  return loading;
}
