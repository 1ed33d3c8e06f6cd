export const DEFAULT_SIDEBAR_WIDTH = 264;
export const MIN_SIDEBAR_WIDTH = 200;
export const MAX_SIDEBAR_WIDTH = 420;
/** A share of the window's width: the panel keeps it when the window is resized. */
export const DEFAULT_PANEL_SHARE = 0.32;
const MIN_PANEL_WIDTH = 300;
/** With room for the pages and a file tree with readable names. In a narrower panel the tree lies over the pages. */
const PANEL_WIDTH_WITH_FILES = 490;
const MIN_MAIN_WIDTH = 360;
export const DEFAULT_ASSISTANT_WIDTH = 400;
export const MIN_ASSISTANT_WIDTH = 320;
export const MAX_ASSISTANT_WIDTH = 680;

export const clampSidebarWidth = (width: number) =>
  Math.min(Math.max(Math.round(width), MIN_SIDEBAR_WIDTH), MAX_SIDEBAR_WIDTH);

interface FrameParts {
  readonly windowWidth: number;
  /** 0 while the sidebar is closed. */
  readonly sidebarWidth: number;
  /** What the user has chosen for the side panel. Missing while the panel is closed. */
  readonly panelWidth: number | undefined;
  /** The side panel shows the files, too. */
  readonly hasFiles: boolean;
  /** What the user has chosen for the assistant. Missing while it is closed. */
  readonly assistantWidth: number | undefined;
}

/**
 * The main area keeps its least width. In a narrow window the side panel gets smaller first, then the assistant. Then the
 * assistant lies over its neighbour, and last the panel lies over the main area.
 */
export function fitFrame({ windowWidth, sidebarWidth, panelWidth, ...has }: FrameParts) {
  const least = panelWidth === undefined ? 0 : MIN_PANEL_WIDTH;
  const besideMain = windowWidth - sidebarWidth - MIN_MAIN_WIDTH;
  const wanted = has.assistantWidth ?? 0;
  const besidePanel = Math.max(besideMain - least, 0);
  const isAssistantOver = besidePanel < Math.min(wanted, MIN_ASSISTANT_WIDTH);
  const assistantWidth = isAssistantOver ? wanted : Math.min(wanted, besidePanel);
  const room = besideMain - (isAssistantOver ? 0 : assistantWidth);
  const isPanelOver = room < least;

  const useful = has.hasFiles ? PANEL_WIDTH_WITH_FILES : MIN_PANEL_WIDTH;
  const fitted = isPanelOver
    ? MIN_PANEL_WIDTH
    : Math.round(Math.min(Math.max(panelWidth ?? 0, useful), room));
  return {
    isPanelOver,
    isAssistantOver,
    panelWidth: fitted,
    // Where it lies over the panel, it does not reach into the main area.
    assistantWidth:
      isAssistantOver && least > 0
        ? Math.max(Math.min(wanted, fitted), MIN_ASSISTANT_WIDTH)
        : assistantWidth,
  };
}
