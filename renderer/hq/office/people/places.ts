/*
 * Decides where each person belongs and keeps people in their places while others come and go.
 * `holdPlaces` runs first and numbers the shared places, taking over numbers from its previous
 * result. `destinations` turns those numbers, the desks and the presence into seats with keys, in
 * roster order. `spreadOut` comes last and moves standing people apart, with regard to where they
 * stand already. No state is kept here, so the caller has to pass the earlier places and the
 * parked positions back in.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { ASSISTANT_DESK } from '../plan/assistantOffice';
import { LOUNGE_ID, OFFICE_ID, type OfficeArea, projectAreaId } from '../plan/officePlan';
import { areaAt, doorOf, isFreeSpot, SPREAD_OFFSETS, seatToWorld } from '../plan/planQueries';
import { guestDesk, isGuestDesk, type Seat, type Spot } from '../plan/roomInterior';
import { seatKey } from '../scene/furnitureFits';
import type { PeopledFloor, Presence } from '../scene/officePeople';

/** `key` names the place: who keeps it stays where they are. */
export interface Destination {
  readonly seat: Seat;
  readonly key: string;
}
interface Held {
  readonly areaId: string;
  readonly index: number;
}
/** Who has which place of those that are nobody's own, by agent id. */
interface HeldPlaces {
  readonly lounge: ReadonlyMap<string, Held>;
  /** Where people wait in the assistant's office and in projects. */
  readonly waiting: ReadonlyMap<string, Held>;
  /**
   * An index may be higher than the number of chairs; those people stand behind the chairs.
   */
  readonly chairs: ReadonlyMap<string, Held>;
}
export const NO_PLACES: HeldPlaces = {
  ...{ lounge: new Map(), waiting: new Map(), chairs: new Map() },
};

const NOWHERE: Presence = {};
/**
 * Leads with a desk in the room wait there and take no waiting place.
 */
const isLead = ({ position }: StaffAgent) =>
  position === 'team-lead' || position === 'product-manager';
const isAssistant = ({ position }: StaffAgent) => position === 'assistant';

/** Everyone keeps their place in the same area, and the others take the first free ones. */
function share(
  wanted: ReadonlyMap<string, string>,
  before: ReadonlyMap<string, Held>,
): ReadonlyMap<string, Held> {
  const taken = new Set<string>();
  const held = new Map<string, Held>();
  function take(id: string, areaId: string, index: number) {
    taken.add(`${areaId} ${index}`);
    held.set(id, { areaId, index });
  }
  // Old places go first, in a pass of their own. In a single pass a newcomer early in the roster
  // could take a number that somebody further down still holds.
  for (const [id, areaId] of wanted) {
    const old = before.get(id);
    if (old?.areaId === areaId && !taken.has(`${areaId} ${old.index}`)) take(id, areaId, old.index);
  }
  for (const [id, areaId] of wanted) {
    if (held.has(id)) continue;
    let index = 0;
    // Gaps are filled: if 0 has left and 1 stays, the next newcomer gets 0.
    while (taken.has(`${areaId} ${index}`)) index += 1;
    take(id, areaId, index);
  }
  return held;
}

/** Divides the places that are nobody's own. */
export function holdPlaces(
  { plan, roster, presence }: PeopledFloor,
  before: HeldPlaces,
): HeldPlaces {
  const hasDesk = (id: string, areaId: string) =>
    plan.areas.some((area) => area.id === areaId && area.desks.has(id));
  const lounge = new Map<string, string>();
  const waiting = new Map<string, string>();
  const chairs = new Map<string, string>();
  for (const agent of roster) {
    const { id } = agent;
    const now = presence.get(id) ?? NOWHERE;
    const room = now.projectId && projectAreaId(now.projectId);
    // The assistant needs a lounge place only when sent there, having a desk to fall back on.
    if (!room && !now.office && (!isAssistant(agent) || now.lounge)) lounge.set(id, LOUNGE_ID);
    if (now.office && !isAssistant(agent)) waiting.set(id, OFFICE_ID);
    else if (now.waiting && room && !(isLead(agent) && hasDesk(id, room))) waiting.set(id, room);
    // Independent of waiting, so one person can hold both numbers. `destinationOf` looks at the
    // chair first.
    if (now.meeting && room) chairs.set(id, room);
  }
  return {
    lounge: share(lounge, before.lounge),
    waiting: share(waiting, before.waiting),
    chairs: share(chairs, before.chairs),
  };
}

/** Where everyone belongs, in the order of the roster. */
export function destinations(floor: PeopledFloor, held: HeldPlaces): readonly Destination[] {
  const visitors = new Map<string, number>();
  return floor.roster.map((agent) => {
    const { id } = agent;
    const { projectId } = floor.presence.get(id) ?? NOWHERE;
    // The second `projectId` matters: without a project, `undefined` would equal the missing
    // project of other areas.
    const room = floor.plan.areas.find((area) => area.projectId === projectId && projectId);
    const visitor = (room && visitors.get(room.id)) ?? 0;
    // Counts people without a desk in this room, even if they then sit in a meeting.
    if (room && !room.desks.has(id)) visitors.set(room.id, visitor + 1);
    return destinationOf(agent, floor, held, room, visitor);
  });
}

/**
 * Tries places from the most specific to the most general: assistant's desk, office, meeting,
 * waiting spot, own desk, guest desk, door, lounge. A place that does not exist or is used up lets
 * the person fall through to the next.
 */
function destinationOf(
  agent: StaffAgent,
  floor: PeopledFloor,
  held: HeldPlaces,
  room: OfficeArea | undefined,
  visitor: number,
): Destination {
  const { plan } = floor;
  const { id } = agent;
  const now = floor.presence.get(id) ?? NOWHERE;
  const office = plan.areas.find((area) => area.id === OFFICE_ID);
  const at = (area: OfficeArea, seat: Seat, key: string): Destination => ({
    ...{ seat: fitted(floor, area.id, seat), key },
  });
  /** Just inside the door, in rows of three. */
  function atDoor(area: OfficeArea, index: number): Destination | undefined {
    const door = doorOf(plan, area);
    if (!door) return undefined;
    const inwards = door.row === 0 ? -1 : 1;
    const x = door.x + ((index % 3) - 1) * 0.45;
    // Index 4 stands in the middle of the second row, 1.1 from the door. The door is already
    // measured on the floor, so this seat skips `fitted`.
    const z = door.z + inwards * (0.7 + Math.floor(index / 3) * 0.4);
    const seat: Seat = { x, z, facing: door.row === 0 ? Math.PI : 0, pose: 'stand' };
    return { seat, key: `${area.id}:standing:${index}` };
  }

  const desk = office?.desks.get(ASSISTANT_DESK);
  if (office && desk && isAssistant(agent) && !now.lounge && !now.projectId) {
    return at(office, desk, 'assistant-desk');
  }
  const wait = held.waiting.get(id)?.index ?? 0;
  if (office && now.office && !isAssistant(agent)) {
    const spot = office.spots[wait];
    if (spot) return at(office, spot, `${office.id}:wait:${wait}`);
    // Numbers beyond the spots start again at 0 by the door.
    const standing = atDoor(office, wait - office.spots.length);
    if (standing) return standing;
  }
  if (room) {
    const own = room.desks.get(id);
    const chair = held.chairs.get(id);
    if (chair && room.meeting.length > 0) {
      const { index } = chair;
      const seat = room.meeting[index % room.meeting.length] as Seat;
      // With four chairs, index 5 shares chair 1 and stands 0.42 behind it. The key has the full
      // index and so stays distinct.
      const ring = Math.floor(index / room.meeting.length);
      return at(room, ring ? behind(seat, 0.42 * ring) : seat, `${room.id}:meeting:${index}`);
    }
    const spot = now.waiting && !(isLead(agent) && own) ? room.spots[wait] : undefined;
    if (spot) return at(room, spot, `${room.id}:wait:${wait}`);
    if (own) return at(room, own, `${room.id}:${id}`);
    const guest = room.desks.get(guestDesk(visitor));
    if (guest) return at(room, guest, `${room.id}:${guestDesk(visitor)}`);
    const guests = [...room.desks.keys()].filter(isGuestDesk).length;
    const standing = atDoor(room, visitor - guests);
    if (standing) return standing;
  }
  const lounge = plan.areas.find((area) => area.id === LOUNGE_ID);
  if (!lounge) throw new Error('The office has no lounge.');
  const index = held.lounge.get(id)?.index ?? 0;
  return at(lounge, loungePlace(lounge.spots, index), `lounge:${index}`);
}

/**
 * Facing is the direction (sin, cos), so subtracting it goes backwards. The lift of the chair is
 * left out because this person stands.
 */
const behind = (seat: Seat, distance: number): Seat => ({
  x: seat.x - Math.sin(seat.facing) * distance,
  z: seat.z - Math.cos(seat.facing) * distance,
  ...{ facing: seat.facing, pose: 'stand' },
});

/** Without a place of their own, people stand in rings around the last one. */
function loungePlace(spots: readonly Seat[], index: number): Seat {
  const last = spots.length - 1;
  const place = spots[Math.min(index, last)] as Seat;
  const extra = index - last;
  if (extra <= 0) return place;
  // Six people fill a ring, about 60 degrees apart. The seventh extra one opens the next ring, at
  // 0.87 instead of 0.45.
  const radius = 0.45 + Math.floor((extra - 1) / 6) * 0.42;
  const angle = extra * 1.047;
  return {
    x: place.x + Math.cos(angle) * radius,
    z: place.z + Math.sin(angle) * radius,
    ...{ facing: place.facing, pose: 'stand' },
  };
}

/** On the real furniture, and measured from the corner of the floor. */
function fitted({ plan, seatFits }: PeopledFloor, areaId: string, seat: Seat): Seat {
  // The lookup needs the seat as the plan has it, before it is moved forward or into floor
  // coordinates.
  const fit = seat.pose === 'sit' ? seatFits.get(areaId)?.get(seatKey(seat)) : undefined;
  if (!fit) return seatToWorld(plan, areaId, seat);
  const { lift, forward } = fit;
  const x = seat.x + Math.sin(seat.facing) * forward;
  const z = seat.z + Math.cos(seat.facing) * forward;
  return seatToWorld(plan, areaId, { ...seat, x, z, lift });
}

/** Somebody who stands at their place. */
interface Parked {
  readonly at: Spot;
  readonly key: string;
}
const PERSON = 0.48;

/** Nobody stands in somebody else. Who is there already stays; `parked` is in the order of the destinations. */
export function spreadOut(
  wanted: readonly Destination[],
  parked: readonly (Parked | undefined)[],
  { plan, obstacles }: Pick<PeopledFloor, 'plan' | 'obstacles'>,
): readonly Destination[] {
  // A suffix from an earlier spreading still counts as the same place. The `#` keeps `lounge:1`
  // from matching `lounge:12`.
  const isParked = (index: number) => {
    const [key = '', own] = [wanted[index]?.key, parked[index]?.key];
    return own === key || Boolean(own?.startsWith(`${key}#`));
  };
  // Gives 0 and 1 to those already there, 2 and 3 to newcomers, with sitting before standing in
  // both pairs. Whoever comes later in this order has to make way.
  const rank = (index: number) =>
    (isParked(index) ? 0 : 2) + (wanted[index]?.seat.pose === 'sit' ? 0 : 1);
  const order = wanted.map((_, index) => index).sort((a, b) => rank(a) - rank(b));
  const taken: Spot[] = [];
  const result = [...wanted];
  for (const index of order) {
    const { seat, key } = wanted[index] as Destination;
    // Seats on furniture are fixed, so only those who stand are moved.
    result[index] = seat.pose === 'sit' ? { seat, key } : standing(seat, key, index);
    taken.push((result[index] as Destination).seat);
  }
  return result;

  function standing(seat: Seat, key: string, index: number): Destination {
    const area = areaAt(plan, seat);
    const own = isParked(index) ? parked[index] : undefined;
    // Stays on the very spot, which may differ from the wanted seat, unless somebody placed
    // earlier is nearer than 0.48.
    if (own && taken.every(({ x, z }) => Math.hypot(x - own.at.x, z - own.at.z) >= PERSON)) {
      return { seat: { ...seat, ...own.at }, key: own.key };
    }
    if (!area) return { seat, key };
    const points = SPREAD_OFFSETS.map(({ x, z }) => ({ x: seat.x + x, z: seat.z + z }));
    const free = points.findIndex((point) => isFreeSpot(plan, obstacles, point, area, taken));
    if (free < 0) return { seat, key };
    // The first offset keeps the plain key; the fourth turns `here` into `here#3`, which
    // `isParked` recognises next time.
    return { seat: { ...seat, ...points[free] }, key: free === 0 ? key : `${key}#${free}` };
  }
}
