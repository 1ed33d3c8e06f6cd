/*
 * Lays out sidebar, main area, side panel and assistant, and remembers their widths in storage.
 * The wanted widths live in state; on each render `fitFrame` turns them, together with the window
 * width, into the widths that are drawn and tells which parts must lie over others. Dividers call
 * the resize functions, which update both state and storage. On a small screen no widths are set,
 * and the sidebar becomes a drawer.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { Splitter } from '../app/controls/Splitter';
import { useWindowKeys } from '../app/pageKeys';
import { readStoredNumber, writeStorage } from '../app/storage';
import { useFocusReturn } from '../app/useFocusReturn';
import {
  clampSidebarWidth,
  DEFAULT_ASSISTANT_WIDTH,
  DEFAULT_PANEL_SHARE,
  DEFAULT_SIDEBAR_WIDTH,
  fitFrame,
  MAX_ASSISTANT_WIDTH,
  MAX_SIDEBAR_WIDTH,
  MIN_ASSISTANT_WIDTH,
  MIN_SIDEBAR_WIDTH,
} from './frameSizes';
import { useIsFilesColumnShown } from './sidePanel/useFilesColumn';
import type { WorkspaceView } from './workspaceView';
import './WorkspaceFrame.css';

const SIDEBAR_KEY = 'brenvik-sidebar-width';
/**
 * Holds a share of the window width, while the other two keys hold widths in pixels.
 */
const PANEL_KEY = 'brenvik-side-panel-share';
const ASSISTANT_KEY = 'brenvik-assistant-width';

interface WorkspaceFrameProps {
  view: WorkspaceView;
  sidebar: ReactNode;
  main: ReactNode;
  panel: ReactNode;
  /** Between the main area and the side panel, or at the edge of the window. */
  assistant: ReactNode;
  assistantSide: 'left' | 'right';
  /**
   * The caller passes a toggle, so it may be called just while the drawer is open. The Escape key
   * and the scrim are both bound to that condition.
   */
  onCloseDrawer: () => void;
}

/**
 * Arranges the parts of the workspace and keeps their widths. Only this component is drawn again while a divider moves,
 * not what is inside the parts.
 */
export function WorkspaceFrame(props: WorkspaceFrameProps) {
  const { view, assistant, assistantSide } = props;
  const { isCompact, front } = view;
  // The drawer and the wide sidebar have separate flags, so opening one does not open the other.
  const isSidebarOpen = isCompact ? view.hasDrawer : view.hasSidebar;
  const isPanelOpen = isCompact ? front === 'panel' : view.hasPanel;
  const isCovered = front === 'files' || front === 'review';
  const body = useFocusReturn(isCovered);
  // Storage is read once, on mount. The value is clamped because a stored width may lie outside
  // today's limits.
  const [sidebarWidth, setSidebarWidth] = useState(() =>
    clampSidebarWidth(readStoredNumber(SIDEBAR_KEY, DEFAULT_SIDEBAR_WIDTH)),
  );
  // Not limited here: `fit` does that on each render, when the window width is known.
  const [panelShare, setPanelShare] = useState(() =>
    readStoredNumber(PANEL_KEY, DEFAULT_PANEL_SHARE),
  );
  // The function is passed without a call, so React runs it for the first render and not again.
  const [chosenAssistantWidth, setAssistantWidth] = useState(readAssistantWidth);
  const windowWidth = useWindowWidth();

  const isDrawerOpen = isCompact && isSidebarOpen;
  useWindowKeys(({ key }) => key === 'Escape' && props.onCloseDrawer(), { enabled: isDrawerOpen });

  const hasFiles = useIsFilesColumnShown();
  // Answers what the panel would get if it asked for `wanted` pixels while all else stays as it
  // is. Asking for 0 gives the divider's lower limit, and asking for the whole window its upper
  // one. Closed parts go in as undefined, or 0 for the sidebar.
  const fit = (wanted: number) =>
    fitFrame({
      windowWidth,
      sidebarWidth: isSidebarOpen ? sidebarWidth + 1 : 0,
      panelWidth: isPanelOpen ? wanted : undefined,
      hasFiles,
      assistantWidth: assistant && !isCompact ? chosenAssistantWidth : undefined,
    });
  // A share of 0.4 in a window 1500 wide asks for 600 pixels; at 1000 it asks for 400.
  const fitted = fit(panelShare * windowWidth);
  const { isPanelOver, assistantWidth, isAssistantOver } = fitted;
  // The hook must stay first in this chain. Behind a false condition it would be skipped, and
  // React needs the same hooks on each render.
  const isPanelInFront = useIsPanelLast(isPanelOpen, !!assistant) && isAssistantOver && !isCompact;
  // In front, the panel must be at least as wide as the assistant it covers: fitted to 400 over an
  // assistant of 480, it is drawn at 480.
  const panelWidth = isPanelInFront
    ? Math.max(fitted.panelWidth, assistantWidth)
    : fitted.panelWidth;

  function resizeSidebar(width: number) {
    const next = clampSidebarWidth(width);
    setSidebarWidth(next);
    writeStorage(SIDEBAR_KEY, String(next));
  }
  function resizePanel(width: number) {
    // The share is taken from the fitted width, not the dragged one, so a drag past the limit is
    // not remembered. 600 pixels in a window of 1500 are stored as 0.4.
    const share = fit(width).panelWidth / windowWidth;
    setPanelShare(share);
    writeStorage(PANEL_KEY, String(share));
  }
  function resizeAssistant(width: number) {
    setAssistantWidth(width);
    writeStorage(ASSISTANT_KEY, String(Math.round(width)));
  }
  // Set on the parts themselves: a custom property on a parent would make the browser check every line of text again.
  const widthOf = (width: number) => (isCompact ? undefined : { width });
  // One element for either side. The two places are different positions for React, so a change of
  // side mounts the assistant anew.
  const dock = assistant && (
    <aside
      className="workspace-assistant"
      aria-label="Assistant"
      data-over={(isAssistantOver && !isCompact) || undefined}
      style={widthOf(assistantWidth)}
    >
      {!isCompact && (
        <Splitter
          label="Resize assistant"
          after
          value={assistantWidth}
          min={MIN_ASSISTANT_WIDTH}
          max={MAX_ASSISTANT_WIDTH}
          initial={DEFAULT_ASSISTANT_WIDTH}
          onChange={resizeAssistant}
        />
      )}
      {assistant}
    </aside>
  );
  // A covered body is inert, so keys and clicks can't reach what lies under a full screen. An open
  // drawer is part of this body, so the body must then stay usable.
  return (
    <div
      ref={body}
      className="workspace-body"
      data-compact={isCompact || undefined}
      data-front={front}
      inert={isCovered && !isDrawerOpen}
    >
      {isDrawerOpen && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and the button that opened it close the drawer
        // biome-ignore lint/a11y/noStaticElementInteractions: the same
        <div className="workspace-scrim" onClick={props.onCloseDrawer} />
      )}
      <aside
        className="workspace-sidebar"
        aria-label="Sidebar"
        hidden={!isSidebarOpen}
        style={widthOf(sidebarWidth)}
      >
        {props.sidebar}
      </aside>
      {isSidebarOpen && !isCompact && (
        <Splitter
          label="Resize sidebar"
          value={sidebarWidth}
          min={MIN_SIDEBAR_WIDTH}
          max={MAX_SIDEBAR_WIDTH}
          initial={DEFAULT_SIDEBAR_WIDTH}
          onChange={resizeSidebar}
        />
      )}
      <main className="workspace-main">{props.main}</main>
      {assistantSide === 'left' && dock}
      {isPanelOpen && !isPanelOver && !isCompact && (
        <Splitter
          label="Resize review panel"
          after
          value={panelWidth}
          min={fit(0).panelWidth}
          max={fit(windowWidth).panelWidth}
          initial={DEFAULT_PANEL_SHARE * windowWidth}
          onChange={resizePanel}
        />
      )}
      {/* A closed panel stays in the page, with all its tabs. */}
      <aside
        className="workspace-panel"
        aria-label="Side panel"
        data-over={(isPanelOver && !isCompact) || undefined}
        data-in-front={isPanelInFront || undefined}
        hidden={!isPanelOpen}
        style={widthOf(panelWidth)}
      >
        {props.panel}
      </aside>
      {assistantSide === 'right' && dock}
    </div>
  );
}

/** In a narrow window the side panel and the assistant cover each other. The one that was opened last is seen. */
function useIsPanelLast(hasPanel: boolean, hasAssistant: boolean): boolean {
  // Starts as false: if both are open on the first render, the assistant is seen.
  const [seen, setSeen] = useState({ hasPanel, hasAssistant, isPanelLast: false });
  if (seen.hasPanel === hasPanel && seen.hasAssistant === hasAssistant) return seen.isPanelLast;
  // True just when the panel goes from closed to open. Open the panel: true; then open the
  // assistant: false; close the assistant again: still false. If both open in the same render, the
  // panel counts as last.
  const isPanelLast = hasPanel && !seen.hasPanel;
  // Set while rendering, so React runs the component again at once. That pass finds nothing
  // changed and returns the stored answer, which ends the repetition.
  setSeen({ hasPanel, hasAssistant, isPanelLast });
  return isPanelLast;
}

function readAssistantWidth(): number {
  // A width below the minimum falls back to the default, not to the minimum; one above the maximum
  // is cut to it.
  const stored = readStoredNumber(ASSISTANT_KEY, DEFAULT_ASSISTANT_WIDTH);
  return stored < MIN_ASSISTANT_WIDTH
    ? DEFAULT_ASSISTANT_WIDTH
    : Math.min(stored, MAX_ASSISTANT_WIDTH);
}

function useWindowWidth(): number {
  const [width, setWidth] = useState(() => window.innerWidth);
  useEffect(() => {
    // Kept in a constant because removing a listener needs the same function that was added.
    const follow = () => setWidth(window.innerWidth);
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  return width;
}
