/** The people who are picked for one action, and where a range begins. */
interface RailPicks {
  readonly ids: readonly string[];
  readonly anchor?: string;
}
export const NOBODY: RailPicks = { ids: [] };

interface Click {
  readonly shiftKey: boolean;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
}

/**
 * The picks after a click on a person: Shift picks a range, Command or Control one more. `opened` is the person whose
 * window is in front. A plain click is not `handled`: it opens the person.
 */
export function pickPerson(
  { ids, anchor }: RailPicks,
  clicked: string,
  { shiftKey, metaKey, ctrlKey }: Click,
  order: readonly string[],
  opened: string | undefined,
): { readonly picks: RailPicks; readonly handled: boolean } {
  const start = opened && order.includes(opened) ? opened : undefined;
  if (shiftKey) {
    const origin = anchor && order.includes(anchor) ? anchor : start;
    const ends = [order.indexOf(origin ?? clicked), order.indexOf(clicked)];
    const range = order.slice(Math.min(...ends), Math.max(...ends) + 1);
    return { picks: { ids: range, anchor }, handled: true };
  }
  if (metaKey || ctrlKey) {
    const before = ids.length > 0 || !start ? ids : [start];
    const after = before.includes(clicked)
      ? before.filter((id) => id !== clicked)
      : [...before, clicked];
    return { picks: { ids: after, anchor: clicked }, handled: true };
  }
  return { picks: { ids: [], anchor: clicked }, handled: false };
}
