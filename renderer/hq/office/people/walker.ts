import type { OfficePlan } from '../plan/officePlan';
import { type Box, isFreeSpot, type Obstacles } from '../plan/planQueries';
import type { Seat, Spot } from '../plan/roomInterior';
import { routeBetween, seatApproach } from '../plan/routeBetween';

/** On the way between standing and sitting. */
interface Phase {
  readonly kind: 'sit' | 'rise';
  readonly from: Spot;
  readonly to: Spot;
  readonly seat: Seat;
  since: number;
}
export type Action = 'idle' | 'walk' | 'sit';

/** How somebody moves. What is drawn follows this. */
export interface Walker {
  readonly id: string;
  at: Spot;
  facing: number;
  /** The height of the body on a seat. */
  lift: number;
  action: Action;
  /** How long the change to the action takes, in seconds. */
  fade: number;
  /** The waypoints that are left. */
  path: readonly Spot[];
  /** The place that is taken. Nobody has one while walking. */
  seat?: Seat;
  phase?: Phase;
  /** Where they are going, or are. */
  target?: Seat;
  /** Names the place, so that who stays is left in peace. */
  seatKey: string;
  isHidden: boolean;
  /** Newcomers wait outside until then. */
  departAt?: number;
  /** People of one room leave one after the other. */
  holdUntil: number;
  waitingSince?: number;
  /** For how long they were held up on this walk, in milliseconds. */
  waited: number;
  /** Who is being walked round. */
  rounding?: string;
  progressAt: number;
  /** On the page's clock, unlike the times above: after a night asleep nobody is still on the way. */
  walkFrom: number;
  /** The geometry for which the path was made. */
  routedOn?: string;
}

/** What all walkers of a floor share. */
export interface Ground {
  readonly plan: OfficePlan;
  readonly obstacles: Obstacles;
  /** Changes when rooms have moved. */
  readonly geometry: string;
  /** In metres a second. */
  readonly speed: number;
  /** People jump from one place to the next. */
  readonly isStill: boolean;
}
export interface Clock {
  /** The time that the office has lived, in milliseconds. */
  readonly now: number;
  /** The time of the page. */
  readonly page: number;
}

const NEAR = 0.02;
const CHAIR = 0.2;
const WAIT_TO_SIT = 0.22;
const SIT_SECONDS = 0.5;
const RISE_SECONDS = 0.45;

export const createWalker = (id: string): Walker => ({
  ...{ id, at: { x: 0, z: 0 }, facing: 0, lift: 0, action: 'idle', fade: 0.25 },
  ...{
    path: [],
    seatKey: '',
    isHidden: false,
    holdUntil: 0,
    waited: 0,
    walkFrom: 0,
    progressAt: 0,
  },
});

export const distance = (one: Spot, other: Spot) => Math.hypot(one.x - other.x, one.z - other.z);
export const isSeated = ({ seat, path }: Walker) => seat?.pose === 'sit' && path.length === 0;
export const hasNotCome = ({ departAt = 0, isHidden }: Walker, now: number) =>
  isHidden || departAt > now;
const liftOf = (seat: Seat) => (seat.pose === 'sit' ? (seat.lift ?? CHAIR) : 0);

export function play(walker: Walker, action: Action, fade: number): void {
  if (walker.action !== action) Object.assign(walker, { action, fade });
}

/** Puts somebody on their place at once. */
export function settle(walker: Walker, seat: Seat): void {
  walker.phase = undefined;
  walker.path = [];
  walker.seat = seat;
  walker.at = { x: seat.x, z: seat.z };
  walker.facing = seat.facing;
  walker.lift = liftOf(seat);
  play(walker, seat.pose === 'sit' ? 'sit' : 'idle', 0.35);
}

export function turnTowards(walker: Walker, { x, z }: Spot, part: number): void {
  const difference = Math.atan2(x, z) - walker.facing;
  const shortest = Math.atan2(Math.sin(difference), Math.cos(difference));
  walker.facing += shortest * Math.min(1, part);
}

/** Where somebody stands before they sit down on a seat. */
function approachOf({ plan, obstacles }: Ground, seat: Seat): Spot {
  for (const [id, rect] of plan.rects) {
    const { x, z, w, d } = rect;
    const isIn = seat.x >= x && seat.x <= x + w && seat.z >= z && seat.z <= z + d;
    if (isIn) return seatApproach(rect, obstacles.get(id) ?? NO_BOXES, seat);
  }
  return { x: seat.x, z: seat.z };
}
const NO_BOXES: readonly Box[] = [];

/** Sends somebody to a seat. Who sits gets up first. */
export function sendTo(walker: Walker, seat: Seat, ground: Ground, clock: Clock): void {
  const { phase, at } = walker;
  const { now } = clock;
  let start = at;
  if (phase?.kind === 'rise') start = phase.to;
  else if (phase) {
    start = phase.from;
    walker.phase = { kind: 'rise', from: at, to: start, seat: phase.seat, since: now };
  } else if (walker.seat && isSeated(walker)) {
    const beside = approachOf(ground, walker.seat);
    if (distance(beside, at) > NEAR) {
      start = beside;
      walker.phase = { kind: 'rise', from: at, to: start, seat: walker.seat, since: now };
    }
  }
  const end = approachOf(ground, seat);
  const route = routeBetween(ground.plan, start, end, ground.obstacles);
  walker.path = route.length > 0 ? route : [end];
  walker.seat = undefined;
  walker.target = seat;
  walker.rounding = undefined;
  walker.waited = 0;
  walker.progressAt = clock.now;
  walker.walkFrom = clock.page;
  walker.routedOn = ground.geometry;
}

/** Called where the path ends. */
export function arrive(walker: Walker, { isStill }: Ground, { now }: Clock): void {
  const { target: seat, at } = walker;
  if (!seat) return;
  if (isStill || seat.pose === 'stand' || distance(seat, at) <= NEAR) settle(walker, seat);
  else walker.phase = { kind: 'sit', from: at, to: { x: seat.x, z: seat.z }, seat, since: now };
}

export function stepPhase(
  walker: Walker,
  seconds: number,
  { isStill }: Ground,
  clock: Clock,
): void {
  const { phase } = walker;
  if (!phase) return;
  const { kind, from, to, seat, since } = phase;
  const isSitting = kind === 'sit';
  const passed = (clock.now - since) / 1000 - (isSitting ? WAIT_TO_SIT : 0);
  const part = isStill
    ? 1
    : Math.min(1, Math.max(0, passed / (isSitting ? SIT_SECONDS : RISE_SECONDS)));
  const [next] = walker.path;
  const ahead = { x: Math.sin(seat.facing), z: Math.cos(seat.facing) };
  const leaves = !isSitting && part > 0.6 && next;
  turnTowards(
    walker,
    leaves ? { x: next.x - walker.at.x, z: next.z - walker.at.z } : ahead,
    12 * seconds,
  );
  play(walker, isSitting && passed > 0 ? 'sit' : 'idle', 0.3);
  const eased = part * part * (3 - 2 * part);
  walker.at = { x: from.x + (to.x - from.x) * eased, z: from.z + (to.z - from.z) * eased };
  walker.lift = liftOf(seat) * (isSitting ? eased : 1 - eased);
  if (part < 1) return;
  if (isSitting) settle(walker, seat);
  else {
    walker.phase = undefined;
    walker.lift = 0;
    walker.walkFrom = clock.page;
  }
}

/** Nobody else is looked at: they move on. */
export const isFree = ({ plan, obstacles }: Ground, spot: Spot, areaId: string) =>
  isFreeSpot(plan, obstacles, spot, areaId, []);
