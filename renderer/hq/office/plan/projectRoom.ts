/*
 * Lays out one project room in metres, measured from its own north-west corner. Leads get walled
 * offices along the back wall, and everybody else is grouped and packed into pods of four desks.
 * The size of these blocks, and of the strip for meeting and waiting near the door, decides the
 * width and depth before anything is placed. Most positions are worked out as a distance `v` from
 * the back wall and turned into `z` for the row. The counter in roomInterior numbers the items as
 * they are made, so the order of the pushes decides their ids.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { placeFurniture, type Zone } from './freeFurniture';
import {
  deskSeat,
  type FurnitureItem,
  isGuestDesk,
  item,
  nextItem,
  type RoomInterior,
  type Row,
  type Seat,
  sitSpot,
  snapToGrid,
} from './roomInterior';

export type People = ReadonlyMap<string, Pick<StaffAgent, 'position' | 'specialties'>>;

interface ProjectRoomOptions {
  /** How many of the keys are on the team. The others are visitors. */
  readonly team?: number;
  /** How many agents have their home here. */
  readonly waiting?: number;
  /** Lower bounds, in metres. */
  readonly depth?: number;
  readonly width?: number;
  readonly people: People;
  /** The project's id. It decides which free furniture stands in the room. */
  readonly seed: string;
}

const GUESTS = '~guests';
const POD = 4;

/** Who sits together. Visitors fill the free desks of the last group, or sit by themselves. */
function groupBySpecialty(keys: readonly string[], people: People): string[][] {
  const groups = new Map<string, string[]>();
  for (const key of keys) {
    const agent = people.get(key);
    const name = isGuestDesk(key)
      ? GUESTS
      : agent?.position === 'qa'
        ? 'qa'
        : (agent?.specialties?.[0] ?? 'team');
    const group = groups.get(name);
    if (group) group.push(key);
    else groups.set(name, [key]);
  }
  const guests = groups.get(GUESTS);
  // Visitors are taken out first, or they could count as the last team themselves.
  groups.delete(GUESTS);
  const teams = [...groups.values()];
  if (!guests) return teams;
  // Remainder 0 means that the last pod is full, or that there is no team. With a last team of 6,
  // two desks are free: 2 visitors join it, while 3 become a group of their own.
  const inLastPod = (teams.at(-1)?.length ?? 0) % POD;
  if (inLastPod > 0 && inLastPod + guests.length <= POD) teams.at(-1)?.push(...guests);
  else teams.push(guests);
  return teams;
}

interface Pod {
  /**
   * From the west edge of the block of pods, not of the room. `podsX` is added later.
   */
  readonly centre: number;
  readonly row: number;
  readonly members: readonly string[];
}
const POD_WIDTH = 2.4;
const POD_DEPTH = 2.6;
const GROUP_GAP = 0.6;

/** Four desks each. A group begins a new row when it does not fit into the one that has begun. */
function placePods(groups: readonly (readonly string[])[]) {
  const podsOf = (group: readonly string[]) => Math.ceil(group.length / POD);
  const count = groups.reduce((sum, group) => sum + podsOf(group), 0);
  // Keeps the block roughly square. 3 pods may stand in one row, 5 pods get at most 4 in a row.
  const mostInRow = Math.max(2, Math.ceil(Math.sqrt(2 * count)));
  const pods: Pod[] = [];
  let [row, inRow, x, width] = [0, 0, 0, 0];
  const startRow = () => {
    row += 1;
    inRow = 0;
    x = 0;
  };
  for (const group of groups) {
    if (inRow > 0 && inRow + podsOf(group) > mostInRow) startRow();
    // The gap only separates groups within a row. Groups of 4 and 5 people make three pods in one
    // row, with centres at 1.2, 4.2 and 6.6 and a width of 7.8.
    if (inRow > 0) x += GROUP_GAP;
    for (let start = 0; start < group.length; start += POD) {
      // A group with more pods than a row can hold is wrapped here, in the middle of the group.
      if (inRow === mostInRow) startRow();
      pods.push({ centre: x + POD_WIDTH / 2, row, members: group.slice(start, start + POD) });
      x += POD_WIDTH;
      inRow += 1;
      width = Math.max(width, x);
    }
  }
  return { pods, width, depth: count > 0 ? (row + 1) * POD_DEPTH : 0 };
}

const LEAD_OFFICE = 3;
const SMALLEST = 4.8;
const DOOR_STRIP = 0.9;
const FRONT_STRIP = 2;
const TABLE_WIDTH = 1.36;
const MOST_AT_TABLES = 12;

/** The room of a project: offices for its leads, desks for the others, and places to meet and to wait. */
export function layoutProjectRoom(
  keys: readonly string[],
  row: Row,
  { team = keys.length, waiting = 0, depth = 0, width = 0, people, seed }: ProjectRoomOptions,
): RoomInterior {
  // Somebody who is missing from `people` counts as no lead and gets a desk in a pod.
  const isLead = (key: string) =>
    ['team-lead', 'product-manager'].includes(people.get(key)?.position ?? '');
  const leads = keys.filter(isLead);
  const groups = groupBySpecialty(
    keys.filter((key) => !isLead(key)),
    people,
  );
  const pods = placePods(groups);
  const meetingSeats = team >= 2 ? Math.min(MOST_AT_TABLES, team) : 0;
  const tables = Math.ceil(meetingSeats / POD);
  const hasCorner = waiting >= 3;

  const leadsWidth = LEAD_OFFICE * leads.length;
  const leadsDepth = leads.length > 0 ? LEAD_OFFICE : 0;
  const meetingWidth = meetingSeats > 0 ? 0.4 + tables * TABLE_WIDTH : 0;
  const cornerWidth = hasCorner ? 2.7 : 0;
  const hasFront = hasCorner || meetingSeats > 0;
  // The front blocks count twice because the door is in the middle: each half, less 0.9 m for the
  // walkway, must hold the wider one. A team of 5 needs two tables, 3.12 m, so the room needs 8.04
  // m and is rounded up to 8.4.
  const neededWidth = Math.max(
    leadsWidth + 0.6,
    pods.width + 0.6,
    2 * Math.max(cornerWidth, meetingWidth) + 1.8,
    SMALLEST,
  );
  // 0.7 without leads and 3.7 with them, so the pods begin beyond the offices.
  const podsStart = 0.2 + leadsDepth + 0.5;
  const neededDepth = podsStart + pods.depth + (hasFront ? 0.3 + FRONT_STRIP : 0) + DOOR_STRIP;
  const w = Math.max(snapToGrid(neededWidth, 'up'), width);
  const d = Math.max(snapToGrid(neededDepth, 'up'), depth, SMALLEST);

  /** From the distance to the back wall. */
  const z = (v: number) => (row === 0 ? v : d - v);
  /** Faces the door. */
  const forward = row === 0 ? 2 : 0;
  const items: FurnitureItem[] = [];
  const desks = new Map<string, Seat>();
  const putDesk = (key: string, x: number, v: number) => {
    items.push(item('workstation', x, z(v), forward));
    desks.set(key, deskSeat(x, z(v), forward));
  };

  const leadsX = snapToGrid((w - leadsWidth) / 2, 'down');
  for (const [index, key] of leads.entries()) {
    const west = leadsX + LEAD_OFFICE * index;
    const wall = (x: number, v: number, len: number, r: 0 | 1) =>
      items.push(item('partition', x, z(v), r, { len }));
    putDesk(key, west + 1.5, 1.2);
    items.push(
      item('chair', west + 1.5, z(2.1), forward, { s: 1.2 }),
      item('plantSmall1', west + 2.7, z(2.65)),
    );
    // Two pieces of 1.05 m in a front of 3 m leave an opening of 0.9 m in the middle, from 1.05 to
    // 1.95.
    wall(west + 0.525, 3, 1.05, 0);
    wall(west + 2.475, 3, 1.05, 0);
    // Neighbouring offices share a partition, so only the first one needs its own on the west
    // side.
    if (index === 0) wall(west, 1.5, 3, 1);
    wall(west + LEAD_OFFICE, 1.5, 3, 1);
  }

  const podsX = snapToGrid((w - pods.width) / 2, 'down');
  for (const { centre, row: podRow, members } of pods.pods) {
    for (const [index, key] of members.entries()) {
      const x = podsX + centre + (index % 2 === 0 ? -0.4 : 0.4);
      // Without leads the first pod has its middle at 1.85, and its desks stand at 1.2 and 2.5
      // from the back wall.
      const middle = podsStart + POD_DEPTH / 2 + POD_DEPTH * podRow - 0.15;
      // The first two members sit nearer to the back wall, and even indexes sit to the west.
      putDesk(key, x, middle + (index < 2 ? -0.65 : 0.65));
    }
  }

  // Measured from the door side, so extra depth asked for by the caller opens up behind this strip
  // and not in front of the door.
  const frontV = d - DOOR_STRIP - FRONT_STRIP;
  const middle = z(frontV + 1);
  const spots: Seat[] = [];
  if (hasCorner) {
    items.push(
      item('rugRectangle', 1.73, middle, 1, { s: 1 }),
      item('loungeSofa', 0.7, middle, 3, { s: 1.15 }),
      item('tableCoffee', 1.73, middle, 1),
      item('loungeSofa', 2.76, middle, 1, { s: 1.15 }),
    );
    for (const [x, facing] of [
      [0.7805, Math.PI / 2],
      [2.6795, -Math.PI / 2],
    ] as const) {
      // The seat that is nearer to the back wall comes first.
      for (const v of [-0.3, 0.3]) spots.push(sitSpot(x, z(frontV + 1 + v), facing, 0.184));
    }
  }

  const meetingX = w - 0.4 - meetingWidth;
  const meeting: Seat[] = [];
  for (let table = 0; table < tables; table += 1) {
    const x = meetingX + 0.88 + TABLE_WIDTH * table;
    items.push(item('table', x, middle, 0, { s: 1.45 }));
    for (const side of [-0.3, 0.3]) {
      for (const isNorth of [true, false]) {
        // Leaves only the inner loop, but the next side stops at once for the same reason. 5 seats
        // fill the first table and put one person at the second.
        if (meeting.length === meetingSeats) break;
        // North and south are the same in both rows here, because `middle` is already a `z`.
        const towards = isNorth ? -1 : 1;
        items.push(item('chair', x + side, middle + 0.5 * towards, isNorth ? 0 : 2, { s: 1.2 }));
        meeting.push(sitSpot(x + side, middle + 0.48 * towards, isNorth ? 0 : Math.PI, 0.17));
      }
    }
  }

  items.push(item('pottedPlant', 0.3, z(0.3)), item('pottedPlant', w - 0.3, z(0.3)));
  if (row === 0 && leads.length === 0) {
    // `nextItem` is read before `item` counts up, so the poster's variant follows from its own
    // number. Another item pushed earlier changes the picture.
    items.push(item('poster', 1.5, 0.02, 0, { v: nextItem() % 4 }), item('clock', w - 1.5, 0.02));
  }

  const podsEnd = podsStart + pods.depth;
  // Zones use `v`, not `z`. The walkway runs from the last block at the back to the door wall, 0.9
  // m to each side of the middle.
  const zones: Zone[] = [
    { x0: 0, x1: 0.6, v0: 0, v1: 0.6 },
    { x0: w - 0.6, x1: w, v0: 0, v1: 0.6 },
    ...(leads.length > 0 ? [{ x0: leadsX, x1: leadsX + leadsWidth, v0: 0, v1: 3 }] : []),
    ...(pods.depth > 0
      ? [{ x0: podsX, x1: podsX + pods.width, v0: podsStart - 0.5, v1: podsEnd }]
      : []),
    ...(hasCorner ? [{ x0: 0, x1: 3.1, v0: frontV, v1: d - DOOR_STRIP }] : []),
    ...(meetingSeats > 0 ? [{ x0: meetingX, x1: w, v0: frontV, v1: d - DOOR_STRIP }] : []),
    {
      ...{ x0: w / 2 - 0.9, x1: w / 2 + 0.9, v0: pods.depth > 0 ? podsEnd : leadsDepth, v1: d },
      isWalkway: true,
    },
  ];
  return {
    ...{ w, d, desks, meeting, spots },
    items: [...items, ...placeFurniture(zones, { w, d, row, seed })],
  };
}
