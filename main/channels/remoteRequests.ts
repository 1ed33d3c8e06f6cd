/*
 * Checks requests and forwards them as events to the focused or first window. The handlers differ
 * in the target channel and in the sentences for missing arguments; `pass` does the rest. It does
 * not wait for the page, so success means that the event was sent, not that the page has acted on
 * it.
 */
import { done, type Events, failure, type Result } from '@brenvik/shared-types';
import { hostHandle } from '../host';
import { getFocusedOrFirstWindow, sendToPage } from '../windowManager';

/**
 * Passes a request of a paired phone to the current window, because the page owns projects and terminals. `refusals`
 * has one sentence for each argument, for the case that it is missing.
 */
function pass<C extends keyof Events>(
  channel: C,
  refusals: readonly string[],
  ...args: Events[C]
): Result {
  // The first missing argument decides: a path with an empty terminal id gives "Invalid terminal
  // id". An argument without a sentence of its own is not checked.
  const refused = refusals.find(
    (_, index) => typeof args[index] !== 'string' || args[index] === '',
  );
  if (refused) return failure(refused);
  // Looked up after the check, so a malformed request gets its own refusal even when no window is
  // open.
  const window = getFocusedOrFirstWindow();
  if (!window) return failure('No active window');
  sendToPage(window, channel, ...args);
  return done;
}

export function registerRemoteRequests(): void {
  hostHandle('remote:openProject', (_event, path) => {
    const passed = pass('window:projectAdded', ['Invalid path'], path);
    // A refused request does not bring the window forward. The answer does not wait for the focus.
    if (passed.success) void getFocusedOrFirstWindow()?.focus();
    return passed;
  });
  hostHandle('remote:closeProject', (_event, path) =>
    pass('remote:closeProjectRequested', ['Invalid project path'], path),
  );
  hostHandle('remote:addTerminal', (_event, path) =>
    pass('remote:addTerminalRequested', ['Invalid path'], path),
  );
  // The order must match the arguments, since `pass` pairs them by index: the path first, then the
  // terminal id.
  const terminal = ['Invalid path', 'Invalid terminal id'];
  hostHandle('remote:removeTerminal', (_event, ...asked) =>
    pass('remote:removeTerminalRequested', terminal, ...asked),
  );
  hostHandle('remote:setActiveTerminal', (_event, ...asked) =>
    pass('remote:setActiveTerminalRequested', terminal, ...asked),
  );
  hostHandle('remote:openFile', (_event, ...asked) =>
    pass('remote:openFileRequested', ['Invalid project path', 'Invalid file path'], ...asked),
  );
  hostHandle('remote:setView', (_event, ...asked) =>
    pass('remote:setViewRequested', ['Invalid project path', 'Invalid view'], ...asked),
  );
}
