/*
 * Connects requests from pages to the state stored under STATE_DIR: the whole state, the open
 * projects, the theme and the chat sessions. Ordinary requests go through hostHandle, while
 * handleSync serves pages that are unloading. Both ways of saving the whole state meet in
 * saveWindowState, which adds what the host knows of the sending window. A saved state or a new
 * theme is followed by refreshStateSync, once the write is done.
 */
import { saveChats } from '@brenvik/host/chat/saveChats';
import {
  type ChatSessionChanges,
  done,
  type ProjectState,
  type SavedState,
} from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import {
  isRecord,
  loadFullState,
  loadSettings,
  noteProjectUse,
  saveFullState,
  saveProjectState,
  updateGlobalState,
  updateSettings,
} from '@brenvik/state';
import { applyAppearanceMode, repaintWindowChrome } from '../frameColors';
import { hostHandle } from '../host';
import { noteOpenProjects } from '../openProjects';
import { handleSync } from '../pageChannels';
import { refreshStateSync } from '../remote/providerRelay';
import { STATE_DIR } from '../stateDir';
import { broadcastToRenderers } from '../windowManager';
import { boundsRecord } from '../windows';

/**
 * Without a window, the state is saved as it came. With one, a state that lacks `openProjects`
 * passes on no tabs, and a minimized window passes on no bounds, because those would not describe
 * its normal place on the screen.
 */
function saveWindowState(state: SavedState, window: ShellWindow | undefined): boolean {
  if (!window) return saveFullState(state, STATE_DIR);
  const paths = state.openProjects?.map(({ projectPath }) => projectPath);
  return saveFullState(state, STATE_DIR, {
    ...(paths && noteOpenProjects(window, paths)),
    ...(window.state !== 'minimized' && { windowBounds: boundsRecord(window) }),
  });
}

export function registerStateChannels(): void {
  hostHandle('state:load', () => loadFullState(STATE_DIR));
  hostHandle('state:save', ({ window }, state) => {
    const isSaved = saveWindowState(state, window);
    refreshStateSync();
    return isSaved;
  });
  hostHandle('state:setOpenProjects', ({ window }, paths, activeProjectPath) => {
    // Only the tabs of windows are stored, not those of paired devices.
    if (window) {
      const open = noteOpenProjects(window, paths);
      updateGlobalState(
        (state) => ({
          ...state,
          ...open,
          // A window without projects does not change which project is active.
          activeProjectPath:
            activeProjectPath ??
            (open.openProjectPaths.length > 0 ? state.activeProjectPath : null),
        }),
        STATE_DIR,
      );
    }
    // This stands outside the window check, so a request without a window counts as a use of the
    // project, too.
    if (activeProjectPath) noteProjectUse(activeProjectPath, STATE_DIR);
  });
  hostHandle('settings:updateTheme', (_event, colorTheme, appearanceMode) => {
    updateSettings((settings) => ({ ...settings, colorTheme, appearanceMode }), STATE_DIR);
    applyAppearanceMode(appearanceMode);
    repaintWindowChrome();
    // The settings are read again after the update, so pages receive all of them and not just the
    // two changed values.
    broadcastToRenderers('settings:changed', loadSettings(STATE_DIR));
    refreshStateSync();
    return done;
  });

  // A page sends these while it unloads, and waits for the answer. False: it was not saved.
  handleSync('state:saveSync', (window, [state]) =>
    isRecord(state) ? saveWindowState(state as SavedState, window) : false,
  );
  // The arguments arrive untyped, so both are checked before anything is written. A wrong type
  // gets the same answer as a failed save.
  handleSync('state:saveProjectSync', (_window, [path, state]) =>
    typeof path === 'string' && isRecord(state)
      ? saveProjectState(path, state as Partial<ProjectState>, STATE_DIR)
      : false,
  );
  handleSync('chat:saveSessionsSync', (_window, [path, changes]) =>
    typeof path === 'string' && isRecord(changes)
      ? saveChats(path, changes as Partial<ChatSessionChanges>, STATE_DIR).answer.success
      : false,
  );
}
