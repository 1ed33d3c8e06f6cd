import { isDeepStrictEqual } from 'node:util';

type Fields = Readonly<Record<string, unknown>>;
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Grants, duties, folders and people are found by one of these. A list of texts is a set. */
function keyOf(item: unknown): unknown {
  return isRecord(item) ? (item.projectId ?? item.id ?? item.path) : item;
}

/**
 * Joins two changes of one record that were made side by side. What `mine` has changed since `base` wins, and
 * everything else stays as it is stored.
 */
export function mergeChange<Value>(base: unknown, mine: Value, stored: unknown): Value {
  return merge(base, mine, stored) as Value;
}

function merge(base: unknown, mine: unknown, stored: unknown): unknown {
  if (isDeepStrictEqual(mine, base)) return stored;
  if (isDeepStrictEqual(stored, base)) return mine;
  if (isRecord(mine) && isRecord(stored)) {
    const old = isRecord(base) ? base : {};
    const names = new Set([...Object.keys(stored), ...Object.keys(mine)]);
    const merged = [...names].map((name) => [name, merge(old[name], mine[name], stored[name])]);
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
  }
  if (Array.isArray(mine) && Array.isArray(stored)) {
    return mergeLists(Array.isArray(base) ? base : [], mine, stored);
  }
  return mine;
}

function mergeLists(
  base: readonly unknown[],
  mine: readonly unknown[],
  stored: readonly unknown[],
) {
  const find = (list: readonly unknown[], key: unknown) => list.find((item) => keyOf(item) === key);
  const kept = stored.flatMap((item) => {
    const key = keyOf(item);
    const own = find(mine, key);
    const old = find(base, key);
    if (own === undefined) return old === undefined ? [item] : [];
    return [merge(old, own, item)];
  });
  const added = mine.filter((item) => {
    const key = keyOf(item);
    return find(stored, key) === undefined && find(base, key) === undefined;
  });
  return [...kept, ...added];
}
