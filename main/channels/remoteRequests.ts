import { done, type Events, failure, type Result } from '@brenvik/shared-types';
import { hostHandle } from '../host';
import { getFocusedOrFirstWindow, sendToPage } from '../windowManager';

type Checked = readonly [value: unknown, refusal: string];

/**
 * A paired phone wishes a change of the workspace. The page owns projects and terminals, so the wish is checked and
 * handed to the window the user sees.
 */
function pass<C extends keyof Events>(
  checks: readonly Checked[],
  channel: C,
  ...args: Events[C]
): Result {
  const refused = checks.find(([value]) => typeof value !== 'string' || value === '');
  if (refused) return failure(refused[1]);
  const window = getFocusedOrFirstWindow();
  if (!window) return failure('No active window');
  sendToPage(window, channel, ...args);
  return done;
}

export function registerRemoteRequests(): void {
  hostHandle('remote:openProject', (_event, path) => {
    const passed = pass([[path, 'Invalid path']], 'window:projectAdded', path);
    if (passed.success) void getFocusedOrFirstWindow()?.focus();
    return passed;
  });
  hostHandle('remote:closeProject', (_event, path) =>
    pass([[path, 'Invalid project path']], 'remote:closeProjectRequested', path),
  );
  hostHandle('remote:addTerminal', (_event, path) =>
    pass([[path, 'Invalid path']], 'remote:addTerminalRequested', path),
  );
  hostHandle('remote:removeTerminal', (_event, path, terminal) => {
    const checks: Checked[] = [
      [path, 'Invalid path'],
      [terminal, 'Invalid terminal id'],
    ];
    return pass(checks, 'remote:removeTerminalRequested', path, terminal);
  });
  hostHandle('remote:setActiveTerminal', (_event, path, terminal) => {
    const checks: Checked[] = [
      [path, 'Invalid path'],
      [terminal, 'Invalid terminal id'],
    ];
    return pass(checks, 'remote:setActiveTerminalRequested', path, terminal);
  });
  hostHandle('remote:openFile', (_event, path, file) => {
    const checks: Checked[] = [
      [path, 'Invalid project path'],
      [file, 'Invalid file path'],
    ];
    return pass(checks, 'remote:openFileRequested', path, file);
  });
  hostHandle('remote:setView', (_event, path, view) => {
    const checks: Checked[] = [
      [path, 'Invalid project path'],
      [view, 'Invalid view'],
    ];
    return pass(checks, 'remote:setViewRequested', path, view);
  });
}
