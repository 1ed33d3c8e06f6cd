import type { SavedProject } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types/result';
import { useEffect, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { showToast } from '../../app/controls/Toasts';
import {
  changeProjectList,
  type ProjectList,
  projectAt,
  withProject,
} from '../../app/savedProjects';
import { type CloneAnswers, type CloneOutcome, cloneProject } from './cloneProject';
import { reconcileProjectIds } from './reconcileProjectIds';

type Phase = 'loading' | 'ready' | 'failed';

const NOTHING: ProjectList = { projects: [], activePath: null };

interface Seen {
  readonly openPaths: ReadonlySet<string>;
  readonly lastAccessed: Readonly<Record<string, number>>;
}

/** The saved projects and all that can be done with the list. */
export function useProjects() {
  const [phase, setPhase] = useState<Phase>('loading');
  const [attempt, setAttempt] = useState(0);
  const [list, setList] = useState(NOTHING);
  const [seen, setSeen] = useState<Seen>({ openPaths: new Set(), lastAccessed: {} });
  const [isPicking, setPicking] = useState(false);
  const [isCloning, setCloning] = useState(false);
  const latestChange = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads again
  useEffect(() => {
    const visit = new AbortController();
    async function load() {
      const state = await bridge.state.load();
      if (visit.signal.aborted) return;
      setList({ projects: state.savedProjects ?? [], activePath: state.activeProjectPath ?? null });
      setSeen({
        openPaths: new Set((state.openProjects ?? []).map((open) => open.projectPath)),
        lastAccessed: state.lastAccessed ?? {},
      });
      setPhase('ready');
    }
    async function followMoves() {
      const before = latestChange.current;
      const followed = await changeProjectList(async (stored) => {
        const { projects, moved, changed } = await reconcileProjectIds(stored.projects);
        if (!changed) return stored;
        const { activePath } = stored;
        return { projects, activePath: (activePath && moved.get(activePath)) || activePath };
      });
      if (!visit.signal.aborted && before === latestChange.current) setList(followed);
    }
    load().then(
      // What could not be followed to its new folder is shown where it was, and tried again the next time.
      () => followMoves().catch(() => undefined),
      () => !visit.signal.aborted && setPhase('failed'),
    );
    return () => visit.abort();
  }, [attempt]);

  /** Shown at once, then as it was stored. What could not be stored goes back. */
  async function change(step: (now: ProjectList) => ProjectList): Promise<void> {
    latestChange.current += 1;
    const own = latestChange.current;
    setList(step);
    try {
      const stored = await changeProjectList(step);
      if (own === latestChange.current) setList(stored);
    } catch (error) {
      if (own === latestChange.current) setList(list);
      showToast({ tone: 'danger', text: messageOf(error) });
    }
  }

  /** On the list, and the active one; an entry that was there stays as it is. */
  async function keep(project: SavedProject): Promise<SavedProject> {
    await change(({ projects }) => ({
      projects: withProject(projects, project),
      activePath: project.path,
    }));
    return list.projects.find(({ path }) => path === project.path) ?? project;
  }

  async function pickFolder(
    ask: () => Promise<string | null> | undefined,
  ): Promise<SavedProject | null> {
    setPicking(true);
    try {
      const path = await ask();
      return path ? await keep(projectAt(path)) : null;
    } catch (error) {
      showToast({ tone: 'danger', text: messageOf(error) });
      return null;
    } finally {
      setPicking(false);
    }
  }

  return {
    phase,
    ...list,
    ...seen,
    isPicking,
    isCloning,
    retry: () => {
      setPhase('loading');
      setAttempt(attempt + 1);
    },

    addProject: () => pickFolder(() => bridge.dialog?.openFolder?.()),
    newProject: () => pickFolder(() => bridge.dialog?.createProjectFolder?.()),

    cloneRepo: async (url: string, answers: CloneAnswers = {}): Promise<CloneOutcome> => {
      try {
        const outcome = await cloneProject(url, answers, () => setCloning(true));
        return outcome.project ? { ...outcome, project: await keep(outcome.project) } : outcome;
      } finally {
        setCloning(false);
      }
    },

    /** Off the list; the folder stays on disk. */
    removeProject: (path: string) =>
      change(({ projects, activePath }) => ({
        projects: projects.filter((project) => project.path !== path),
        activePath: activePath === path ? null : activePath,
      })),

    togglePin: (path: string) => {
      const pinned = !list.projects.find((project) => project.path === path)?.pinned;
      return change(({ projects, activePath }) => ({
        projects: projects.map((project) =>
          project.path === path ? { ...project, pinned } : project,
        ),
        activePath,
      }));
    },

    selectProject: (path: string) => change(({ projects }) => ({ projects, activePath: path })),
  };
}
