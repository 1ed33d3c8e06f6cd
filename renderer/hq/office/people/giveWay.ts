import { areaAt, doorOf } from '../plan/planQueries';
import type { Spot } from '../plan/roomInterior';
import {
  type Clock,
  distance,
  type Ground,
  hasNotCome,
  isFree,
  isSeated,
  type Walker,
} from './walker';

/** What somebody does about the people around them. */
export interface GivesWay {
  readonly isWaiting: boolean;
  readonly stepsBack: boolean;
  /** A direction in which to drift. */
  readonly lean?: Spot;
  /** Who stands in the way. */
  readonly standing?: Walker;
}

const NEAREST = 0.0001;
const AHEAD = 1.1;
const CLOSE = 0.62;
const DOORWAY = 0.7;
const BEFORE_DOOR = 1.54;
/** Inside a wall there is an area on both sides. */
const ON_EDGE = -0.03;

const dot = (one: Spot, other: Spot) => one.x * other.x + one.z * other.z;
const from = (one: Spot, other: Spot) => ({ x: other.x - one.x, z: other.z - one.z });
const along = (point: Spot, way: Spot, length: number) => ({
  x: point.x + way.x * length,
  z: point.z + way.z * length,
});
const unit = (way: Spot): Spot | undefined => {
  const length = Math.hypot(way.x, way.z);
  return length < NEAREST ? undefined : { x: way.x / length, z: way.z / length };
};

/** The direction in which somebody walks. Who does not walk has none, and counts as standing. */
export function headingOf(walker: Walker, { now }: Clock): Spot | undefined {
  const [next] = walker.path;
  if (!next || walker.phase || hasNotCome(walker, now)) return undefined;
  return unit(from(walker.at, next));
}

/** Who has to wait stands in the way like everyone else. Two people would wait for each other otherwise. */
const STANDS_AFTER_MS = 700;
const headingOfOther = (other: Walker, clock: Clock) =>
  clock.now - (other.waitingSince ?? clock.now) > STANDS_AFTER_MS
    ? undefined
    : headingOf(other, clock);

/** People sitting at their places and people outside are in nobody's way. */
const isAround = (other: Walker, { now }: Clock) => !hasNotCome(other, now) && !isSeated(other);

export function giveWay(
  walker: Walker,
  people: Iterable<Walker>,
  ground: Ground,
  clock: Clock,
): GivesWay {
  const heading = headingOf(walker, clock);
  if (!heading || ground.isStill) return { isWaiting: false, stepsBack: false };
  const side = { x: heading.z, z: -heading.x };
  const others = [...people].filter((other) => other !== walker && isAround(other, clock));
  let isWaiting = false;
  let stepsBack = false;
  let standing: Walker | undefined;
  let lean: Spot = { x: 0, z: 0 };

  for (const other of others) {
    const way = from(walker.at, other.at);
    const apart = Math.hypot(way.x, way.z);
    const aside = dot(way, side);
    const isBehind = dot(way, heading) <= 0;
    if (other.id === walker.rounding || apart > AHEAD || apart < NEAREST || isBehind) continue;
    const leanAway = () => {
      lean = along(lean, side, aside >= 0 ? -1 : 1);
    };
    const theirs = headingOfOther(other, clock);
    const yields = walker.id > other.id;
    if (!theirs) {
      if (apart < CLOSE && Math.abs(aside) < 0.42) {
        isWaiting = true;
        standing = other;
      } else if (Math.abs(aside) < 0.5) leanAway();
    } else if (dot(heading, theirs) < -0.3) {
      if (Math.abs(aside) < 0.46) leanAway();
      const isBlocked =
        apart < 0.42 ||
        (apart < 0.5 && Math.abs(aside) < 0.3 && !hasRoomBeside(walker, side, ground));
      if (yields && isBlocked) {
        isWaiting = true;
        stepsBack = true;
      }
    } else {
      const isBeside = dot(heading, theirs) > 0.5 && Math.abs(aside) >= 0.38;
      if (apart >= CLOSE || isBeside) continue;
      const comesCloser = dot(theirs, from(other.at, walker.at)) > 0;
      if (!comesCloser || yields) isWaiting = true;
      else leanAway();
    }
  }
  isWaiting ||= isDoorTaken(walker, heading, others, ground, clock);
  if (stepsBack) {
    return { isWaiting, stepsBack, lean: { x: -heading.x, z: -heading.z }, standing };
  }
  return { isWaiting, stepsBack, lean: unit(lean), standing };
}

const passes = ({ path }: Walker, door: Spot) =>
  path.slice(0, 3).some(({ x, z }) => Math.abs(x - door.x) <= 0.5 && Math.abs(z - door.z) <= 0.9);

/** A door is narrow: the nearer one goes through first. */
function isDoorTaken(
  walker: Walker,
  heading: Spot,
  others: readonly Walker[],
  { plan }: Ground,
  clock: Clock,
): boolean {
  return plan.areas.some((area) => {
    const door = doorOf(plan, area);
    const own = door ? distance(walker.at, door) : 0;
    if (!door || own < DOORWAY || own > BEFORE_DOOR || !passes(walker, door)) return false;
    return others.some((other) => {
      // People find a way round somebody whose place is beside the door.
      if (other.seat) return false;
      const theirs = headingOfOther(other, clock);
      const sameWay = theirs && dot(theirs, heading);
      const apart = distance(other.at, door);
      if (apart < DOORWAY) return sameWay === undefined || sameWay < 0.3;
      if (apart > BEFORE_DOOR || sameWay === undefined || sameWay > -0.3) return false;
      const isFirst = apart < own - 0.05 || (apart <= own + 0.05 && other.id < walker.id);
      return isFirst && passes(other, door);
    });
  });
}

function hasRoomBeside({ at }: Walker, side: Spot, ground: Ground): boolean {
  if (!areaAt(ground.plan, at, ON_EDGE)) return true;
  return [0.45, -0.45].some((reach) => {
    const point = along(at, side, reach);
    const id = areaAt(ground.plan, point);
    return id !== undefined && isFree(ground, point, id);
  });
}

/** Puts a waypoint beside somebody who stands in the way. Answers whether there is room for one. */
export function goRound(walker: Walker, standing: Walker, ground: Ground): boolean {
  const id = areaAt(ground.plan, standing.at);
  // A new detour takes the place of the last one.
  const path = walker.rounding ? walker.path.slice(1) : walker.path;
  const [next] = path;
  const way = next && unit(from(walker.at, next));
  if (!id || !way) return false;
  const beyond = along(standing.at, way, 0.1);
  const around = [0.55, -0.55]
    .map((reach) => along(beyond, { x: -way.z, z: way.x }, reach))
    .find((point) => isFree(ground, point, id));
  if (!around) return false;
  walker.path = [around, ...path];
  walker.rounding = standing.id;
  return true;
}

const PERSONAL = 0.4;

/** People who come too near drift apart, unless that pushes them into a wall or furniture. */
export function keepApart(
  walker: Walker,
  people: Iterable<Walker>,
  seconds: number,
  { plan, obstacles, isStill }: Ground,
  { now }: Clock,
): void {
  if (isStill) return;
  let push: Spot = { x: 0, z: 0 };
  for (const other of people) {
    const apart = distance(walker.at, other.at);
    const isNear = apart < PERSONAL && apart > NEAREST;
    if (!isNear || other === walker || (other.departAt ?? 0) > now || isSeated(other)) continue;
    push = along(push, from(other.at, walker.at), (PERSONAL - apart) / PERSONAL / apart);
  }
  if (!push.x && !push.z) return;
  const point = along(walker.at, push, Math.min(1, 6 * seconds) * 0.2);
  const id = areaAt(plan, walker.at);
  if (!id || areaAt(plan, point, 0.15) !== id) return;
  const isInFurniture = (obstacles.get(id) ?? []).some(
    ({ x0, z0, x1, z1 }) =>
      point.x > x0 - 0.08 && point.x < x1 + 0.08 && point.z > z0 - 0.08 && point.z < z1 + 0.08,
  );
  if (!isInFurniture) walker.at = point;
}

/** Moves somebody, and along furniture and walls if they slide. */
export function shift(
  walker: Walker,
  to: Spot,
  { plan, obstacles }: Ground,
  slides: boolean,
): void {
  const isWalkable = (point: Spot) => {
    const id = areaAt(plan, point, ON_EDGE);
    return (
      id !== undefined &&
      !(obstacles.get(id) ?? []).some(
        ({ x0, z0, x1, z1 }) => point.x > x0 && point.x < x1 && point.z > z0 && point.z < z1,
      )
    );
  };
  const { at } = walker;
  // Who is stuck in something gets out of it.
  if (isWalkable(to) || !isWalkable(at)) walker.at = to;
  else if (slides) {
    const sides = [
      { x: to.x, z: at.z },
      { x: at.x, z: to.z },
    ];
    walker.at = sides.find(isWalkable) ?? at;
  }
}
