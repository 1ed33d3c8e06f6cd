import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createTurns, type GitQueue, type GitResult, IPC } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { findRepository, type Repository } from './repository';
import { changeGit, type GitLimits, outcomeOf, refuseOptions } from './runGit';

type Work<T extends object> = (signal: AbortSignal) => Promise<GitResult<T>>;

interface Waiting {
  /** What runs and what waits, each with the folder under which it was asked for. */
  readonly operations: { readonly label: string; readonly folder: string }[];
  readonly inTurn: ReturnType<typeof createTurns>;
  running?: AbortController;
}

const LOCK_TRIES = 5;
const LOCK_WAIT_MS = 300;

/** A terminal or an agent may hold git's own lock for a moment. */
async function tryThroughLocks<T extends object>(work: Work<T>, signal: AbortSignal) {
  for (let tries = 1; ; tries += 1) {
    const answer = await work(signal);
    const isLocked = !answer.success && answer.errorCode === 'STALE_LOCK';
    if (!isLocked || tries === LOCK_TRIES || signal.aborted) return answer;
    await wait(LOCK_WAIT_MS);
  }
}

/** What changes a repository happens one after the other; looking at it never waits. */
function createRepositoryQueue(core: Pick<HostCore, 'events' | 'desktop'>) {
  const { events } = core;
  /** By the repository's own folder: two windows may know it under two names. */
  const queues = new Map<string, Waiting>();

  async function keyOf(dirPath: string): Promise<string> {
    const found = await findRepository(dirPath);
    return found.success ? found.repository.gitDir : resolve(dirPath);
  }
  /** A clone began when there was no repository to name it by. */
  async function queueOf(dirPath: string): Promise<Waiting | undefined> {
    const asked = [...queues.values()].find(({ operations }) =>
      operations.some(({ folder }) => folder === dirPath),
    );
    return asked ?? queues.get(await keyOf(dirPath));
  }
  const statusOf = (queue: Waiting | undefined): GitQueue => {
    const [current, ...queued] = queue?.operations.map(({ label }) => label) ?? [];
    return { depth: queued.length + (current ? 1 : 0), ...(current && { current }), queued };
  };
  function announce(queue: Waiting, dirPath: string) {
    const folders = new Set([dirPath, ...queue.operations.map(({ folder }) => folder)]);
    for (const projectPath of folders) {
      events.emit(IPC.git.queueChanged, { projectPath, ...statusOf(queue) });
    }
  }

  /** `label` names the operation as users know it, beginning with git's word for it. */
  async function run<T extends object = object>(
    dirPath: string,
    label: string,
    work: Work<T>,
  ): Promise<GitResult<T>> {
    const key = await keyOf(dirPath);
    const queue: Waiting = queues.get(key) ?? { operations: [], inTurn: createTurns() };
    queues.set(key, queue);
    queue.operations.push({ label, folder: dirPath });
    announce(queue, dirPath);

    return queue.inTurn(async () => {
      const startedAt = Date.now();
      queue.running = new AbortController();
      try {
        const outcome = await tryThroughLocks(work, queue.running.signal);
        const errorCode = outcome.success ? undefined : outcome.errorCode;
        const operation = {
          projectPath: dirPath,
          label,
          success: outcome.success,
          durationMs: Date.now() - startedAt,
          ...(errorCode && { errorCode }),
        };
        events.emit(IPC.git.opCompleted, operation);
        // Other windows follow at once. Also a failure may have changed something.
        events.emit(IPC.watcher.filesChanged, dirPath);
        recordFeedEvent(core, { kind: 'git-op', ...operation });
        return outcome;
      } finally {
        queue.running = undefined;
        queue.operations.shift();
        if (queue.operations.length === 0) queues.delete(key);
        announce(queue, dirPath);
      }
    });
  }

  /** Changes a repository that is there. */
  const change = <T extends object = object>(
    dirPath: string,
    label: string,
    work: (repository: Repository, signal: AbortSignal) => Promise<GitResult<T>>,
  ): Promise<GitResult<T>> =>
    run(dirPath, label, async (signal) => {
      const found = await findRepository(dirPath);
      return found.success ? work(found.repository, signal) : found;
    });

  /** One git command; `names` are those of its arguments that come from outside. */
  async function command(
    dirPath: string,
    names: readonly (string | undefined)[],
    args: readonly string[],
    limits?: GitLimits,
  ): Promise<GitResult> {
    const refused = refuseOptions(...names);
    if (refused) return refused;
    return change(dirPath, args[0] ?? '', async ({ root }) =>
      outcomeOf(await changeGit(root, args, limits)),
    );
  }

  return {
    run,
    change,
    command,
    status: async (dirPath: string) => statusOf(await queueOf(dirPath)),
    /** Stops the operation that runs; those behind it go on. */
    cancel: async (dirPath: string) => (await queueOf(dirPath))?.running?.abort(),
    cancelAll: () => {
      for (const { running } of queues.values()) running?.abort();
    },
  };
}
export type RepositoryQueue = ReturnType<typeof createRepositoryQueue>;

const queues = new WeakMap<HostCore['events'], RepositoryQueue>();

/** The one queue of a host, for all of its services. */
export function repositoryQueueOf(core: Pick<HostCore, 'events' | 'desktop'>): RepositoryQueue {
  const queue = queues.get(core.events) ?? createRepositoryQueue(core);
  queues.set(core.events, queue);
  return queue;
}
