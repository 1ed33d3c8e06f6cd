/*
 * Keeps a walker and a body for each person on the roster and moves both with every frame. A call
 * to place takes in a new floor: it shifts people whose rooms have moved, hands out destinations,
 * builds the bodies that are needed and sends walkers on their way. Each step then advances the
 * office's own time and passes every walker through stepWalker before its body follows. Both work
 * on the same map of people and on the latest ground, which place sets before it first waits, so
 * frames drawn during loading already use the new floor.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { figureLook } from '../../people/agentLook';
import { WALK_SPEEDS } from '../../settings/finishes';
import type { OfficePlan } from '../plan/officePlan';
import { areaAt, planGeometryKey, rectOf } from '../plan/planQueries';
import type { Spot } from '../plan/roomInterior';
import type { PeopledFloor, StartPeople } from '../scene/officePeople';
import { type Body, disposeBody, makeBody, moveBody } from './person';
import { type Destination, destinations, holdPlaces, NO_PLACES, spreadOut } from './places';
import { stepWalker } from './stepWalker';
import {
  type Clock,
  createWalker,
  distance,
  type Ground,
  isSeated,
  sendTo,
  settle,
  type Walker,
} from './walker';

/**
 * Replaced as a whole on each placing, while the walker inside is carried over and changed in
 * place. That is how somebody keeps their position when the body is exchanged.
 */
interface Person {
  readonly walker: Walker;
  readonly body: Body;
  /** The look of the body, to notice a new one. */
  readonly look: string;
  readonly isBusy: boolean;
}

const NEXT_ARRIVAL_MS = 420;
const NEXT_DEPARTURE_MS = 230;
const SAME_PLACE = 0.001;
const BESIDE = 0.3;

/** The people of the office: who they are, where they belong, and how they get there. */
export const startPeople: StartPeople = (scene) => {
  const people = new Map<string, Person>();
  let floor: PeopledFloor | undefined;
  let ground: Ground | undefined;
  let held = NO_PLACES;
  let now = 0;
  let nextArrival = 0;
  let isDisposed = false;

  // The first time advances only in step, so it stands still when no frames come. The page's time
  // runs on regardless.
  const clock = (): Clock => ({ now, page: performance.now() });
  const walkers = () => [...people.values()].map(({ walker }) => walker);
  // The phase counts too: who is just sitting down has no path left and is still not at rest.
  const isMoving = ({ path, phase }: Walker) => path.length > 0 || phase !== undefined;

  async function place(next: PeopledFloor, isFirst: boolean): Promise<boolean> {
    const { plan, obstacles, settings, isStill, roster, presence } = next;
    const geometry = planGeometryKey(plan);
    // This has to come before the floor is replaced, because the shift is worked out from the old
    // plan and the new one.
    if (floor && planGeometryKey(floor.plan) !== geometry) {
      for (const walker of walkers()) carryAlong(walker, floor.plan, plan);
    }
    floor = next;
    const way = { plan, obstacles, geometry, isStill, speed: WALK_SPEEDS[settings.pace] };
    ground = way;
    held = holdPlaces(next, held);
    // One entry for each person of the roster, in its order. Newcomers and people on the move have
    // none.
    const parked = roster.map(({ id }) => {
      const walker = people.get(id)?.walker;
      return walker && !isMoving(walker) ? { at: walker.at, key: walker.seatKey } : undefined;
    });
    const places = spreadOut(destinations(next, held), parked, next);

    const leavers = new Map<string | undefined, number>();
    let isWhole = true;
    for (const [index, agent] of roster.entries()) {
      const known = people.get(agent.id);
      const look = JSON.stringify(figureLook(agent));
      const made = known?.look === look ? undefined : await tryBody(agent);
      // The office may have been closed during the wait. A body made meanwhile is not in the map
      // yet, so dispose could not reach it and it has to go here.
      if (isDisposed) {
        if (made) disposeBody(made);
        return true;
      }
      // Who gets a new look goes on as they were.
      if (made && known) disposeBody(known.body);
      // Becomes false once a wanted body could not be made, even if the old one stays in use.
      isWhole &&= made !== undefined || known?.look === look;
      const body = made ?? known?.body;
      // Without an old or a new body nobody is entered in the map, so the next placing treats them
      // as a newcomer again.
      if (!body) continue;
      const destination = places[index] as Destination;
      const walker = known?.walker ?? createWalker(agent.id);
      if (known) move(walker, destination, way, leavers);
      else if (isFirst) settle(walker, destination.seat);
      else enter(walker, destination, way);
      walker.seatKey = destination.key;
      walker.target = destination.seat;
      const isBusy = presence.get(agent.id)?.busy ?? false;
      // After a failed change the old look is kept. It still differs from the wanted one at the
      // next placing, and that sets off another try.
      people.set(agent.id, { walker, body, isBusy, look: made ? look : (known?.look ?? look) });
      if (made) moveBody(body, walker, isBusy, way, 0, 0);
    }
    // All at once, rather than one after the other.
    for (const [id, { body }] of people) {
      if (!roster.some((agent) => agent.id === id)) {
        disposeBody(body);
        people.delete(id);
      } else if (!body.holder.parent) scene.add(body.holder);
    }
    return isWhole;
  }

  /** Nobody else has to wait when one model cannot be loaded. The next change of the floor tries it again. */
  async function tryBody(agent: StaffAgent): Promise<Body | undefined> {
    // Frames are drawn in between.
    await new Promise((resolve) => setTimeout(resolve));
    return makeBody(agent.id, figureLook(agent)).catch((error) => {
      console.warn(`[hq] ${agent.name} cannot be drawn`, error);
      return undefined;
    });
  }

  /** New people come through the entrance, one after the other. */
  function enter(walker: Walker, { seat }: Destination, way: Ground) {
    // The position has to be set before sendTo, which takes it as the start of the route.
    walker.at = { ...way.plan.entrance };
    sendTo(walker, seat, way, clock());
    if (way.isStill) return;
    // With the time at 1000 and nobody due, three newcomers depart at 1000, 1420 and 1840. A turn
    // that has long passed does not count, so a later newcomer starts at once.
    const departAt = Math.max(nextArrival, now);
    nextArrival = departAt + NEXT_ARRIVAL_MS;
    Object.assign(walker, {
      departAt,
      isHidden: true,
      walkFrom: performance.now() + departAt - now,
    });
  }

  function move(
    walker: Walker,
    { seat, key }: Destination,
    way: Ground,
    leavers: Map<string | undefined, number>,
  ) {
    const time = clock();
    const send = () => sendTo(walker, seat, way, time);
    if (walker.seatKey !== key) {
      // Read before the sending, because sendTo takes the seat away and fills the path.
      const isLeaving = walker.seat !== undefined && !isMoving(walker) && !way.isStill;
      send();
      if (!isLeaving) return;
      const room = areaAt(way.plan, walker.at);
      // Counted by room: the first to leave goes at once, the second after 230 ms, the third after
      // 460 ms. The start of the walk moves by as much, so that the wait does not count as
      // walking.
      const before = leavers.get(room) ?? 0;
      leavers.set(room, before + 1);
      walker.holdUntil = now + before * NEXT_DEPARTURE_MS;
      walker.walkFrom += before * NEXT_DEPARTURE_MS;
    } else if (walker.seat) {
      // The place is the same but may have shifted. Up to a millimetre is ignored, somebody less
      // than 0.3 m away is put there directly, and others walk.
      const moved = distance(walker.seat, seat);
      if (moved <= SAME_PLACE) return;
      if (way.isStill || distance(walker.at, seat) < BESIDE) settle(walker, seat);
      else send();
    } else if (walker.path.length > 0 && walker.routedOn !== way.geometry) send();
  }

  return {
    place,
    step(seconds, elapsed) {
      if (!ground) return;
      now += seconds * 1000;
      const time = clock();
      const all = walkers();
      for (const { walker, body, isBusy } of people.values()) {
        stepWalker(walker, all, seconds, ground, time);
        moveBody(body, walker, isBusy, ground, seconds, elapsed);
      }
    },
    figures: () =>
      [...people].map(([id, { walker, body }]) => ({
        ...{ id, model: body.holder, isSitting: walker.seat?.pose === 'sit' },
      })),
    isMoving: () => walkers().some(isMoving),
    // Counts people at rest who are busy or not seated. Somebody who sits without being busy does
    // not count.
    isAlive: () =>
      [...people.values()].some(
        ({ walker, isBusy }) => !isMoving(walker) && (isBusy || !isSeated(walker)),
      ),
    debug: () =>
      [...people].map(([id, { walker }]) => ({
        id,
        at: [walker.at.x, walker.at.z].map((side) => Math.round(side * 100) / 100),
        key: walker.seatKey,
        walking: walker.path.length,
        presence: floor?.presence.get(id),
      })),
    dispose() {
      // Set so that a placing that still waits for a body stops when it resumes, instead of
      // filling the map again.
      isDisposed = true;
      for (const { body } of people.values()) disposeBody(body);
      people.clear();
    },
  };
};

const INSIDE = 0.2;

/** Rooms are packed anew when one is added. People move with the room that they are in. */
function carryAlong(walker: Walker, old: OfficePlan, next: OfficePlan): void {
  const id = areaAt(old, walker.at);
  const [from, to] = [id && rectOf(old, id), id && rectOf(next, id)];
  if (!from || !to) return;
  const { at } = walker;
  const within = (side: number, start: number, length: number) =>
    Math.min(start + length - INSIDE, Math.max(start + INSIDE, side));
  // A room 4 m wide moves from x = 0 to x = 5 and shrinks to 2 m. Somebody at 3.9 would land at
  // 8.9, is held at 6.8, and so shifts by 2.9.
  const x = within(at.x + to.x - from.x, to.x, to.w) - at.x;
  const z = within(at.z + to.z - from.z, to.z, to.d) - at.z;
  if (!x && !z) return;
  const moved = <Place extends Spot>(spot: Place): Place => ({
    ...spot,
    x: spot.x + x,
    z: spot.z + z,
  });
  walker.at = moved(at);
  walker.seat = walker.seat && moved(walker.seat);
  const { phase } = walker;
  if (phase) walker.phase = { ...phase, from: moved(phase.from), to: moved(phase.to) };
  walker.routedOn = undefined;
}
