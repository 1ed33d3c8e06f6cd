import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type GitQueue, type GitResult, IPC } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';

type Work<T extends object> = (signal: AbortSignal) => Promise<GitResult<T>>;

interface Waiting {
  readonly labels: string[];
  last: Promise<unknown>;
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
export function createRepositoryQueue(core: Pick<HostCore, 'events' | 'desktop'>) {
  const { events } = core;
  const queues = new Map<string, Waiting>();

  function status(dirPath: string): GitQueue {
    const [current, ...queued] = queues.get(resolve(dirPath))?.labels ?? [];
    return { depth: queued.length + (current ? 1 : 0), ...(current && { current }), queued };
  }
  const announce = (projectPath: string) =>
    events.emit(IPC.git.queueChanged, { projectPath, ...status(projectPath) });

  /** `label` names the operation as users know it, beginning with git's word for it. */
  async function run<T extends object = object>(
    dirPath: string,
    label: string,
    work: Work<T>,
  ): Promise<GitResult<T>> {
    const key = resolve(dirPath);
    const queue: Waiting = queues.get(key) ?? { labels: [], last: Promise.resolve() };
    queues.set(key, queue);
    queue.labels.push(label);
    announce(dirPath);

    const answer = queue.last.then(async () => {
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
        recordFeedEvent(core, { kind: 'git-op', ...operation });
        return outcome;
      } finally {
        queue.running = undefined;
        queue.labels.shift();
        if (queue.labels.length === 0) queues.delete(key);
        announce(dirPath);
      }
    });
    queue.last = answer.catch(() => {}); // its own caller hears of it
    return answer;
  }

  return {
    run,
    status,
    /** Stops the operation that runs; those behind it go on. */
    cancel: (dirPath: string) => queues.get(resolve(dirPath))?.running?.abort(),
    cancelAll: () => {
      for (const { running } of queues.values()) running?.abort();
    },
  };
}
export type RepositoryQueue = ReturnType<typeof createRepositoryQueue>;
