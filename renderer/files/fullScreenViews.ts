/** The sizes and stored names of the full-screen views of files and changes. */

export const filesTabsKey = (projectPath: string) => `brenvik.filesFullscreen.tabs:${projectPath}`;
export const FILES_TREE_WIDTH_KEY = 'brenvik.filesFullscreen.width';
export const FILES_TREE_MIN_WIDTH = 200;
export const FILES_TREE_MAX_WIDTH = 640;
const FILES_TREE_DEFAULT_WIDTH = 300;

/** A width below the least is none: it is what a broken drag leaves behind. */
export function storedFilesTreeWidth(text: string | undefined): number {
  const width = Number(text);
  return width >= FILES_TREE_MIN_WIDTH
    ? Math.min(width, FILES_TREE_MAX_WIDTH)
    : FILES_TREE_DEFAULT_WIDTH;
}

export const REVIEW_LIST_WIDTH_KEY = 'brenvik-review-full-list';
export const REVIEW_LIST_DEFAULT_WIDTH = 320;
export const REVIEW_LIST_MIN_WIDTH = 220;
export const REVIEW_LIST_MAX_WIDTH = 620;
export const REVIEW_VIEW_KEY = 'brenvik-review-full-view';
export type ReviewView = 'unified' | 'split' | 'edit';
/** More rows come only when they are asked for. */
export const REVIEW_FULL_ROW_CAP = 4000;
export const REVIEW_FULL_REFRESH_MS = 15_000;

export const hasOpenTab = (tabs: readonly { readonly path: string }[], path: string | null) =>
  tabs.some((tab) => tab.path === path);

/** The changed lines between two rows of a hunk, whichever of them was pressed first. */
export function pickedRows<Row extends { readonly kind: string }>(
  hunk: { readonly rows: readonly Row[] } | undefined,
  from: number,
  to: number,
): readonly Row[] {
  const rows = hunk?.rows.slice(Math.min(from, to), Math.max(from, to) + 1) ?? [];
  return rows.filter(({ kind }) => kind === 'add' || kind === 'del');
}
