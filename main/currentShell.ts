import type { Shell } from '@brenvik/shell/contract';

let shell: Shell | undefined;

/** Handlers are registered before the shell has started, but run only when a page asks. */
export function currentShell(): Shell {
  if (!shell) throw new Error('The desktop is not ready yet.');
  return shell;
}
export function setCurrentShell(started: Shell): void {
  shell = started;
}
export const isShellReady = () => shell !== undefined;
