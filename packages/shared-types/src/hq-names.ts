/** First names offered for new staff, in this order. */
export const STAFF_NAMES = [
  ...['Leo', 'Ava', 'Max', 'Zoe', 'Sam', 'Ella', 'Ben', 'Nora', 'Eli', 'Lily'],
  ...['Jack', 'Emma', 'Noah', 'Ruby', 'Finn', 'Lucy', 'Owen', 'Anna', 'Theo', 'Sara'],
  ...['Luke', 'Maya', 'Adam', 'Lena', 'Tom', 'Eva', 'Dan', 'Amy', 'Alex', 'Nina'],
  ...['Oscar', 'Iris', 'Hugo', 'Rosa', 'Milo', 'Lara', 'Nick', 'Tina', 'Ryan', 'Kate'],
] as const;

/** Two names with one key read as the same name: "Zoë" and "ZOE", "Işık" and "isik". */
export const nameKey = (name: string) =>
  name
    .toLowerCase()
    .replaceAll('ı', 'i') // decomposition leaves the dotless i as it is
    .normalize('NFKD')
    .replace(/[^a-z0-9]/g, '');

const firstNameKey = (name: string) => nameKey(name.trim().split(/\s+/)[0] ?? '');

/** People are called by their first names, so no two agents may share one. */
export function nameTaken(name: string, taken: readonly string[]): boolean {
  const key = firstNameKey(name);
  return key !== '' && taken.some((other) => firstNameKey(other) === key);
}

/** A free first name; `after` is the one shown now, so that asking again gives the next. */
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
