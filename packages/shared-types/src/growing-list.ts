/**
 * A list that many holders share while it grows at its end: each sees its own stretch of it, and a
 * new item costs the same however long the list is.
 */
export interface GrowingList<Item> {
  readonly shared: Item[];
  readonly from: number;
  readonly to: number;
  /** The stretch as a list of its own, made when somebody first asks for it. */
  asArray?: readonly Item[];
}

export function growingList<Item>(items: readonly Item[]): GrowingList<Item> {
  // Someone else's list: `grow` copies it before it adds anything.
  return { shared: items as Item[], from: 0, to: items.length, asArray: items };
}

/** Beyond `most` items the oldest ones fall out of sight. */
export function grow<Item>(
  list: GrowingList<Item>,
  item: Item,
  most = Number.MAX_SAFE_INTEGER,
): GrowingList<Item> {
  let { shared, from } = list;
  const isNewest = shared.length === list.to && shared !== list.asArray;
  if (!isNewest || from > most) {
    shared = shared.slice(from, list.to);
    from = 0;
  }
  shared.push(item);
  const to = shared.length;
  return { shared, from: Math.max(from, to - most), to, asArray: undefined };
}

export function itemsOf<Item>(list: GrowingList<Item>): readonly Item[] {
  list.asArray ??= list.shared.slice(list.from, list.to);
  return list.asArray;
}
