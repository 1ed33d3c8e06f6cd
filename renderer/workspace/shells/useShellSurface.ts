import { useEffect, useMemo, useRef } from 'react';
import {
  hasPane,
  type PaneDirection,
  paneIds,
  paneLeaf,
  prunePanes,
  removePane,
  replacePane,
  resizeSplit,
  splitPane,
  swapPanes,
} from '../splits/paneLayout';
import type { useTerminalSessions } from '../terminal/useTerminalSessions';
import { focusShell } from './focusShell';
import { changeShellLayout, shellLayout, useLaidOutShells } from './shellLayouts';

export type Shells = ReturnType<typeof useTerminalSessions>;

/** What the user can do with the shells of a project and their panes. The answer changes only with the project. */
export function useShellActions(projectPath: string, shells: Shells) {
  const latest = useRef(shells);
  useEffect(() => {
    latest.current = shells;
  });
  return useMemo(() => {
    const layout = () => shellLayout(projectPath);
    const change = changeShellLayout.bind(undefined, projectPath);
    const select = (id: string) => latest.current.select(id);

    /** The selected shell's pane, or else the first. */
    function focusedPane(): string | undefined {
      const ids = paneIds(layout());
      return ids.find((id) => id === latest.current.activeId) ?? ids[0];
    }
    function show(id: string): void {
      const pane = focusedPane();
      change((now) => {
        if (!now || pane === undefined) return paneLeaf(id);
        return hasPane(now, id) ? now : replacePane(now, pane, id);
      });
      select(id);
    }
    function split(anchor: string, direction: PaneDirection, id = latest.current.create()): void {
      change((now) => {
        const target = hasPane(now, anchor) ? anchor : paneIds(now)[0];
        return target === undefined ? paneLeaf(id) : splitPane(now, target, id, direction);
      });
      select(id);
    }
    return {
      projectPath,
      focusedPane,
      show,
      split,
      create: (folder?: string) => show(latest.current.create(folder)),
      /** Removes the pane. The shell runs on and stays in the list. */
      closePane(id: string): void {
        change((now) => removePane(now, id));
        const next = paneIds(layout())[0];
        if (id === latest.current.activeId && next !== undefined) select(next);
        focusShell();
      },
      resize: (path: readonly number[], index: number, delta: number) =>
        change((now) => resizeSplit(now, path, index, delta)),
      /**
       * Without an id, a new shell is dropped. Without a target, the shell is shown in the selected pane. Without a
       * direction, it replaces the target.
       */
      drop(dragged?: string, target?: string, direction?: PaneDirection): void {
        const id = dragged ?? latest.current.create();
        if (target === undefined) show(id);
        else if (direction) split(target, direction, id);
        else {
          change((now) =>
            hasPane(now, id) ? swapPanes(now, target, id) : replacePane(now, target, id),
          );
          select(id);
        }
        focusShell();
      },
      markAlive: (id: string, isAlive: boolean) => latest.current.markAlive(id, isAlive),
      forget: (id: string) => latest.current.forget(id),
      rename: (id: string, text: string) => latest.current.rename(id, text),
    };
  }, [projectPath]);
}
export type ShellActions = ReturnType<typeof useShellActions>;

/** Updates the panes when the list changes: when shells end, come from another window, or are selected there. */
export function useFollowShells(
  { projectPath, show }: ShellActions,
  { sessions, activeId, select, ready }: Shells,
  isShown: boolean,
): void {
  const onScreen = useLaidOutShells(projectPath);
  /** Projects that were given a shell on their empty surface since the terminals were shown. */
  const filled = useRef(new Set<string>());

  useEffect(() => {
    const listed = new Set(sessions.map(({ id }) => id));
    const [first] = onScreen;
    if (onScreen.some((id) => !listed.has(id)))
      changeShellLayout(projectPath, (now) => prunePanes(now, (id) => listed.has(id)));
    else if (first !== undefined && (activeId === null || !onScreen.includes(activeId)))
      select(first);
  });

  useEffect(() => {
    if (!isShown) {
      filled.current.clear();
      return;
    }
    const last = sessions.at(-1);
    if (!ready || onScreen.length > 0 || !last || filled.current.has(projectPath)) return;
    filled.current.add(projectPath);
    show(last.id);
  });
}
