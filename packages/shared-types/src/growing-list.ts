/**
 * A list that is shared by several owners and grows at its end. Each owner sees its own range, and adding an item takes
 * the same time however long the list is.
 */
export interface GrowingList<Item> {
  readonly shared: Item[];
  readonly from: number;
  readonly to: number;
  /** The range as an array, created when it is first needed. */
  asArray?: readonly Item[];
}

export function growingList<Item>(items: readonly Item[]): GrowingList<Item> {
  // The array belongs to someone else, so `grow` copies it before it adds anything.
  return { shared: items as Item[], from: 0, to: items.length, asArray: items };
}

/** When the range has more than `most` items, it no longer includes the oldest ones. */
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

export const countOf = ({ from, to }: GrowingList<unknown>): number => to - from;
export const lastOf = <Item>({ shared, from, to }: GrowingList<Item>): Item | undefined =>
  to > from ? shared[to - 1] : undefined;
