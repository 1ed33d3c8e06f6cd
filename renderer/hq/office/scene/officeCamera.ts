import { OrthographicCamera, Plane, Raycaster, Vector2, Vector3 } from 'three';
import type { Spot } from '../plan/roomInterior';

/** What the camera looks at: a point of the floor, and half the visible height in metres. */
export interface View {
  readonly span: number;
  readonly cx: number;
  readonly cz: number;
}
export interface FloorBox {
  readonly x0: number;
  readonly z0: number;
  readonly x1: number;
  readonly z1: number;
  readonly height: number;
}
interface Size {
  readonly w: number;
  readonly h: number;
}

const DISTANCE = 30;
const HEIGHT = 24.5;
const AIM = 0.4;
const ELEVATION = Math.atan2(HEIGHT - AIM, DISTANCE);
export const NEAREST_SPAN = 1.4;
export const WIDEST_SPAN = 30;
const FLOOR = new Plane(new Vector3(0, 1, 0), 0);

const aspectOf = ({ w, h }: Size) => Math.max(1, w) / Math.max(1, h);
/** The camera stands in the south-east at first, and turns by quarters. */
const directionOf = (turn: number) => Math.PI / 4 + (turn * Math.PI) / 2;
/** Whether text on the floor would be read upside down. */
export const isSeenFromBehind = (turn: number) => Math.cos(directionOf(turn)) < 0;

/** A view in which the whole box fits, in the middle of the picture. */
export function frameBox(box: FloorBox, turn: number, size: Size, margin: number): View {
  const [sin, cos] = [Math.sin(directionOf(turn)), Math.cos(directionOf(turn))];
  const [up, tilt] = [Math.cos(ELEVATION), Math.sin(ELEVATION)];
  const across: number[] = [];
  const upwards: number[] = [];
  for (const x of [box.x0, box.x1]) {
    for (const z of [box.z0, box.z1]) {
      across.push(x * cos - z * sin);
      for (const y of [0, box.height]) upwards.push(y * up - (x * sin + z * cos) * tilt);
    }
  }
  const [left, right] = [Math.min(...across), Math.max(...across)];
  const [low, high] = [Math.min(...upwards), Math.max(...upwards)];
  const middle = (left + right) / 2;
  const depth = (AIM * up - (low + high) / 2) / tilt;
  return {
    span: margin * Math.max((high - low) / 2, (right - left) / 2 / aspectOf(size)),
    cx: middle * cos + depth * sin,
    cz: depth * cos - middle * sin,
  };
}

export function createOfficeCamera() {
  const camera = new OrthographicCamera(-1, 1, 1, -1, 1, 120);
  const ray = new Raycaster();

  return {
    camera,
    place({ span, cx, cz }: View, turn: number, size: Size) {
      const wide = span * aspectOf(size);
      Object.assign(camera, { left: -wide, right: wide, top: span, bottom: -span });
      const direction = directionOf(turn);
      camera.position.set(
        cx + Math.sin(direction) * DISTANCE,
        HEIGHT,
        cz + Math.cos(direction) * DISTANCE,
      );
      camera.lookAt(cx, AIM, cz);
      camera.updateProjectionMatrix();
      camera.updateMatrixWorld();
    },
    /** `x` and `y` are pixels from the canvas's corner. */
    rayAt(x: number, y: number, { w, h }: Size): Raycaster {
      ray.setFromCamera(new Vector2((x / w) * 2 - 1, 1 - (y / h) * 2), camera);
      return ray;
    },
    floorAt(x: number, y: number, size: Size): Spot | undefined {
      if (!size.w || !size.h) return undefined;
      const point = this.rayAt(x, y, size).ray.intersectPlane(FLOOR, new Vector3());
      return point ? { x: point.x, z: point.z } : undefined;
    },
    /** How the centre moves when the floor is dragged by some pixels. */
    panned(view: View, turn: number, size: Size, dx: number, dy: number): View {
      const direction = directionOf(turn);
      const [sin, cos] = [Math.sin(direction), Math.cos(direction)];
      const metres = (2 * view.span * aspectOf(size)) / size.w;
      // A vertical pixel covers more of the floor than a horizontal one.
      const away = (dy * metres) / Math.sin(Math.atan2(HEIGHT, DISTANCE));
      return {
        span: view.span,
        cx: view.cx - dx * metres * cos - away * sin,
        cz: view.cz + dx * metres * sin - away * cos,
      };
    },
    /** In pixels from the canvas's corner, and whether it is in the picture. */
    project(point: Vector3, { w, h }: Size) {
      const { x, y, z } = point.clone().project(camera);
      const isInPicture = z < 1 && Math.abs(x) <= 1.05 && Math.abs(y) <= 1.05;
      return { x: (x * 0.5 + 0.5) * w, y: (-y * 0.5 + 0.5) * h, isInPicture };
    },
  };
}
export type OfficeCamera = ReturnType<typeof createOfficeCamera>;
