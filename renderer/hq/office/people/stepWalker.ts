/*
 * Advances one walker by one frame, in a fixed order of precedence. Newcomers stay hidden until
 * the entrance is clear, and a walk that has failed ends with a jump to the target. Otherwise a
 * hold comes before sitting down or getting up, that before giving way, and that before walking.
 * The counters on the walker carry over from frame to frame and decide when somebody goes round,
 * finds a new route or stops giving way.
 */
import { type GivesWay, giveWay, goRound, headingOf, keepApart, shift } from './giveWay';
import {
  arrive,
  type Clock,
  distance,
  type Ground,
  play,
  sendTo,
  settle,
  stepPhase,
  turnTowards,
  type Walker,
} from './walker';

const ENTRANCE = 0.62;
const ENTRANCE_RETRY_MS = 120;
const STALLED_MS = 6000;
const LONGEST_WALK_MS = 75_000;
const USUAL_SPEED = 0.95;
const STUCK_MS = 1000;
const PATIENCE_MS = 700;
const LONGEST_WAIT_MS = 9000;

const isPatient = ({ waited }: Walker) => waited < LONGEST_WAIT_MS;

/** One frame of somebody's life. */
export function stepWalker(
  walker: Walker,
  people: Iterable<Walker>,
  seconds: number,
  ground: Ground,
  clock: Clock,
): void {
  const { now, page } = clock;
  if ((walker.departAt ?? 0) > now) {
    walker.isHidden = true;
    return;
  }
  if (walker.isHidden) {
    // Hidden people do not count, or newcomers who wait at the same entrance would block each
    // other for good.
    const isTaken = [...people].some(
      (other) => other !== walker && !other.isHidden && distance(other.at, walker.at) < ENTRANCE,
    );
    if (isTaken && !ground.isStill) {
      walker.departAt = now + ENTRANCE_RETRY_MS;
      // The walk starts afresh at each try, so waiting outside does not use up its longest time.
      walker.walkFrom = page;
      return;
    }
    walker.isHidden = false;
    walker.departAt = undefined;
    walker.progressAt = now;
  }
  if (walker.path.length > 0 && walker.target && isLost(walker, ground, clock)) {
    settle(walker, walker.target);
  }

  // The last steps to a seat are everyone's own. Who has waited long enough on this walk makes their way.
  const way: GivesWay =
    walker.path.length > 1 && isPatient(walker)
      ? giveWay(walker, people, ground, clock)
      : { isWaiting: false, stepsBack: false };
  // Keeps the moment at which the present wait began, and forgets it as soon as the way is clear.
  walker.waitingSince = way.isWaiting ? (walker.waitingSince ?? now) : undefined;
  const waited = now - (walker.waitingSince ?? now);
  if (way.standing && waited > PATIENCE_MS && goRound(walker, way.standing, ground)) {
    walker.waitingSince = undefined;
  }
  if (way.isWaiting) walker.waited += seconds * 1000;
  // Who stands still for a reason is making progress, or isLost would take them for stalled.
  if (way.isWaiting || walker.phase || walker.holdUntil > now) walker.progressAt = now;

  if (walker.holdUntil > now) {
    // The start of the phase moves along with the hold, so getting up begins from its first moment
    // once the hold ends.
    if (walker.phase) walker.phase.since = now;
  } else if (walker.phase) stepPhase(walker, seconds, ground, clock);
  else if (way.isWaiting) {
    const { lean, stepsBack } = way;
    if (stepsBack && lean) {
      const reach = ground.speed * seconds * 0.7;
      const back = { x: walker.at.x + lean.x * reach, z: walker.at.z + lean.z * reach };
      shift(walker, back, ground, false);
    }
    play(walker, 'idle', 0.2);
  } else if (walker.path.length > 0) walk(walker, people, seconds, way, ground, clock);
}

/** Somebody whose way is blocked for good, or who was on the way while the window slept. */
function isLost(
  { walkFrom, progressAt }: Walker,
  { speed }: Ground,
  { now, page }: Clock,
): boolean {
  // Slow walkers get more time: 75 seconds at 0.95 m/s or faster, 150 at half of that.
  const longest = LONGEST_WALK_MS * Math.max(1, USUAL_SPEED / speed);
  return now - progressAt > STALLED_MS || page - walkFrom > longest;
}

function walk(
  walker: Walker,
  people: Iterable<Walker>,
  seconds: number,
  { lean }: GivesWay,
  ground: Ground,
  clock: Clock,
): void {
  const [next, ...rest] = walker.path;
  if (!next) return;
  const step = ground.speed * seconds;
  const { at } = walker;
  walker.lift = 0;
  play(walker, 'walk', 0.2);
  if (ground.isStill || distance(walker.at, next) <= step) {
    walker.at = next;
    walker.path = rest;
    walker.rounding = undefined;
    if (rest.length === 0) arrive(walker, ground, clock);
  } else {
    const heading = headingOf(walker, clock) ?? { x: 0, z: 0 };
    if (lean) {
      const reach = step * 0.9;
      const aside = { x: walker.at.x + lean.x * reach, z: walker.at.z + lean.z * reach };
      shift(walker, aside, ground, false);
    }
    const ahead = { x: walker.at.x + heading.x * step, z: walker.at.z + heading.z * step };
    shift(walker, ahead, ground, true);
    turnTowards(walker, heading, 10 * seconds);
  }
  // Arriving may just have given them a seat, and nobody is pushed off that.
  if (!walker.seat && isPatient(walker)) keepApart(walker, people, seconds, ground, clock);
  if (distance(at, walker.at) > step * 0.2) {
    walker.progressAt = clock.now;
    return;
  }
  // People push each other to a stop, or off their way and into a corner.
  const waited = walker.waited + seconds * 1000;
  // After a second without headway a new route is made from here. Since sendTo resets the
  // counters, the start of the walk and the time waited are put back. Once 9 seconds of waiting
  // have added up, the new routes stop, and 6 more seconds without progress let isLost end the
  // walk.
  if (walker.target && isPatient(walker) && clock.now - walker.progressAt > STUCK_MS) {
    const { walkFrom } = walker;
    sendTo(walker, walker.target, ground, clock);
    walker.walkFrom = walkFrom;
  }
  walker.waited = waited;
}
