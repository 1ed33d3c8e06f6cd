/** First names that are suggested for new staff, in this order. */
export const STAFF_NAMES = [
  ...['Leo', 'Ava', 'Max', 'Zoe', 'Sam', 'Ella', 'Ben', 'Nora', 'Eli', 'Lily'],
  ...['Jack', 'Emma', 'Noah', 'Ruby', 'Finn', 'Lucy', 'Owen', 'Anna', 'Theo', 'Sara'],
  ...['Luke', 'Maya', 'Adam', 'Lena', 'Tom', 'Eva', 'Dan', 'Amy', 'Alex', 'Nina'],
  ...['Oscar', 'Iris', 'Hugo', 'Rosa', 'Milo', 'Lara', 'Nick', 'Tina', 'Ryan', 'Kate'],
] as const;

/** Names with the same key look the same to a reader: "Zoë" and "ZOE", "Işık" and "isik". */
export const nameKey = (name: string) =>
  name
    .toLowerCase()
    .replaceAll('ı', 'i') // The normalisation keeps the dotless i.
    .normalize('NFKD')
    .replace(/[^a-z0-9]/g, '');

const firstNameKey = (name: string) => nameKey(name.trim().split(/\s+/)[0] ?? '');

/** Agents are addressed by their first names, so each must be unique. */
export function nameTaken(name: string, taken: readonly string[]): boolean {
  const key = firstNameKey(name);
  return key !== '' && taken.some((other) => firstNameKey(other) === key);
}

/** Suggests an unused first name. `after` is the current suggestion, so that each call answers the next one. */
export function suggestName(taken: readonly string[], after?: string): string {
  const shown = after === undefined ? '' : nameKey(after);
  const start = STAFF_NAMES.findIndex((name) => nameKey(name) === shown) + 1;
  const inOrder = [...STAFF_NAMES.slice(start), ...STAFF_NAMES.slice(0, start)];
  const free = inOrder.find((name) => !nameTaken(name, taken));
  if (free) return free;

  let number = 2;
  while (nameTaken(`${STAFF_NAMES[0]}${number}`, taken)) number += 1;
  return `${STAFF_NAMES[0]}${number}`;
}
