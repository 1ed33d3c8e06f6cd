import { useEffect, useRef, useState } from 'react';
import { readStorage, readStoredNumber, writeStorage } from '../../app/storage';
import { createStore, useStore } from '../../app/store';

const FILES_KEY = 'brenvik-panel-files';
const FILES_WIDTH_KEY = 'brenvik-panel-files-width';

export const FILES_COLUMN_DEFAULT_WIDTH = 230;
export const FILES_COLUMN_MIN_WIDTH = 170;
export const FILES_COLUMN_MAX_WIDTH = 560;
/** What the pages keep beside the column. */
const PAGES_MIN_WIDTH = 320;

const clampFilesColumnWidth = (width: number) =>
  Math.min(Math.max(Math.round(width), FILES_COLUMN_MIN_WIDTH), FILES_COLUMN_MAX_WIDTH);

/** In a narrow panel the column gives way before the pages do. */
export function filesColumnWidth(wanted: number, bodyWidth: number | undefined): number {
  const width = clampFilesColumnWidth(wanted);
  return bodyWidth === undefined
    ? width
    : Math.min(width, Math.max(0, bodyWidth - PAGES_MIN_WIDTH));
}

const filesColumn = createStore(readStorage(FILES_KEY) === '1');
/** In the side panels of all projects. */
export const useIsFilesColumnShown = () => useStore(filesColumn);

function setShown(isShown: boolean): void {
  filesColumn.set(isShown);
  writeStorage(FILES_KEY, isShown ? '1' : '0');
}

/** The tree at the right edge: whether it is there, and how wide it may be. */
export function useFilesColumn() {
  const body = useRef<HTMLDivElement>(null);
  const [bodyWidth, setBodyWidth] = useState<number>();
  const isShown = useIsFilesColumnShown();
  const [wanted, setWanted] = useState(() =>
    readStoredNumber(FILES_WIDTH_KEY, FILES_COLUMN_DEFAULT_WIDTH),
  );

  useEffect(() => {
    const element = body.current;
    if (!isShown || !element) return;
    const observer = new ResizeObserver(() => setBodyWidth(element.clientWidth || undefined));
    observer.observe(element);
    return () => observer.disconnect();
  }, [isShown]);

  const beside = filesColumnWidth(wanted, bodyWidth);
  /** Beside the pages it would be a strip in which no name can be read. */
  const isOver = beside < FILES_COLUMN_MIN_WIDTH;
  return {
    body,
    isShown,
    isOver,
    width: isOver ? Math.min(wanted, bodyWidth ?? wanted) : beside,
    show: () => setShown(true),
    /** Over the pages, it goes when the user wants to see one of them. */
    leave: () => isOver && setShown(false),
    toggle: () => setShown(!isShown),
    resize(width: number) {
      const next = clampFilesColumnWidth(width);
      setWanted(next);
      writeStorage(FILES_WIDTH_KEY, String(next));
    },
  };
}
