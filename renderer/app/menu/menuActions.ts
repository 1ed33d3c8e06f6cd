import type { MenuEntry } from '@brenvik/shared-types';
import { COMMANDS } from '@brenvik/shared-types/commands';
import { dispatchAppCommand, isCommandOwned } from '../commandBus';
import { raiseEvent } from '../windowEvents';
import { copy, runStandardAction, selectAll } from './standardActions';

const RECENT = 'openRecent::';

/** Whether the entry would do something now. Close and Copy are no commands: they find out when they run. */
export function canRunMenuAction(id: string): boolean {
  if (id.startsWith(RECENT)) return isCommandOwned('project.open');
  return isCommandOwned(id) || !COMMANDS.some((known) => known.id === id);
}

/** What a menu sends, the page's own or the system's. */
export function runMenuAction(id: string): void {
  if (id === 'window.close') raiseEvent('brenvik:close-request');
  else if (id === 'edit.copy') copy();
  else if (id === 'edit.selectAll') selectAll();
  else if (id.startsWith(RECENT))
    raiseEvent('brenvik:open-in-editor', { path: id.slice(RECENT.length) });
  else dispatchAppCommand(id);
}

export function runMenuEntry(entry: MenuEntry): void {
  if (entry.kind === 'command') runMenuAction(entry.id);
  else if (entry.kind === 'standard') runStandardAction(entry.action);
}
