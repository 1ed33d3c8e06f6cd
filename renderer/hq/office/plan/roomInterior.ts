/** How many quarter turns an item has made. Its front faces south at 0, west at 1, north at 2 and east at 3. */
export type Turn = 0 | 1 | 2 | 3;
/** 0: the room lies north of its corridor, and its door in its south wall. 1: the other way round. */
export type Row = 0 | 1;

/** In metres, from the north-west corner of its area. `x` grows to the east and `z` to the south. */
export interface Spot {
  readonly x: number;
  readonly z: number;
}

export interface FurnitureItem extends Spot {
  readonly id: string;
  /** The name of a model, or a piece that is built by program: "workstation", "partition" … */
  readonly model: string;
  readonly r: Turn;
  /** The height at which it stands on other furniture. */
  readonly y?: number;
  readonly s?: number;
  /** Of a partition. */
  readonly len?: number;
  /** Which poster it is. */
  readonly v?: number;
}

/** A place for one person. The angle of `facing` is 0 to the south and π/2 to the east. */
export interface Seat extends Spot {
  readonly facing: number;
  readonly pose: 'sit' | 'stand';
  /** The height of the seat. */
  readonly lift?: number;
}

export interface RoomInterior {
  readonly w: number;
  readonly d: number;
  readonly items: readonly FurnitureItem[];
  /** By agent id, or by `guestDesk`. */
  readonly desks: ReadonlyMap<string, Seat>;
  readonly meeting: readonly Seat[];
  /** Where people wait, rest and stand, the best places first. */
  readonly spots: readonly Seat[];
}

let itemCount = 0;
/** Items are counted through a whole plan, so the same company always gets the same ids. */
export function restartItems(): void {
  itemCount = 0;
}
/** The number that the next item will carry. */
export const nextItem = () => itemCount;

export function item(
  model: string,
  x: number,
  z: number,
  r: Turn = 0,
  more: Partial<Pick<FurnitureItem, 'y' | 's' | 'len' | 'v'>> = {},
): FurnitureItem {
  const id = `i${itemCount}`;
  itemCount += 1;
  return { id, model, x, z, r, ...more };
}

const LOW_SEAT = 0.16;
export const sitSpot = (x: number, z: number, facing: number, lift = LOW_SEAT): Seat => ({
  ...{ x, z, facing, pose: 'sit', lift },
});
export const standSpot = (x: number, z: number, facing: number): Seat => ({
  ...{ x, z, facing, pose: 'stand' },
});

/** Behind a desk that is turned to the north or the south. */
export const deskSeat = (x: number, z: number, r: 0 | 2): Seat =>
  sitSpot(x, r === 0 ? z + 0.45 : z - 0.45, r === 0 ? Math.PI : 0, 0.2);

const GUEST = 'guest:';
export const guestDesk = (index: number) => `${GUEST}${index}`;
export const isGuestDesk = (key: string) => key.startsWith(GUEST);

const GRID = 0.6;
const ROUNDING = 0.000001;
export const snapToGrid = (length: number, direction: 'up' | 'down'): number =>
  direction === 'up'
    ? Math.ceil(length / GRID - ROUNDING) * GRID
    : Math.floor(length / GRID + ROUNDING) * GRID;
