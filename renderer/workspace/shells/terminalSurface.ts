import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Surface } from '../../app/features/feature';
import { ShellSidebar } from '../sidebar/ShellSidebar';
import { ShellSearchPalette } from './ShellSearchPalette';
import { TerminalHost } from './TerminalHost';

/** Loaded together with the workspace, because most windows start with it. */
export const TERMINAL_SURFACE: Surface = {
  id: 'terminal',
  title: 'Terminal',
  icon: 'terminal',
  keys: DEFAULT_SHORTCUTS['view.terminal'],
  order: 2,
  chosenIn: 'sidebar',
  listTitle: 'Shells',
  sidebar: ShellSidebar,
  main: TerminalHost,
  stays: true,
  picker: ShellSearchPalette,
};
