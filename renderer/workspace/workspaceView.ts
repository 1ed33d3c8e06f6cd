/** A view that covers the whole workspace. */
export type FullScreenView = 'files' | 'review';

/** Which parts of the workspace are open. Each change is a function from one state to the next. */
export interface WorkspaceView {
  /** The small screen shows one part at a time. */
  readonly isCompact: boolean;
  /** Beside the surface, on a wide screen. */
  readonly hasSidebar: boolean;
  readonly hasPanel: boolean;
  /** The sidebar of the small screen, over the surface. */
  readonly hasDrawer: boolean;
  /** In front of the surface. The side panel comes to the front on the small screen only. */
  readonly front: FullScreenView | 'panel' | undefined;
  /** Full-screen views that are open. Behind the surface they keep what was typed into them. */
  readonly views: readonly FullScreenView[];
  readonly dialog: 'picker' | 'projects' | undefined;
}

/** A view with the surface in front. On the small screen the files are open from the start, so that others can show one. */
export const onScreen = (view: WorkspaceView, isCompact: boolean): WorkspaceView => ({
  ...view,
  isCompact,
  hasDrawer: false,
  front: undefined,
  views: isCompact ? ['files'] : [],
});

export const openingView = (
  stored: Pick<WorkspaceView, 'hasSidebar' | 'hasPanel'>,
  isCompact: boolean,
): WorkspaceView =>
  onScreen(
    { ...stored, isCompact, hasDrawer: false, front: undefined, views: [], dialog: undefined },
    isCompact,
  );

/** Everything that lies over the surface closes. */
export const showSurface = (view: WorkspaceView): WorkspaceView => ({
  ...view,
  hasDrawer: false,
  front: undefined,
});

export const isSidebarShown = ({ isCompact, hasDrawer, hasSidebar, front }: WorkspaceView) =>
  isCompact ? hasDrawer : hasSidebar && !front;

export const isPanelShown = ({ isCompact, front, hasPanel }: WorkspaceView) =>
  isCompact ? front === 'panel' : hasPanel && !front;

export function toggleSidebar(view: WorkspaceView): WorkspaceView {
  if (view.isCompact) return { ...view, hasDrawer: !view.hasDrawer };
  return { ...view, hasSidebar: !isSidebarShown(view), front: undefined };
}

export const showPanel = (view: WorkspaceView): WorkspaceView =>
  view.isCompact
    ? { ...view, hasDrawer: false, front: 'panel' }
    : { ...view, hasPanel: true, front: undefined };

export const hidePanel = (view: WorkspaceView): WorkspaceView =>
  view.isCompact ? showSurface(view) : { ...view, hasPanel: false };

export const openFullScreen = (view: WorkspaceView, opened: FullScreenView): WorkspaceView => ({
  ...view,
  hasDrawer: false,
  front: opened,
  views: view.views.includes(opened) ? view.views : [...view.views, opened],
});

export const closeFullScreen = (view: WorkspaceView, closed: FullScreenView): WorkspaceView => ({
  ...view,
  front: view.front === closed ? undefined : view.front,
  // The files of the small screen stay open.
  views: view.views.filter((open) => open !== closed || (view.isCompact && open === 'files')),
});

export const openDialog = (view: WorkspaceView, dialog: WorkspaceView['dialog']) => ({
  ...view,
  dialog,
});
