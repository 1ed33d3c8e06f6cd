import type {
  LearnState,
  MemoryActivity,
  MemoryGraph,
  MemoryMaintenance,
  NoteSummary,
  NoteType,
  Stop,
} from '@brenvik/shared-types';
import { useEffect } from 'react';
import { bridge } from '../app/bridge';
import { createStore, useStore } from '../app/store';

/** What the side column shows. */
export type Selection =
  | { readonly kind: 'note'; readonly slug: string }
  | { readonly kind: 'group'; readonly type: NoteType }
  | { readonly kind: 'project' };

export interface ProjectMemory {
  readonly notes: readonly NoteSummary[];
  readonly graph: MemoryGraph;
  readonly activity: readonly MemoryActivity[];
  readonly maintenance: MemoryMaintenance;
  readonly archived: readonly { readonly slug: string; readonly title: string }[];
  /** The first reading has ended, well or not. */
  readonly isLoaded: boolean;
  /** Another number after each change of the vault. */
  readonly revision: number;
  readonly learning: {
    readonly isRunning: boolean;
    readonly step?: string;
    readonly error?: string;
  };
  readonly selection: Selection | undefined;
}

const EMPTY: ProjectMemory = {
  notes: [],
  graph: { nodes: [], edges: [] },
  activity: [],
  maintenance: { suggestions: [], running: false },
  archived: [],
  isLoaded: false,
  revision: 0,
  learning: { isRunning: false },
  selection: undefined,
};

/** The notes of a project as the screen and its list in the sidebar share them. They follow the vault while they are shown. */
function createProjectMemory(projectPath: string) {
  const store = createStore<ProjectMemory>(EMPTY, connect);
  const change = (patch: Partial<ProjectMemory>) => store.set({ ...store.snapshot(), ...patch });

  /** A part that cannot be read keeps what was known. One that is as before stays the same object, so that the graph stands still. */
  async function read<Part extends keyof ProjectMemory>(
    part: Part,
    answer: Promise<ProjectMemory[Part]> | undefined,
  ): Promise<void> {
    const value = await answer?.catch(() => undefined);
    if (value && JSON.stringify(value) !== JSON.stringify(store.snapshot()[part]))
      change({ [part]: value });
  }
  let viewers = 0;
  let isLoading = false;
  let isOutdated = false;
  /** Changes that come while the notes are read lead to one more reading. */
  async function load(): Promise<void> {
    isOutdated = true;
    if (isLoading) return;
    isLoading = true;
    while (isOutdated) {
      isOutdated = false;
      const { memory } = bridge;
      await Promise.all([
        read('notes', memory?.list?.(projectPath)),
        read('graph', memory?.graph?.(projectPath)),
        read('activity', memory?.activity?.(projectPath)),
        read('maintenance', memory?.maintenance?.(projectPath)),
        read('archived', memory?.archived?.(projectPath)),
      ]);
      change({ isLoaded: true, revision: store.snapshot().revision + 1 });
    }
    isLoading = false;
  }
  function hearLearning({ projectPath: path, state, detail, error }: LearnState): void {
    if (path !== projectPath) return;
    if (state === 'error')
      change({ learning: { isRunning: false, error: error || 'Learning failed' } });
    else if (state === 'done') change({ learning: { isRunning: false } });
    else change({ learning: { isRunning: true, ...(detail && { step: detail }) } });
  }
  async function connect(): Promise<void> {
    const { memory } = bridge;
    memory?.onChanged?.((path) => {
      if (path !== projectPath) return;
      // Agents write notes all day. Nobody has to read them meanwhile.
      if (viewers > 0) void load();
      else isOutdated = true;
    });
    memory?.onLearnState?.(hearLearning);
    const status = memory?.learnStatus?.(projectPath).catch(() => undefined);
    await load();
    if ((await status)?.running) change({ learning: { isRunning: true } });
  }

  return {
    store,
    /** To be called by each part that shows the notes. */
    show(): Stop {
      viewers += 1;
      if (isOutdated && !isLoading) void load();
      return () => {
        viewers -= 1;
      };
    },
    select: (selection: Selection | undefined) => change({ selection }),
    async learn(): Promise<void> {
      change({ learning: { isRunning: true } });
      const answer = await bridge.memory?.learn?.(projectPath).catch(() => undefined);
      if (answer?.success) return;
      change({ learning: { isRunning: false, error: answer?.error || 'Learning failed' } });
    },
    reset(): void {
      change({ selection: undefined });
      void bridge.memory?.reset?.(projectPath).catch(() => undefined);
    },
  };
}

const known = new Map<string, ReturnType<typeof createProjectMemory>>();
export function memoryOf(projectPath: string) {
  const memory = known.get(projectPath) ?? createProjectMemory(projectPath);
  known.set(projectPath, memory);
  return memory;
}

export function useProjectMemory(projectPath: string): ProjectMemory {
  const memory = memoryOf(projectPath);
  useEffect(() => memory.show(), [memory]);
  return useStore(memory.store);
}

/** The agents that have written or read notes, and which notes each of them has met. */
export function agentsOf({ graph, activity }: Pick<ProjectMemory, 'graph' | 'activity'>) {
  const known = new Map<string, Set<string>>();
  for (const { agent, noteSlug } of activity)
    known.set(agent, (known.get(agent) ?? new Set()).add(noteSlug));
  const ids = new Set([...graph.nodes.map(({ sourceAgent }) => sourceAgent), ...known.keys()]);
  ids.delete('unknown');
  return { agents: [...ids].sort(), knownBy: known };
}

export const byAge = (notes: readonly NoteSummary[]) =>
  notes.toSorted((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1));
