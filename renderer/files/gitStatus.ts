import { bridge } from '../app/bridge';

type StatusAnswer = Awaited<ReturnType<NonNullable<typeof bridge.git>['status']>>;

interface StatusRead {
  /** Null, when the call itself failed. */
  readonly answer: Promise<StatusAnswer | null>;
  /** Unset while it runs. */
  endedAt?: number;
  /** The read that begins when this one has ended. */
  next?: StatusRead['answer'];
}

/** Just under the shortest time after which a view asks again. */
const SHARED_MS = 4500;

const reads = new Map<string, StatusRead>();
const latest = new Map<string, StatusAnswer>();

/** What git last said: a view that opens has something to show while it asks. */
export const latestGitStatus = (repository: string) => latest.get(repository);

function read(repository: string): StatusRead['answer'] {
  const answer = Promise.resolve(bridge.git?.status(repository) ?? null).catch(() => null);
  const started: StatusRead = { answer };
  reads.set(repository, started);
  void answer.then((status) => {
    started.endedAt = performance.now();
    if (status) latest.set(repository, status);
  });
  return answer;
}

/**
 * The status of a repository. However many views ask, git runs once in a few seconds, and again after a change of its
 * files. `fresh` is for a view that has just changed something itself: no read that began before that will do.
 */
export function getGitStatusCached(
  repository: string,
  { fresh = false } = {},
): StatusRead['answer'] {
  const known = reads.get(repository);
  if (!known) return read(repository);
  if (known.endedAt === undefined) {
    if (!fresh) return known.answer;
    known.next ??= known.answer.then(() => read(repository));
    return known.next;
  }
  const isShared = !fresh && performance.now() - known.endedAt < SHARED_MS;
  return isShared ? known.answer : read(repository);
}

// Listens before any view does, so that a view which reads after the same report gets the new status.
bridge.watcher?.onFilesChanged?.((folder) => reads.delete(folder));
