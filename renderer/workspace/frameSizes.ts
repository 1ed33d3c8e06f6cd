export const DEFAULT_SIDEBAR_WIDTH = 264;
export const MIN_SIDEBAR_WIDTH = 200;
export const MAX_SIDEBAR_WIDTH = 420;
/** Of the window: the panel keeps its proportion when the window is resized. */
export const DEFAULT_PANEL_SHARE = 0.32;
export const MIN_PANEL_WIDTH = 300;
/** What the work in the middle keeps. */
const MIN_MAIN_WIDTH = 360;
export const ASSISTANT_WIDTH = 400;
export const LEAST_WITH_ASSISTANT = MIN_MAIN_WIDTH + MIN_PANEL_WIDTH + ASSISTANT_WIDTH;

export const clampSidebarWidth = (width: number) =>
  Math.min(Math.max(Math.round(width), MIN_SIDEBAR_WIDTH), MAX_SIDEBAR_WIDTH);

/** In a small window the panel gives way first, down to the least that shows something. */
export function clampSidePanelWidth(width: number, windowWidth: number, railWidth: number): number {
  const room = Math.max(MIN_PANEL_WIDTH, windowWidth - railWidth - MIN_MAIN_WIDTH);
  return Math.round(Math.min(Math.max(width, MIN_PANEL_WIDTH), room));
}
