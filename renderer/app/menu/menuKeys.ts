import type { MenuState } from '@brenvik/shared-types';
import { COMMANDS } from '@brenvik/shared-types/commands';
import {
  buildTemplate,
  type MenuEntry,
  type StandardAction,
} from '@brenvik/shared-types/menu-template';
import { useEffect } from 'react';
import { flushSync } from 'react-dom';
import { bridge } from '../bridge';
import { FEATURE_COMMANDS } from '../features/features';
import { menuState } from '../menuState';
import { isInTerminal, onPageKey } from '../pageKeys';
import { isMac, keyFromEvent, matchesShortcut } from '../shortcuts';
import { isWebMode } from '../webMode';
import { runMenuEntry } from './menuActions';

/** The menu names its arrow keys without the word. */
export const shortcutOf = (accelerator: string) =>
  accelerator.replace(/\b(Left|Right|Up|Down)$/, 'Arrow$1');

/** The focused field does these itself, and knows best how. */
const LEFT_TO_THE_FIELD: ReadonlySet<string> = new Set<
  StandardAction | 'edit.copy' | 'edit.selectAll'
>([
  'undo',
  'redo',
  'cut',
  'copy',
  'paste',
  'pasteAndMatchStyle',
  'delete',
  'selectAll',
  'edit.copy',
  'edit.selectAll',
]);

/** These answer to Command and to Control on every platform. */
const EITHER_MODIFIER: ReadonlySet<string> = new Set([
  'app.settings',
  'project.commandPalette',
  'view.assistant',
  'view.agents',
]);

const IS_ZOOM = /^(zoomIn|zoomOut|resetZoom)$/;

interface KeyEntry {
  readonly entry: MenuEntry;
  readonly name: string;
  readonly shortcut: string;
}

function keyEntries(state: MenuState, platform: string): KeyEntry[] {
  const found: KeyEntry[] = [];
  for (const { items } of buildTemplate(state, platform)) {
    for (const entry of items) {
      if (!('accelerator' in entry) || !entry.accelerator) continue;
      const name = entry.kind === 'command' ? entry.id : entry.action;
      const isEnabled = entry.kind === 'standard' || entry.enabled;
      if (isEnabled && !LEFT_TO_THE_FIELD.has(name))
        found.push({ entry, name, shortcut: shortcutOf(entry.accelerator) });
    }
  }
  // Some commands have a key and no place in the menu.
  for (const { id, label, menu, shortcutId, acceleratorEligible, when = [] } of COMMANDS) {
    const shortcut =
      !menu && acceleratorEligible !== false && shortcutId && state.shortcuts[shortcutId];
    if (shortcut && when.every((flag) => state.context[flag]))
      found.push({ entry: { kind: 'command', id, label, enabled: true }, name: id, shortcut });
  }
  for (const { id, label, keys } of state.context.hasProject ? FEATURE_COMMANDS : [])
    if (keys && !COMMANDS.some((known) => known.id === id))
      found.push({
        entry: { kind: 'command', id, label, enabled: true },
        name: id,
        shortcut: keys,
      });
  return found;
}

type KeyPress = Parameters<typeof matchesShortcut>[0];

/** Where the focus is, as far as it decides whose key it is. */
type KeyPlace = 'terminal' | 'text' | 'page';

function isForThePlace(press: KeyPress, place: KeyPlace): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey } = press;
  // Control and a letter is what a shell is operated with. There the app's keys need Command, or Shift as well.
  // Of Ctrl+, no shell ever hears.
  const key = keyFromEvent(press);
  if (place === 'terminal') return ctrlKey && !metaKey && !altKey && !shiftKey && key !== ',';
  // Such keys move through text and select it.
  return place === 'text' && /^(Arrow|Home|End|Backspace|Delete)/.test(key ?? '');
}

/** What a key starts in the menu now; nothing for a key that belongs to the focused field or shell. */
function menuEntryFor(
  press: KeyPress,
  place: KeyPlace,
  state: MenuState,
  platform: string,
): MenuEntry | undefined {
  if (isForThePlace(press, place)) return undefined;
  const mac = platform === 'darwin';
  const matches = ({ name, shortcut }: KeyEntry) =>
    matchesShortcut(press, shortcut, mac) ||
    // "+" is where most keyboards have Zoom In; in a terminal Shift makes a key of the shell one of the app.
    ((name === 'zoomIn' || (place === 'terminal' && IS_ZOOM.test(name))) &&
      matchesShortcut(press, `Shift+${shortcut}`, mac)) ||
    (place === 'page' && EITHER_MODIFIER.has(name) && matchesShortcut(press, shortcut, !mac));
  return keyEntries(state, platform).find(matches)?.entry;
}

function placeOf(target: EventTarget | null): KeyPlace {
  if (!(target instanceof HTMLElement)) return 'page';
  if (isInTerminal(target)) return 'terminal';
  return target.isContentEditable || target.matches('input, textarea, select') ? 'text' : 'page';
}

/**
 * The keys of the menu. No system menu takes them before the page, so this is their one road, and a component that
 * wants a key of the menu for itself need only handle it first.
 */
export const useMenuKeys = () => useEffect(() => onPageKey(runMenuKey), []);

function runMenuKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.isComposing) return;
  if (!event.ctrlKey && !event.metaKey && !/^F\d+$/.test(event.key)) return;
  const platform = bridge.app?.getPlatform?.() ?? (isMac() ? 'darwin' : 'linux');
  const entry = menuEntryFor(event, placeOf(event.target), menuState(), platform);
  // An ordinary browser zooms and opens windows itself.
  if (!entry || (entry.kind === 'standard' && isWebMode())) return;
  event.preventDefault();
  // A screen may listen for the same key: it must run its command once.
  event.stopImmediatePropagation();
  const isZoom = entry.kind === 'standard' && entry.action.startsWith('zoom');
  // What the key opens is there before the next key is.
  if (!event.repeat || isZoom) flushSync(() => runMenuEntry(entry));
}
