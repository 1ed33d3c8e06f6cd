import { isWithinFolder } from '@brenvik/shared-types/paths';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { holdFile, type OpenFile } from './openFiles';

const nothing = () => () => {};

/**
 * A text file for as long as the component is on screen, read again whenever something changes in its project and the
 * file is looked at. All who open it share its text, its unsaved edits and what happens to it on disk.
 */
export function useOpenFile(path: string | undefined, projectPath: string, active: boolean) {
  const [held, setHeld] = useState<OpenFile>();
  useEffect(() => {
    if (path === undefined) return;
    const { file, release } = holdFile(path);
    setHeld(file);
    return release;
  }, [path]);
  const file = held?.path === path ? held : undefined;
  const state = useSyncExternalStore(file?.store.subscribe ?? nothing, () => file?.state);

  const isWatched = path !== undefined && isWithinFolder(path, projectPath);
  useFilesWatcher(isWatched && active ? projectPath : undefined, () => void file?.check());
  useEffect(() => {
    // What happened while nobody looked.
    if (active) void file?.check();
  }, [active, file]);
  return file && state && { file, state };
}
