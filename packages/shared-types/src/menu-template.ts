/*
 * Turns the list of commands and the state sent by a page into a plain description of the
 * application menu. buildTemplate lays out the fixed menus and fills them with groups;
 * buildGroupItems picks the commands placed in a group, sorts them and works out their
 * accelerators and whether they are enabled. Command entries carry an id for the page, while
 * standard entries carry the name of an action instead. Nothing is stored between calls, so a
 * changed state needs a new build.
 */
import { shortcutToAccelerator } from './accelerator';
import { COMMANDS, type CommandSpec, type MenuGroup } from './commands';
import type { MenuState } from './requests/menu';

/**
 * One command placed in one group, before it becomes a MenuEntry. The separator is only a wish
 * here; buildTemplate decides whether to add it.
 */
export interface BuiltMenuItem {
  readonly id: string;
  readonly label: string;
  readonly accelerator?: string;
  readonly enabled: boolean;
  readonly separatorBefore: boolean;
}

/** Edit commands that the system's menus apply to the focused page. */
export type StandardAction =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen'
  | 'minimize'
  | 'zoomWindow'
  | 'bringAllToFront'
  | 'toggleDeveloperTools'
  | 'newWindow'
  | 'quit';

export type MenuEntry =
  | { readonly kind: 'separator' }
  | {
      /** A click sends `id` to the page, which runs the command. */
      readonly kind: 'command';
      readonly id: string;
      readonly label: string;
      readonly accelerator?: string;
      readonly enabled: boolean;
    }
  | {
      readonly kind: 'standard';
      readonly action: StandardAction;
      readonly label: string;
      readonly accelerator?: string;
    }
  | { readonly kind: 'submenu'; readonly label: string; readonly items: readonly MenuEntry[] };

export interface Menu {
  readonly label: string;
  readonly items: readonly MenuEntry[];
}

/** Used until a page has sent its state. All commands are disabled. */
export const DEFAULT_SNAPSHOT: MenuState = { shortcuts: {}, context: {}, recent: [], revision: 0 };

type Snapshot = Pick<MenuState, 'shortcuts' | 'context'>;

export function buildGroupItems(
  group: MenuGroup,
  { shortcuts, context, platform }: Snapshot & { readonly platform: string },
): BuiltMenuItem[] {
  const commands: readonly CommandSpec[] = COMMANDS;
  // A command can have several placements, and each one in this group gives its own item. flatMap
  // also makes a new array, so the sort below does not reorder COMMANDS.
  const placed = commands.flatMap((command) =>
    (command.menu ?? [])
      .filter((placement) => placement.group === group)
      .map((placement) => ({ command, placement })),
  );
  return placed
    .sort((one, other) => one.placement.order - other.placement.order)
    .map(({ command, placement }) => {
      const shortcut = command.shortcutId && shortcuts[command.shortcutId];
      // Stays undefined unless the command is eligible and the state holds a shortcut for it. The
      // item then has no `accelerator` key at all.
      const accelerator =
        command.acceleratorEligible && shortcut
          ? shortcutToAccelerator(shortcut, platform)
          : undefined;
      // A command without conditions is enabled, because `every` is true for an empty list. A flag
      // missing from the context counts as not met.
      return {
        id: command.id,
        label: placement.label ?? command.label,
        ...(accelerator && { accelerator }),
        enabled: (command.when ?? []).every((flag) => context[flag] === true),
        separatorBefore: placement.separatorBefore ?? false,
      };
    });
}

const SEPARATOR: MenuEntry = { kind: 'separator' };
const standard = (action: StandardAction, label: string, accelerator?: string): MenuEntry => ({
  kind: 'standard',
  action,
  label,
  ...(accelerator && { accelerator }),
});
/**
 * Enabled without a look at the context or the revision, unlike the entries that come from a
 * group.
 */
const command = (id: string, label: string, accelerator?: string): MenuEntry => ({
  kind: 'command',
  id,
  label,
  ...(accelerator && { accelerator }),
  enabled: true,
});

/**
 * `/home/a/garden` gives `garden`. Without a slash, lastIndexOf is -1 and the slice starts at 0,
 * so the whole text stays. A path that ends in a slash would give an empty name, so the full path
 * is used instead.
 */
const lastName = (path: string) => path.slice(path.lastIndexOf('/') + 1) || path;

/** Builds the application menu from the state that a page has sent. */
export function buildTemplate(snapshot: MenuState, platform: string): Menu[] {
  const isMac = platform === 'darwin';
  const group = (name: MenuGroup): MenuEntry[] =>
    buildGroupItems(name, { ...snapshot, platform }).flatMap((item, index) => {
      const { separatorBefore, enabled, ...rest } = item;
      // Revision 0 means that no page has sent its state, so even commands without conditions stay
      // disabled.
      const entry: MenuEntry = {
        kind: 'command',
        ...rest,
        enabled: enabled && snapshot.revision !== 0,
      };
      // The first item of a group never brings its own separator, so a group cannot open a menu
      // with one or double the fixed separator before it.
      return separatorBefore && index > 0 ? [SEPARATOR, entry] : [entry];
    });
  const recent: MenuEntry[] = snapshot.recent.map((path) =>
    command(`openRecent::${path}`, lastName(path)),
  );
  // The tests find menus by position, File at 0 and Go at 3, so a menu added before these shifts
  // them.
  return [
    {
      label: 'File',
      items: [
        standard('newWindow', 'New Window', 'CmdOrCtrl+Shift+N'),
        SEPARATOR,
        ...group('file'),
        ...(recent.length > 0
          ? [SEPARATOR, { kind: 'submenu', label: 'Open Recent', items: recent } as const]
          : []),
        ...(isMac ? [] : [SEPARATOR, standard('quit', 'Exit')]),
      ],
    },
    { label: 'Edit', items: isMac ? macEditItems() : editItems() },
    {
      label: 'View',
      items: [
        ...group('view'),
        SEPARATOR,
        standard('resetZoom', 'Actual Size', 'CmdOrCtrl+0'),
        standard('zoomIn', 'Zoom In', 'CmdOrCtrl+='),
        standard('zoomOut', 'Zoom Out', 'CmdOrCtrl+-'),
        SEPARATOR,
        standard('toggleFullScreen', 'Toggle Full Screen', isMac ? 'Control+Command+F' : 'F11'),
      ],
    },
    { label: 'Go', items: group('go') },
    { label: 'Terminal', items: group('terminal') },
    { label: 'Run', items: group('run') },
    {
      label: 'Window',
      items: [
        standard('minimize', 'Minimize'),
        standard('zoomWindow', 'Zoom'),
        SEPARATOR,
        // The page decides what to close: a tab, a shell or a pane.
        command('window.close', 'Close', 'CmdOrCtrl+W'),
        ...(isMac ? [SEPARATOR, standard('bringAllToFront', 'Bring All to Front')] : []),
      ],
    },
    {
      label: 'Help',
      items: [
        standard('toggleDeveloperTools', 'Toggle Developer Tools', 'CmdOrCtrl+Alt+I'),
        ...group('help'),
      ],
    },
  ];
}

/**
 * Used on platforms other than macOS. All entries are standard actions, so none is sent to the
 * page as a command.
 */
function editItems(): MenuEntry[] {
  return [
    standard('undo', 'Undo', 'CmdOrCtrl+Z'),
    standard('redo', 'Redo', 'CmdOrCtrl+Shift+Z'),
    SEPARATOR,
    standard('cut', 'Cut', 'CmdOrCtrl+X'),
    standard('copy', 'Copy', 'CmdOrCtrl+C'),
    standard('paste', 'Paste', 'CmdOrCtrl+V'),
    standard('delete', 'Delete'),
    SEPARATOR,
    standard('selectAll', 'Select All', 'CmdOrCtrl+A'),
  ];
}

/** Copy and Select All are sent to the page first, because the system does not know the selection in a terminal. */
function macEditItems(): MenuEntry[] {
  return [
    standard('undo', 'Undo', 'CmdOrCtrl+Z'),
    standard('redo', 'Redo', 'CmdOrCtrl+Shift+Z'),
    SEPARATOR,
    standard('cut', 'Cut', 'CmdOrCtrl+X'),
    command('edit.copy', 'Copy', 'CmdOrCtrl+C'),
    standard('paste', 'Paste', 'CmdOrCtrl+V'),
    standard('pasteAndMatchStyle', 'Paste and Match Style', 'CmdOrCtrl+Shift+V'),
    standard('delete', 'Delete'),
    command('edit.selectAll', 'Select All', 'CmdOrCtrl+A'),
  ];
}
