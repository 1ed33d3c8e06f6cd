/*
 * Tells what lies under a pixel of the canvas. `pickAt` first casts a ray at the models, then
 * accepts a figure close by in the picture, and last looks for the area that holds the floor
 * point. The figures are fetched anew for each pick, and the camera is used as it was last placed.
 */
import { Vector3 } from 'three';
import type { OfficePlan } from '../plan/officePlan';
import type { OfficeCamera } from './officeCamera';
import type { OfficeFigure } from './officePeople';

export type PickResult =
  | { readonly kind: 'agent'; readonly id: string }
  | { readonly kind: 'area'; readonly id: string; readonly projectId?: string }
  | { readonly kind: 'none' };

interface Size {
  readonly w: number;
  readonly h: number;
}
/** People who are small in the picture are still easy to hit. */
const REACH_PX = 18;
const PERSON_HEIGHT = 0.7;

/** What is under the pointer: a person, somebody very near, else the room. */
export function createPicking(eye: OfficeCamera, figures: () => readonly OfficeFigure[]) {
  function nearestFigure(x: number, y: number, size: Size): string | undefined {
    let nearest: { readonly id: string; readonly distance: number } | undefined;
    const point = new Vector3();
    for (const { id, model } of figures()) {
      const feet = eye.project(model.getWorldPosition(point), size);
      // `point` still holds the feet in the world and is raised to the head; `project` works on a
      // clone, so it can be reused.
      const head = eye.project(point.setY(point.y + PERSON_HEIGHT), size);
      const [dx, dy] = [head.x - feet.x, head.y - feet.y];
      // The nearest place on the line from feet to head. With feet at (100, 200), head at (100,
      // 160) and the pointer at (110, 180) it is 0.5, and the distance of 10 is within reach. The
      // `|| 1` avoids dividing by zero when both ends fall on one pixel.
      const along = ((x - feet.x) * dx + (y - feet.y) * dy) / (dx * dx + dy * dy || 1);
      const part = Math.min(1, Math.max(0, along));
      const distance = Math.hypot(x - feet.x - dx * part, y - feet.y - dy * part);
      if (distance <= REACH_PX && distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) {
        nearest = { id, distance };
      }
    }
    return nearest?.id;
  }

  return {
    pickAt(x: number, y: number, size: Size, plan?: OfficePlan): PickResult {
      if (!size.w || !size.h) return { kind: 'none' };
      const ray = eye.rayAt(x, y, size);
      let hit: { readonly id: string; readonly distance: number } | undefined;
      for (const { id, model } of figures()) {
        // The hits come sorted by distance, so the first is this model's nearest.
        const [first] = model.visible ? ray.intersectObject(model, true) : [];
        if (first && first.distance < (hit?.distance ?? Number.POSITIVE_INFINITY)) {
          hit = { id, distance: first.distance };
        }
      }
      const id = hit?.id ?? nearestFigure(x, y, size);
      if (id) return { kind: 'agent', id };
      const point = eye.floorAt(x, y, size);
      const area = plan?.areas.find((one) => {
        const rect = plan.rects.get(one.id);
        if (!rect || !point) return false;
        // Edges count as inside, so on a shared edge the area that comes first in the plan wins.
        const isAcross = point.x >= rect.x && point.x <= rect.x + rect.w;
        return isAcross && point.z >= rect.z && point.z <= rect.z + rect.d;
      });
      return area ? { kind: 'area', id: area.id, projectId: area.projectId } : { kind: 'none' };
    },
  };
}
