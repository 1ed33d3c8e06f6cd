/*
 * Turns the command table, the settings sections and the window's project tabs into rows of one
 * shape for a picker. The builders keep nothing between calls, so whoever wants current rows calls
 * them again. The id tells the kinds apart: a command goes by its bare id, the others by a prefix
 * and their own id or path.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { COMMANDS } from '@brenvik/shared-types/commands';
import { isCommandOwned } from '../commandBus';
import { basename } from '../format';
import { getMenuContext } from '../menuState';
import { SETTINGS_SECTIONS } from '../settingsSections';
import { keysOf } from '../shortcuts';
import type { PaletteCandidate } from './paletteMatch';

export const PANE_ID_PREFIX = 'pane:';
export const TAB_ID_PREFIX = 'tab:';

/** The commands that make sense now; user-changed shortcuts are not shown. */
export function commandCandidates(): PaletteCandidate[] {
  const context = getMenuContext();
  // A command without `when` passes, as every() holds for an empty list; a context key that is
  // missing or not exactly true hides it.
  return COMMANDS.filter(
    ({ id, palette, menu, when = [] }) =>
      (palette || menu) &&
      id !== 'project.commandPalette' &&
      when.every((key) => context[key] === true) &&
      isCommandOwned(id),
  ).map(({ id, label, palette, shortcutId }) => ({
    id,
    title: palette?.label ?? label,
    group: palette?.category ?? 'Command',
    meta: shortcutId && keysOf(shortcutId),
    scope: 'command',
  }));
}

/**
 * The section's name goes into the hint, so "work" can find "General" through "Settings ›
 * Workspace".
 */
export const settingsCandidates = (): PaletteCandidate[] =>
  SETTINGS_SECTIONS.flatMap(({ group, items }) =>
    items.map(({ id, label }) => ({
      id: PANE_ID_PREFIX + id,
      title: label,
      group: 'Settings',
      hint: `Settings › ${group}`,
      scope: 'settings',
    })),
  );

/** The other projects of this window. */
export const openTabCandidates = (
  tabs: readonly OpenProjectTab[],
  activePath: string | undefined,
): PaletteCandidate[] =>
  tabs
    .filter(({ path }) => path !== activePath)
    .map(({ path, name }) => ({
      id: TAB_ID_PREFIX + path,
      title: name || basename(path),
      group: 'Open Projects',
      hint: path,
      scope: 'command',
    }));
