import { PUCK_HALO, PUCK_SPHERE, puckSphereRadius } from '@brenvik/shared-types/assistant';

/** The size of a muted sphere, compared with one that listens. */
export const MUTED_SIZE = 0.8;

/** Where the pointer is on an orb, by the side of its window and the distance from the centre. */
export function orbZone(side: number, distance: number): 'beside' | 'rim' | 'body' {
  const radius = puckSphereRadius(side);
  const rim = Math.min(14, Math.max(6, (side / PUCK_HALO) * 0.16));
  if (distance > radius + rim) return 'beside';
  return distance >= radius - rim / 2 ? 'rim' : 'body';
}

/** The side of the orb's box whose sphere reaches to that distance from the centre. */
export const boxReaching = (distance: number) => distance / PUCK_SPHERE;
