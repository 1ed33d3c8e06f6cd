import type { ChatMessageRecord } from './chatMessage';
import { storedForm } from './storedMessages';

type Messages = readonly ChatMessageRecord[];

const isSame = (one: ChatMessageRecord, other: ChatMessageRecord | undefined): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other);

/** The messages that only one side has, by the shared message before them. */
function ownRuns(thread: Messages, isShared: (id: string) => boolean) {
  const runs = new Map<string, ChatMessageRecord[]>();
  let anchor = '';
  for (const message of thread) {
    if (isShared(message.id)) anchor = message.id;
    else runs.set(anchor, [...(runs.get(anchor) ?? []), message]);
  }
  return runs;
}

/**
 * Joins the stored threads of two windows. `base` is what this window had stored last. A message stays until one that was
 * sent in its place names it.
 */
export function joinThreads(base: Messages, ours: Messages, theirs: Messages): Messages {
  const replaced = new Set([...ours, ...theirs].flatMap(({ replaces = [] }) => replaces));
  const known = new Map(base.map((message) => [message.id, message]));
  const mine = new Map(ours.map((message) => [message.id, message]));
  const shared = new Set(theirs.flatMap(({ id }) => (mine.has(id) ? [id] : [])));

  function pick(their: ChatMessageRecord): ChatMessageRecord {
    const our = mine.get(their.id);
    if (!our || our === their) return their;
    // A change that was kept stays kept.
    if (Boolean(our.appliedChange) !== Boolean(their.appliedChange))
      return our.appliedChange ? our : their;
    const isTheirsNew = !isSame(their, known.get(their.id)) && isSame(our, known.get(our.id));
    return isTheirsNew && !isSame(our, their) ? their : our;
  }
  const ourRuns = ownRuns(ours, (id) => shared.has(id));
  const theirRuns = ownRuns(theirs, (id) => shared.has(id));
  const sharedInOrder = theirs.filter(({ id }) => shared.has(id)).map(pick);
  const after = (anchor: string) =>
    [theirRuns.get(anchor) ?? [], ourRuns.get(anchor) ?? []]
      .toSorted(([one], [other]) => (one?.createdAt ?? 0) - (other?.createdAt ?? 0))
      .flat();
  const joined = [
    ...after(''),
    ...sharedInOrder.flatMap((message) => [message, ...after(message.id)]),
  ].filter(({ id }) => !replaced.has(id));
  const isUnchanged =
    joined.length === ours.length && joined.every((message, index) => message === ours[index]);
  return isUnchanged ? ours : joined;
}

/** The thread of a view, joined with the stored one of another window. Replies that are being written stay ours. */
export function joinStored(
  ours: Messages,
  before: Messages,
  now: Messages,
  liveRequests: { readonly has: (requestId: string) => boolean },
): Messages {
  const stored = ours.map(storedForm);
  const byStored = new Map(stored.map((form, index) => [form, ours[index] ?? form]));
  const live = new Map(
    stored.flatMap((form) =>
      liveRequests.has(form.requestId ?? '') ? [[form.id, form] as const] : [],
    ),
  );
  const joined = joinThreads(
    before,
    stored,
    now.map((message) => live.get(message.id) ?? message),
  );
  return joined === stored ? ours : joined.map((message) => byStored.get(message) ?? message);
}
