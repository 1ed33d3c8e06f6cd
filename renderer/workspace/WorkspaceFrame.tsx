import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { Splitter } from '../app/controls/Splitter';
import { writeStorage } from '../app/storage';
import {
  clampSidebarWidth,
  clampSidePanelWidth,
  DEFAULT_PANEL_SHARE,
  DEFAULT_SIDEBAR_WIDTH,
  MAX_SIDEBAR_WIDTH,
  MIN_PANEL_WIDTH,
  MIN_SIDEBAR_WIDTH,
  readStoredNumber,
} from './frameSizes';
import './WorkspaceFrame.css';

const SIDEBAR_KEY = 'brenvik-sidebar-width';
const PANEL_KEY = 'brenvik-side-panel-share';

interface WorkspaceFrameProps {
  isSidebarOpen: boolean;
  isPanelOpen: boolean;
  /** On the small screen one of them at a time has all the room, and the sidebar comes as a drawer. */
  compactPlace: string | undefined;
  sidebar: ReactNode;
  main: ReactNode;
  panel: ReactNode;
  /** Between the work and the side panel, or at the edge of the window. */
  assistant: ReactNode;
  assistantSide: 'left' | 'right';
  onCloseDrawer: () => void;
}

/**
 * Where the parts of the workspace stand, and how wide they are. The widths live here alone: while a line between two
 * parts moves, nothing inside them is drawn anew.
 */
export function WorkspaceFrame(props: WorkspaceFrameProps) {
  const { isSidebarOpen, isPanelOpen, compactPlace, assistant, assistantSide } = props;
  const [sidebarWidth, setSidebarWidth] = useState(() =>
    clampSidebarWidth(readStoredNumber(SIDEBAR_KEY, DEFAULT_SIDEBAR_WIDTH)),
  );
  const [panelShare, setPanelShare] = useState(() =>
    readStoredNumber(PANEL_KEY, DEFAULT_PANEL_SHARE),
  );
  const windowWidth = useWindowWidth();
  const isCompact = compactPlace !== undefined;

  const railWidth = isSidebarOpen ? sidebarWidth + 1 : 0;
  const clampPanel = (width: number) => clampSidePanelWidth(width, windowWidth, railWidth);
  const panelWidth = clampPanel(panelShare * windowWidth);

  function resizeSidebar(width: number) {
    const next = clampSidebarWidth(width);
    setSidebarWidth(next);
    writeStorage(SIDEBAR_KEY, String(next));
  }
  function resizePanel(width: number) {
    const share = clampPanel(width) / windowWidth;
    setPanelShare(share);
    writeStorage(PANEL_KEY, String(share));
  }
  const dock = assistant && <div className="workspace-assistant">{assistant}</div>;
  return (
    <div
      className="workspace-body"
      data-compact={compactPlace}
      style={{ '--sidebar': `${sidebarWidth}px`, '--panel': `${panelWidth}px` } as CSSProperties}
    >
      {isCompact && isSidebarOpen && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and the button that opened it close the drawer
        // biome-ignore lint/a11y/noStaticElementInteractions: the same
        <div className="workspace-scrim" onClick={props.onCloseDrawer} />
      )}
      <aside className="workspace-sidebar" aria-label="Sidebar" hidden={!isSidebarOpen}>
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
      {isPanelOpen && !isCompact && (
        <Splitter
          label="Resize review panel"
          after
          value={panelWidth}
          min={MIN_PANEL_WIDTH}
          max={clampPanel(windowWidth)}
          initial={DEFAULT_PANEL_SHARE * windowWidth}
          onChange={resizePanel}
        />
      )}
      {/* Closed it stays in the page, with all its tabs. */}
      <aside className="workspace-panel" aria-label="Side panel" hidden={!isPanelOpen}>
        {props.panel}
      </aside>
      {assistantSide === 'right' && dock}
    </div>
  );
}

function useWindowWidth(): number {
  const [width, setWidth] = useState(() => window.innerWidth);
  useEffect(() => {
    const follow = () => setWidth(window.innerWidth);
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  return width;
}
