/*
 * Animates newly built areas. `begin` queues the floor and the furniture with a start time each.
 * Every call of `step` moves what has started and takes what has finished out of the shared
 * `pending` list, so `step` has to be called for as long as `isPending` says so.
 */
import type { Object3D } from 'three';
import type { BuiltArea } from './buildArea';

type Way = 'floor' | 'drop';
interface Appearing {
  readonly object: Object3D;
  readonly from: number;
  readonly way: Way;
  readonly rest: number;
  readonly done?: () => void;
}
const DURATION_MS: Readonly<Record<Way, number>> = { drop: 420, floor: 700 };
/**
 * Not zero, since a matrix with a scale of zero cannot be inverted.
 */
const FLAT = 0.001;
const FALL = 0.8;
const FIRST_DROP_MS = 500;
const NEXT_DROP_MS = 70;

/** A new room grows from its middle, and then its furniture drops in, one piece after another. */
export function createAppearing() {
  let pending: readonly Appearing[] = [];

  return {
    isPending: () => pending.length > 0,
    begin({ floor, items }: BuiltArea, done: () => void) {
      const now = performance.now();
      floor.scale.set(FLAT, 1, FLAT);
      const pieces = items.children.map((object, index): Appearing => {
        object.visible = false;
        const from = now + FIRST_DROP_MS + index * NEXT_DROP_MS;
        // All drops take equally long, so the last to start is the last to land. With three pieces
        // it starts at 500 + 2 * 70 = 640 ms and lands at 1060 ms, after the floor's 700 ms.
        const isLast = index === items.children.length - 1;
        return { object, from, way: 'drop', rest: object.position.y, ...(isLast && { done }) };
      });
      pending = [...pending, { object: floor, from: now, way: 'floor', rest: 0 }, ...pieces];
    },
    step() {
      const now = performance.now();
      pending = pending.filter(({ object, from, way, rest, done }) => {
        if (now < from) return true;
        const part = Math.min(1, (now - from) / DURATION_MS[way]);
        const eased = 1 - (1 - part) ** 3;
        if (way === 'floor') object.scale.set(Math.max(FLAT, eased), 1, Math.max(FLAT, eased));
        else {
          object.visible = true;
          object.position.y = rest + (1 - eased) * FALL;
        }
        if (part === 1) done?.();
        return part < 1;
      });
    },
  };
}
