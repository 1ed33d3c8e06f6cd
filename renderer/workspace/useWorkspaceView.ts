import { useEffect, useState } from 'react';
import { useCompactLayout } from '../app/compactLayout';
import { readStorage, writeStorage } from '../app/storage';
import { onScreen, openingView, type WorkspaceView } from './workspaceView';

const SIDEBAR_KEY = 'brenvik-sidebar-open';
const PANEL_KEY = 'brenvik-side-panel-open';

/**
 * Which parts of the workspace are open. The sidebar and the side panel stay as they were after a restart. On the small
 * screen, the drawer closes when something is chosen in it.
 */
export function useWorkspaceView(chosenId: string | null) {
  const isCompact = useCompactLayout();
  const [view, setView] = useState(() =>
    openingView(
      { hasSidebar: readStorage(SIDEBAR_KEY) !== '0', hasPanel: readStorage(PANEL_KEY) === '1' },
      isCompact,
    ),
  );
  if (view.isCompact !== isCompact) setView(onScreen(view, isCompact));

  const [drawerChoice, setDrawerChoice] = useState(chosenId);
  if (drawerChoice !== chosenId) {
    setDrawerChoice(chosenId);
    if (view.hasDrawer) setView({ ...view, hasDrawer: false });
  }

  const { hasSidebar, hasPanel } = view;
  useEffect(() => writeStorage(SIDEBAR_KEY, hasSidebar ? '1' : '0'), [hasSidebar]);
  useEffect(() => writeStorage(PANEL_KEY, hasPanel ? '1' : '0'), [hasPanel]);

  /** Applies one of the changes of `workspaceView.ts`. */
  function change<Args extends unknown[]>(
    step: (view: WorkspaceView, ...args: Args) => WorkspaceView,
    ...args: Args
  ): void {
    setView((now) => step(now, ...args));
  }
  return [view, change] as const;
}
