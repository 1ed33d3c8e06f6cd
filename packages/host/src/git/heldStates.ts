import type { HostEvents } from '@brenvik/host-core';
import { type GitResult, type GitState, IPC } from '@brenvik/shared-types';

/** Of a folder that no client watches, nobody tells what changed. */
const FRESH_MS = 5000;

const CHANGES: readonly string[] = [
  IPC.watcher.filesChanged,
  IPC.git.stateChanged,
  IPC.git.opCompleted,
];

type Part = 'status' | 'branches';
interface Look<P extends Part = Part> {
  readonly at: number;
  readonly version: number;
  readonly seen: Pick<GitState, P>;
}
type Looks = { readonly [P in Part]: Map<string, Look<P>> };

/** What the last looks at a repository saw, for whoever asks next. It goes as soon as a change is told. */
export function createHeldStates(events: HostEvents) {
  const looks: Looks = { status: new Map(), branches: new Map() };
  const changes = new Map<string, number>();
  // Pages outlive the host: the versions of this one follow those of the one before.
  let version = Date.now();

  const stop = events.subscribe(({ channel, args: [subject] }) => {
    if (!CHANGES.includes(channel)) return;
    const { projectPath = String(subject) } = subject as { readonly projectPath?: string };
    changes.set(projectPath, (changes.get(projectPath) ?? 0) + 1);
    looks.status.delete(projectPath);
    looks.branches.delete(projectPath);
  });

  async function keep<P extends Part>(
    part: P,
    dirPath: string,
    look: (dirPath: string) => Promise<GitResult<Pick<GitState, P>>>,
  ): Promise<GitResult<Pick<GitState, P>>> {
    const before = changes.get(dirPath);
    const answer = await look(dirPath);
    const held: Map<string, Look<P>> = looks[part];
    for (const [path, { at }] of held) if (Date.now() - at >= FRESH_MS) held.delete(path);
    // What changed while git looked may be missing in what it saw.
    if (answer.success && changes.get(dirPath) === before) {
      version += 1;
      held.set(dirPath, { at: Date.now(), version, seen: answer });
    }
    return answer;
  }

  function get(projectPath: string): GitState | null {
    const [status, branches] = [looks.status.get(projectPath), looks.branches.get(projectPath)];
    if (!status || !branches) return null;
    if (Date.now() - Math.min(status.at, branches.at) >= FRESH_MS) return null;
    return {
      version: Math.max(status.version, branches.version),
      projectPath,
      status: status.seen.status,
      branches: branches.seen.branches,
    };
  }
  return { keep, get, stop };
}
