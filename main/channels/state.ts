import {
  type ChatSessionChanges,
  done,
  type FullState,
  type ProjectState,
} from '@brenvik/shared-types';
import {
  isRecord,
  loadFullState,
  loadSettings,
  saveChatSessions,
  saveProjectState,
  updateSettings,
} from '@brenvik/state';
import { applyAppearanceMode, repaintWindowChrome } from '../frameColors';
import { hostHandle } from '../host';
import { handleSync } from '../pageChannels';
import { saveFullState } from '../saveFullState';
import { refreshStateSync } from '../standIns';
import { STATE_DIR } from '../stateDir';
import { broadcastToRenderers } from '../windowManager';

export function registerStateChannels(): void {
  hostHandle('state:load', () => loadFullState(STATE_DIR));
  hostHandle('state:save', ({ window }, state) => {
    const saved = saveFullState(state, window);
    refreshStateSync();
    return saved;
  });
  hostHandle('settings:updateTheme', (_event, colorTheme, appearanceMode) => {
    updateSettings((settings) => ({ ...settings, colorTheme, appearanceMode }), STATE_DIR);
    applyAppearanceMode(appearanceMode);
    repaintWindowChrome();
    broadcastToRenderers('settings:changed', loadSettings(STATE_DIR));
    refreshStateSync();
    return done;
  });

  // The last writes of a page that unloads: it waits for the answer, and false tells it that nothing was kept.
  handleSync('state:saveSync', (window, [state]) =>
    isRecord(state) ? saveFullState(state as Partial<FullState>, window) : false,
  );
  handleSync('state:saveProjectSync', (_window, [path, state]) =>
    typeof path === 'string' && isRecord(state)
      ? saveProjectState(path, state as Partial<ProjectState>, STATE_DIR)
      : false,
  );
  handleSync('chat:saveSessionsSync', (_window, [path, changes]) =>
    typeof path === 'string' && isRecord(changes)
      ? saveChatSessions(path, changes as Partial<ChatSessionChanges>, STATE_DIR).success
      : false,
  );
}
