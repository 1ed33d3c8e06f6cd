export const FILES_COLUMN_DEFAULT_WIDTH = 230;
export const FILES_COLUMN_MIN_WIDTH = 170;
export const FILES_COLUMN_MAX_WIDTH = 560;
/** What the pages keep beside the column. */
const PAGES_MIN_WIDTH = 320;

export const clampFilesColumnWidth = (width: number) =>
  Math.min(Math.max(Math.round(width), FILES_COLUMN_MIN_WIDTH), FILES_COLUMN_MAX_WIDTH);

/** In a narrow panel the column gives way before the pages do. */
export function filesColumnWidth(wanted: number, bodyWidth: number | undefined): number {
  const width = clampFilesColumnWidth(wanted);
  return bodyWidth === undefined
    ? width
    : Math.min(width, Math.max(0, bodyWidth - PAGES_MIN_WIDTH));
}

export function storedFilesColumnWidth(text: string | undefined): number {
  const width = Number(text);
  const isGood = width >= FILES_COLUMN_MIN_WIDTH && width <= FILES_COLUMN_MAX_WIDTH;
  return isGood ? width : FILES_COLUMN_DEFAULT_WIDTH;
}
