import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { createProjectShells } from './projectShells';

/** The shells of a project. With `polling`, which is for shells on screen, the host is asked regularly what they run. */
export function useTerminalSessions(projectPath: string, polling: boolean) {
  const shells = useMemo(() => createProjectShells(projectPath), [projectPath]);
  const state = useSyncExternalStore(shells.subscribe, shells.snapshot);
  const { sessions, aliveIds, busyIds } = state;

  useEffect(() => shells.connect(), [shells]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed list is checked at once
  useEffect(
    () => (polling && sessions.length > 0 ? shells.watchBusy() : undefined),
    [shells, polling, sessions, aliveIds],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new command is checked soon after its start
  useEffect(() => (polling ? shells.watchPrograms() : undefined), [shells, polling, busyIds]);

  const { select, create, close, forget, rename, markAlive, markBusy, reorder } = shells;
  return { ...state, select, create, close, forget, rename, markAlive, markBusy, reorder };
}
