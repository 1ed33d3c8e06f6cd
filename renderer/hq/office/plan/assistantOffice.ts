/*
 * Lays out a square office of 4.8 by 4.8 with one desk, a lounge corner and four more places to
 * sit.
 */
import { deskSeat, item, type RoomInterior, sitSpot } from './roomInterior';

export const ASSISTANT_DESK = 'assistant';
const SIZE = 4.8;

/**
 * Furniture and seats are listed separately and have to agree: the desk stands at 2.4, 1.15 in
 * both lists, as do the two chairs at 2.05 and 2.75. Whoever moves one must move the other.
 */
export const layoutAssistantOffice = (): RoomInterior => ({
  ...{ w: SIZE, d: SIZE },
  items: [
    item('rugRectangle', 2.4, 1.6, 0, { s: 1.15 }),
    item('workstation', 2.4, 1.15, 2),
    item('chair', 2.05, 2.05, 2, { s: 1.2 }),
    item('chair', 2.75, 2.05, 2, { s: 1.2 }),
    item('bookcaseOpenLow', 0.55, 0.25),
    item('bookcaseOpenLow', 1, 0.25),
    item('books', 0.55, 0.25, 0, { y: 0.4 }),
    item('plantSmall1', 1, 0.25, 0, { y: 0.4 }),
    item('lampRoundFloor', 4.35, 0.45),
    item('pottedPlant', 4.4, 1.5),
    item('loungeChair', 0.45, 3.55, 3),
    item('tableCoffee', 1.05, 3.55, 1),
    item('loungeChair', 1.65, 3.55, 1),
    item('pottedPlant', 4.3, 3.9, 0, { s: 1.3 }),
    item('poster', 2.4, 0.02, 0, { v: 2 }),
  ],
  desks: new Map([[ASSISTANT_DESK, deskSeat(2.4, 1.15, 2)]]),
  meeting: [],
  spots: [
    sitSpot(0.52, 3.55, Math.PI / 2),
    sitSpot(1.58, 3.55, -Math.PI / 2),
    sitSpot(2.05, 2.05, Math.PI, 0.17),
    sitSpot(2.75, 2.05, Math.PI, 0.17),
  ],
});
