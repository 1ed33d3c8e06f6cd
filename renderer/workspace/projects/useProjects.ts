import type { ProjectListChanges, SavedProject } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types/result';
import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { type CloneAnswers, type CloneOutcome, cloneProject } from '../../app/cloneProject';
import { showToast } from '../../app/controls/Toasts';
import {
  addProject,
  changeProjects,
  projectAt,
  readProjects,
  refreshProjects,
  useKnownProjects,
} from '../../app/projectList';
import { reconcileProjectIds } from './reconcileProjectIds';

/** The saved projects, and everything that the user can do with the list. */
export function useProjects() {
  const known = useKnownProjects();
  const [isPicking, setPicking] = useState(false);
  const [isCloning, setCloning] = useState(false);

  const isReady = known.phase === 'ready';
  const projectsNow = useEffectEvent(() => known.projects);
  useEffect(() => {
    // The known list stays visible, also when reading it again fails.
    refreshProjects().catch(() => undefined);
  }, []);
  useEffect(() => {
    if (!isReady) return;
    reconcileProjectIds(projectsNow())
      .then((update) => update && changeProjects({ update }))
      // Without an answer, projects keep their old paths until the next time.
      .catch(() => undefined);
  }, [isReady]);

  const change = (changes: ProjectListChanges) =>
    changeProjects(changes).catch((error) => showToast({ tone: 'danger', text: messageOf(error) }));

  /** Adds a project to the list. It opens also when that fails. */
  const keep = (project: SavedProject) =>
    addProject(project).catch((error) => {
      showToast({ tone: 'danger', text: messageOf(error) });
      return project;
    });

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
    ...known,
    isPicking,
    isCloning,
    retry: () => void readProjects().catch(() => undefined),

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

    /** Removes it from the list only. The folder stays on disk. */
    removeProject: (path: string) => change({ remove: [path] }),

    togglePin: ({ path, pinned }: SavedProject) =>
      change({ update: { [path]: { pinned: !pinned } } }),
  };
}
