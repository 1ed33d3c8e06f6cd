/*
 * Lays out the lounge: a kitchen corner with a bar table in the north-west, and rows of seating
 * groups beside and south of it. The number of sitters decides which groups are needed, the width
 * of the room decides how they break into rows, and the number of rows gives the depth. Each group
 * then builds its items and seats around a centre point, and everything is collected in one
 * interior. Seats and furniture are separate lists of coordinates that have to agree.
 */
import {
  type FurnitureItem,
  item,
  type RoomInterior,
  type Seat,
  sitSpot,
  standSpot,
} from './roomInterior';

/**
 * Directions in which people look, as angles in radians: 0 is south, and a quarter turn more is
 * east.
 */
const SOUTH = 0;
const EAST = Math.PI / 2;
const NORTH = Math.PI;
const WEST = -Math.PI / 2;

interface SeatingGroup {
  readonly width: number;
  /**
   * `groupsFor` counts with this number without building the group, so it has to equal the length
   * of the `seats` that `build` returns.
   */
  readonly seats: number;
  /** From the group's west edge and the beginning of its row. */
  readonly centre: readonly [x: number, z: number];
  readonly build: (
    x: number,
    z: number,
  ) => {
    readonly items: readonly FurnitureItem[];
    readonly seats: readonly Seat[];
  };
}

/**
 * Passed to `sitSpot` for sofas and for chairs at a table. The lounge chairs leave that argument
 * out.
 */
const SOFA = 0.208;
const CHAIR = 0.17;
/** The widest of these decides the smallest lounge. */
export const LOUNGE_GROUPS = {
  sofas: {
    ...{ width: 3.3, seats: 5, centre: [1.55, 2.65] },
    // Each seat lies a little in front of the middle of its furniture: 0.091 on a sofa (-0.82
    // becomes -0.729) and 0.07 on a lounge chair (1.05 becomes 0.98). Move both together.
    build: (x, z) => ({
      items: [
        item('rugRectangle', x - 0.1, z, 0, { s: 1.25 }),
        item('tableCoffee', x, z),
        item('loungeSofa', x, z - 0.82, 0, { s: 1.3 }),
        item('loungeSofa', x - 1.18, z + 0.12, 3, { s: 1.3 }),
        item('loungeChair', x + 1.05, z + 0.05, 1),
        item('televisionModern', x, z + 1.05, 2),
        item('lampRoundFloor', x - 1.25, z - 0.85),
      ],
      seats: [
        sitSpot(x - 0.36, z - 0.729, SOUTH, SOFA),
        sitSpot(x + 0.36, z - 0.729, SOUTH, SOFA),
        sitSpot(x - 1.089, z - 0.24, EAST, SOFA),
        sitSpot(x - 1.089, z + 0.48, EAST, SOFA),
        sitSpot(x + 0.98, z + 0.05, WEST),
      ],
    }),
  },
  table: {
    ...{ width: 2.4, seats: 4, centre: [1.2, 2.65] },
    // Here each seat has exactly the position of its chair, so the four pairs must stay equal.
    build: (x, z) => ({
      items: [
        item('rugRound', x, z, 0, { s: 1.1 }),
        item('tableRound', x, z, 0, { s: 1.1 }),
        item('chair', x, z - 0.6, 0, { s: 1.3 }),
        item('chair', x, z + 0.6, 2, { s: 1.3 }),
        item('chair', x - 0.55, z, 3, { s: 1.3 }),
        item('chair', x + 0.55, z, 1, { s: 1.3 }),
        item('lampSquareFloor', x + 0.95, z - 1),
      ],
      seats: [
        sitSpot(x, z - 0.6, SOUTH, CHAIR),
        sitSpot(x, z + 0.6, NORTH, CHAIR),
        sitSpot(x - 0.55, z, EAST, CHAIR),
        sitSpot(x + 0.55, z, WEST, CHAIR),
      ],
    }),
  },
  books: {
    ...{ width: 2.5, seats: 2, centre: [1.1, 2.75] },
    build: (x, z) => ({
      items: [
        item('rugSquare', x, z, 0, { s: 1.1 }),
        ...[-0.42, 0.02, 0.46].map((at) => item('bookcaseOpenLow', x + at, z - 0.85)),
        item('books', x - 0.42, z - 0.82, 0, { y: 0.4 }),
        item('plantSmall1', x + 0.46, z - 0.85, 0, { y: 0.4 }),
        item('loungeChair', x - 0.66, z + 0.12, 3),
        item('loungeChair', x + 0.66, z + 0.12, 1),
        item('lampRoundFloor', x, z + 0.62),
      ],
      seats: [sitSpot(x - 0.59, z + 0.12, EAST), sitSpot(x + 0.59, z + 0.12, WEST)],
    }),
  },
  screen: {
    ...{ width: 3.3, seats: 4, centre: [1.65, 2.65] },
    build: (x, z) => ({
      items: [
        item('rugRounded', x, z + 0.1, 1, { s: 1.4 }),
        item('cabinetTelevision', x, z + 1.1, 2),
        item('televisionModern', x, z + 1.1, 2, { y: 0.38 }),
        item('speaker', x - 0.72, z + 1.1, 2),
        item('speaker', x + 0.72, z + 1.1, 2),
        item('loungeSofa', x, z - 0.75, 0, { s: 1.3 }),
        item('pillowBlue', x - 0.3, z - 0.82, 0, { y: 0.25 }),
        item('tableCoffeeGlass', x, z + 0.15),
        item('loungeChair', x - 1.2, z - 0.4),
        item('loungeChair', x + 1.2, z - 0.4),
      ],
      seats: [
        sitSpot(x - 0.36, z - 0.659, SOUTH, SOFA),
        sitSpot(x + 0.36, z - 0.659, SOUTH, SOFA),
        sitSpot(x - 1.2, z - 0.33, SOUTH),
        sitSpot(x + 1.2, z - 0.33, SOUTH),
      ],
    }),
  },
} as const satisfies Record<string, SeatingGroup>;

const { sofas, table, books, screen } = LOUNGE_GROUPS;
const FIRST_GROUPS: readonly SeatingGroup[] = [screen, table, sofas];
const FURTHER_GROUPS = [books, table, sofas, books, table, sofas, table, sofas, books, table];
const FREE_SEATS = 4;

/**
 * Starts with 13 seats and adds groups until at most four sitters are left over. With 17 sitters
 * nothing is added; with 18 the first further group brings two seats, and 15 + 4 is enough. The
 * list of further groups starts again when it runs out.
 */
function groupsFor(sitters: number): readonly SeatingGroup[] {
  const groups = [...FIRST_GROUPS];
  let seats = groups.reduce((sum, group) => sum + group.seats, 0);
  for (let index = 0; seats + FREE_SEATS < sitters; index += 1) {
    const group = FURTHER_GROUPS[index % FURTHER_GROUPS.length] ?? table;
    groups.push(group);
    seats += group.seats;
  }
  return groups;
}

interface GroupRow {
  readonly start: number;
  readonly groups: SeatingGroup[];
  width: number;
}
const ROW_DEPTH = 4.5;
/** Clear of the kitchen. */
const FIRST_START = 2.2;

/**
 * Breaks the groups into rows like words into lines, keeping their order. For a lounge 6.6 wide
 * `end` is 6.3: the screen group reaches 5.5, the table would reach 7.9 and opens a second row,
 * and the sofas still fit there, up to 6.0.
 */
function inRows(groups: readonly SeatingGroup[], end: number): readonly GroupRow[] {
  const rows: GroupRow[] = [{ start: FIRST_START, groups: [], width: 0 }];
  for (const group of groups) {
    let row = rows.at(-1);
    // A row without groups takes the next one even if it is too wide, so no row stays empty and
    // the loop always moves on.
    if (!row || (row.groups.length > 0 && row.start + row.width + group.width > end)) {
      row = { start: 0.3, groups: [], width: 0 };
      rows.push(row);
    }
    row.groups.push(group);
    row.width += group.width;
  }
  return rows;
}

/** Where everyone without a project sits. It lies south of the first corridor and is open towards it. */
export function layoutLounge(sitters: number, w: number): RoomInterior {
  const items = [
    item('kitchenFridgeSmall', 0.27, 0.5, 3),
    item('kitchenBar', 0.22, 1, 3),
    item('kitchenBar', 0.22, 1.43, 3),
    item('kitchenBarEnd', 0.22, 1.7, 3),
    item('kitchenCoffeeMachine', 0.22, 1, 3, { y: 0.42 }),
    item('kitchenMicrowave', 0.22, 1.43, 3, { y: 0.42 }),
    item('tableRound', 1.1, 3.25, 0, { s: 1.15 }),
  ];
  // Four places 0.62 from the middle of the bar table. The stools are made from these same spots,
  // so both stay in step.
  const stools = [
    sitSpot(0.48, 3.25, EAST, 0.36),
    sitSpot(1.72, 3.25, WEST, 0.36),
    sitSpot(1.1, 2.63, SOUTH, 0.36),
    sitSpot(1.1, 3.87, NORTH, 0.36),
  ];
  items.push(...stools.map(({ x, z }) => item('stoolBar', x, z)));

  const seats: Seat[] = [];
  const rows = inRows(groupsFor(sitters), w - 0.3);
  for (const [index, { start, groups, width }] of rows.entries()) {
    // The free width is shared out before, between and after the groups, with at most 1.4 for each
    // gap. In a lounge 9.6 wide, the first row holds 5.7 of groups: (9.3 - 2.2 - 5.7) / 3 is about
    // 0.47. A row that is too full gets 0 instead of a negative gap.
    const gap = Math.min(1.4, Math.max(0, (w - 0.3 - start - width) / (groups.length + 1)));
    let x = start + gap;
    for (const [position, group] of groups.entries()) {
      // `x` is already the west edge of this group, so half a gap back is the middle between it
      // and the one before.
      if (index === 0 && position > 0) items.push(item('pottedPlant', x - gap / 2, 0.4));
      const [centreX, centreZ] = group.centre;
      const built = group.build(x + centreX, ROW_DEPTH * index + centreZ);
      items.push(...built.items);
      seats.push(...built.seats);
      x += group.width + gap;
    }
  }
  const d = ROW_DEPTH * rows.length;
  items.push(item('pottedPlant', 0.3, d - 0.3), item('pottedPlant', w - 0.3, d - 0.3));
  const inKitchen = [standSpot(0.85, 1, WEST), standSpot(0.9, 1.55, WEST - 0.5)];
  return {
    ...{ w, d, items, desks: new Map(), meeting: [] },
    spots: [...seats, ...stools, ...inKitchen],
  };
}
