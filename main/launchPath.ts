import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isWithinFolder } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { loadGlobalState } from '@brenvik/state';
import { STATE_DIR } from './stateDir';
import { sendToPage } from './windowManager';

/** A folder is a project. A file belongs to the innermost saved project around it, or else to its own folder. */
export function projectOf(path: string): string {
  if (!statSync(path, { throwIfNoEntry: false })?.isFile()) return path;
  const around = (loadGlobalState(STATE_DIR)?.savedProjects ?? [])
    .map((saved) => saved.path)
    .filter((saved) => isWithinFolder(path, saved))
    .sort((one, other) => other.length - one.length);
  return around[0] ?? dirname(path);
}

/** Opens a folder or a file from the command line. */
export function openInWindow(window: ShellWindow, path: string): void {
  const project = projectOf(path);
  if (project === path) sendToPage(window, 'app:openPath', path);
  else sendToPage(window, 'remote:openFileRequested', project, path);
}
