import type { FullState, WorkspacePlace } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { bridge } from './bridge';
import { addProject, readProjects } from './projectList';
import {
  mergeWorkspaceTabs,
  NO_PROJECTS,
  openTab,
  type ProjectTabs,
  restoreTabs,
  tabOf,
} from './projectTabs';
import { isWebMode } from './webMode';

const PLACE_DELAY_MS = 1000;
/** The host may still be starting; where another device left off is not worth a blank window. */
const LONGEST_PLACE_MS = 1500;
/** What this window had open, through a reload: the state on disk is shared by all windows. */
const WINDOW_KEY = 'brenvik-window-projects';

type Phase = 'loading' | 'ready' | 'failed';

interface WindowProjects extends ProjectTabs {
  readonly phase: Phase;
  readonly change: (step: (now: ProjectTabs) => ProjectTabs) => void;
  readonly reload: () => void;
}

/** The open projects of this window: read once, and saved at each change. */
export function useProjectTabs(): WindowProjects {
  const [projects, setProjects] = useState(NO_PROJECTS);
  const [phase, setPhase] = useState<Phase>('loading');
  // An empty list that nobody chose, after a failed reading or in a fresh window, must not replace the stored one.
  const maySave = useRef(false);

  useEffect(() => {
    if (phase !== 'loading') return;
    const visit = new AbortController();
    void readStart().then((start) => {
      if (visit.signal.aborted) return;
      setPhase(start.state ? 'ready' : 'failed');
      maySave.current ||= !!start.state && start.isNews;
      // What was opened from elsewhere while we read stays open, in front.
      setProjects((now) => now.tabs.reduce(openTab, start.projects));
    });
    return () => visit.abort();
  }, [phase]);

  useEffect(() => {
    if (phase === 'loading' || !maySave.current) return;
    const openProjectPaths = projects.tabs.map(({ path }) => path);
    const activeProjectPath = projects.activePath ?? null;
    keepForReload(projects);
    // The next change saves all of it again.
    bridge.state?.setOpenProjects?.(openProjectPaths, activeProjectPath).catch(() => undefined);
    const by = isWebMode() ? 'web' : 'desktop';
    const timer = setTimeout(() => {
      bridge.place?.set?.({ openProjectPaths, activeProjectPath, by }).catch(() => undefined);
    }, PLACE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [projects, phase]);

  return {
    ...projects,
    phase,
    change: (step) => {
      maySave.current = true;
      setProjects(step);
    },
    reload: () => setPhase('loading'),
  };
}

interface Start {
  /** Missing: it could not be read. */
  readonly state: FullState | undefined;
  readonly projects: ProjectTabs;
  /** The list is saved at once, not only when the user changes it. */
  readonly isNews: boolean;
}

async function readStart(): Promise<Start> {
  const [state, place, isNew, initialPath, launchPath] = await Promise.all([
    answerOf(readProjects()),
    Promise.race([answerOf(bridge.place?.get?.()), pause(LONGEST_PLACE_MS)]),
    answerOf(bridge.app?.isNewWindow?.()),
    answerOf(bridge.app?.getInitialProject?.()),
    answerOf(bridge.app?.getCliPath?.()),
  ]);
  const named = initialPath ?? launchPath;
  // The launcher then knows it too. If it cannot be noted, the project still opens.
  if (named) addProject(tabOf(named)).catch(() => undefined);
  if (isNew || initialPath) {
    // Opened beside the windows whose projects are stored. Nobody tells that a second time, after a reload.
    const projects = openTab(NO_PROJECTS, initialPath ?? undefined);
    keepForReload(projects);
    return { state, projects, isNews: !!initialPath };
  }
  const kept = keptForReload();
  const client: WorkspacePlace['by'] = isWebMode() ? 'web' : 'desktop';
  const left = mergeWorkspaceTabs(kept ?? restoreTabs(state), place, client);
  const projects = openTab(left, launchPath ?? undefined);
  return { state, projects, isNews: projects !== kept };
}

const pause = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms));

/** Nothing, when the call fails or this client lacks it. */
const answerOf = async <T>(call: Promise<T> | undefined): Promise<T | undefined> => {
  try {
    return await call;
  } catch {
    return undefined; // `phase` tells of a state that could not be read; the rest is a convenience.
  }
};

function keepForReload({ tabs, activePath }: ProjectTabs): void {
  try {
    sessionStorage.setItem(WINDOW_KEY, JSON.stringify({ tabs, activePath }));
  } catch {
    // Then a reload shows what was stored last.
  }
}

function keptForReload(): ProjectTabs | undefined {
  try {
    return JSON.parse(sessionStorage.getItem(WINDOW_KEY) ?? '') as ProjectTabs;
  } catch {
    return undefined;
  }
}
