/** The menu enables a command, and the palette lists it, only while all its conditions are true. */
export type WhenKey =
  | 'hasProject'
  | 'hasOpenProjects'
  | 'hasEditorTab'
  | 'canCloseContext'
  | 'isTerminalView'
  | 'hasActiveTerminal'
  | 'hasDevServer'
  | 'hasUpdate'
  | 'isRepo';

/**
 * A closed set, so a placement in a misspelt group is a type error. A new group has to be added
 * here before a row of the table can use it.
 */
export type MenuGroup = 'file' | 'view' | 'go' | 'terminal' | 'run' | 'help';

/**
 * One position of a command in the application menu. The group and the number decide where it
 * stands, not the row's place in the table: `view.agents` with order 15 is written before
 * `view.memory` with order 12.
 */
export interface MenuPlacement {
  readonly group: MenuGroup;
  /** Unique within the group. The menu has its own order. */
  readonly order: number;
  /**
   * Belongs to the first item of a section, not to the last item of the section before it. In the
   * `file` group the items 20, 30 and 40 carry it, so an item that is to open one of these
   * sections with a lower number, such as 29 before Save, has to take the flag over from the item
   * that had it.
   */
  readonly separatorBefore?: boolean;
  readonly label?: string;
}

/**
 * Where and under which words the command palette lists the command. Unlike a menu placement it
 * has no number, so the table gives no explicit order for the palette.
 */
export interface PalettePlacement {
  /**
   * Free text, so a misspelt category is not a type error and simply becomes another category. It
   * need not follow the prefix of the id: `panel.terminal` is under Terminal, `update.check` under
   * View and `settings.wordWrap` under Editor.
   */
  readonly category: string;
  /**
   * Wording for the palette, where the menu around the item is missing and a short label would say
   * too little. `view.chat` is "Chat" in its row but "Show Chat" here. Rows such as
   * `sidebar.toggle` leave it out and have only the label of the command.
   */
  readonly label?: string;
}

/**
 * One row of the command table. The type parameter exists because the ids are derived from the
 * table itself: the table is checked as `CommandSpec<string>`, since a check against `CommandId`
 * would make the type depend on itself. Other code leaves the parameter out and gets the exact
 * ids.
 */
export interface CommandSpec<Id extends string = CommandId> {
  /**
   * The name by which the rest of the program refers to the command. It has to be unique, but the
   * type does not check this: two rows with the same id merge into one member of `CommandId`
   * without an error.
   */
  readonly id: Id;
  readonly label: string;
  /**
   * A list, so that one command could stand in several places, although each row of the table has
   * at most one placement. Rows without it, such as `chat.new` or `git.pull`, are not in the menu.
   */
  readonly menu?: readonly MenuPlacement[];
  /**
   * Left out for commands that the palette does not list, such as `editor.save` and
   * `project.commandPalette`, which would be an entry for the palette within itself.
   */
  readonly palette?: PalettePlacement;
  /**
   * Names the shortcut of the command and not the key itself; the table holds no keys. Each row
   * that has one repeats its own id here. The type demands only some existing id, so a copied row
   * that keeps the old value still compiles and points to the shortcut of another command.
   */
  readonly shortcutId?: Id;
  /**
   * The menu receives the key of an accelerator before the page does. False leaves the key to the page, where the
   * editor and the terminals use it, or to the menu's Close item.
   */
  readonly acceleratorEligible?: boolean;
  /**
   * Left out when the command is available at any time, such as `project.open` or `app.settings`.
   * The keys are joined with "and"; there is no way to express "or", so such a case needs a
   * `WhenKey` of its own, in the way `canCloseContext` is one key.
   */
  readonly when?: readonly WhenKey[];
}

/**
 * Nine commands that differ only in their number, from `project.switch1` to `project.switch9`.
 * They have neither a menu placement nor a palette entry, which leaves the key as their way in.
 * The `as const` on the numbers and on both templates keeps the literal types; without it the id
 * would be a plain `string`, and `CommandId` would widen to `string` and no longer catch a
 * misspelt id anywhere.
 */
const projectSwitches = ([1, 2, 3, 4, 5, 6, 7, 8, 9] as const).map((position) => ({
  id: `project.switch${position}` as const,
  label: `Switch to Project ${position}`,
  shortcutId: `project.switch${position}` as const,
  when: ['hasOpenProjects'] as const,
}));

/**
 * The single source of the commands and of their ids: a new row extends `CommandId` by itself. `as
 * const` keeps each id as a literal, and `satisfies` checks the shape of the rows without widening
 * them, which a type annotation would do. Within a menu group an `order` may appear only once, and
 * the gaps between the numbers leave room: `terminal.new` took 5 to stand before 10. The type does
 * not check this rule, so compare the other rows of the group before choosing a number.
 */
const table = [
  {
    id: 'project.open',
    label: 'Open Project…',
    menu: [{ group: 'file', order: 10 }],
    palette: { category: 'Project', label: 'Open Project Folder' },
  },
  {
    id: 'project.add',
    label: 'Add Project…',
    menu: [{ group: 'file', order: 11 }],
    palette: { category: 'Project', label: 'Add Project to Window' },
  },
  {
    id: 'project.launcher',
    label: 'All Projects…',
    menu: [{ group: 'file', order: 12 }],
    palette: { category: 'Project', label: 'Open Project Launcher' },
    shortcutId: 'project.launcher',
    acceleratorEligible: true,
  },
  {
    id: 'project.commandPalette',
    label: 'Command Palette…',
    menu: [{ group: 'file', order: 20, separatorBefore: true }],
    shortcutId: 'project.commandPalette',
    acceleratorEligible: true,
  },
  {
    id: 'editor.save',
    label: 'Save',
    menu: [{ group: 'file', order: 30, separatorBefore: true }],
    shortcutId: 'editor.save',
    acceleratorEligible: false,
    when: ['hasEditorTab'],
  },
  {
    id: 'project.closeContext',
    label: 'Close Tab',
    menu: [{ group: 'file', order: 31 }],
    palette: { category: 'View', label: 'Close Active Tab' },
    shortcutId: 'project.closeContext',
    acceleratorEligible: false,
    when: ['canCloseContext'],
  },
  {
    id: 'app.settings',
    label: 'Settings…',
    menu: [{ group: 'file', order: 40, separatorBefore: true }],
    palette: { category: 'Settings', label: 'Open Settings' },
    shortcutId: 'app.settings',
    acceleratorEligible: true,
  },
  {
    id: 'view.chat',
    label: 'Chat',
    menu: [{ group: 'view', order: 10 }],
    palette: { category: 'View', label: 'Show Chat' },
    shortcutId: 'view.chat',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'view.terminal',
    label: 'Terminals',
    menu: [{ group: 'view', order: 11 }],
    palette: { category: 'View', label: 'Show Terminals' },
    shortcutId: 'view.terminal',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'view.agents',
    label: 'Toggle Agents',
    menu: [{ group: 'view', order: 15 }],
    palette: { category: 'View', label: 'Toggle Editor / Agents' },
    shortcutId: 'view.agents',
    acceleratorEligible: true,
  },
  {
    id: 'view.memory',
    label: 'Memory',
    menu: [{ group: 'view', order: 12 }],
    palette: { category: 'View', label: 'Show Memory' },
    shortcutId: 'view.memory',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'view.assistant',
    label: 'Assistant',
    menu: [{ group: 'view', order: 14 }],
    palette: { category: 'View', label: 'Show Assistant' },
    shortcutId: 'view.assistant',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'surface.search',
    label: 'Search This Surface…',
    menu: [{ group: 'view', order: 13 }],
    palette: { category: 'View', label: 'Search Chats or Shells' },
    shortcutId: 'surface.search',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'sidebar.toggle',
    label: 'Toggle Sidebar',
    menu: [{ group: 'view', order: 20, separatorBefore: true }],
    palette: { category: 'View' },
    shortcutId: 'sidebar.toggle',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'panel.toggle',
    label: 'Toggle Side Panel',
    menu: [{ group: 'view', order: 21 }],
    palette: { category: 'View' },
    shortcutId: 'panel.toggle',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'panel.review',
    label: 'Review Changes',
    menu: [{ group: 'view', order: 22 }],
    palette: { category: 'View', label: 'Open Review Tab' },
    shortcutId: 'panel.review',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'panel.search',
    label: 'Search in Files…',
    menu: [{ group: 'view', order: 23 }],
    palette: { category: 'View', label: 'Search in Files' },
    shortcutId: 'panel.search',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'panel.files',
    label: 'File Column',
    menu: [{ group: 'view', order: 24 }],
    palette: { category: 'View', label: 'Toggle File Column' },
    shortcutId: 'panel.files',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'editor.fullscreen',
    label: 'Full Screen Files',
    menu: [{ group: 'view', order: 25 }],
    palette: { category: 'View', label: 'Open Files Full Screen' },
    when: ['hasProject'],
  },
  {
    id: 'project.nextTab',
    label: 'Next Project',
    menu: [{ group: 'go', order: 10 }],
    palette: { category: 'Project' },
    when: ['hasOpenProjects'],
  },
  {
    id: 'project.prevTab',
    label: 'Previous Project',
    menu: [{ group: 'go', order: 11 }],
    palette: { category: 'Project' },
    when: ['hasOpenProjects'],
  },
  ...projectSwitches,
  {
    id: 'terminal.new',
    label: 'New Terminal',
    menu: [{ group: 'terminal', order: 5 }],
    palette: { category: 'Terminal', label: 'New Terminal' },
    when: ['hasProject'],
  },
  {
    id: 'panel.terminal',
    label: 'New Terminal in Panel',
    menu: [{ group: 'terminal', order: 10 }],
    palette: { category: 'Terminal' },
    shortcutId: 'panel.terminal',
    acceleratorEligible: true,
    when: ['hasProject'],
  },
  {
    id: 'terminal.splitRight',
    label: 'Split Right',
    menu: [{ group: 'terminal', order: 20, separatorBefore: true }],
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.splitRight',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.splitDown',
    label: 'Split Down',
    menu: [{ group: 'terminal', order: 21 }],
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.splitDown',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.closePane',
    label: 'Close Pane',
    menu: [{ group: 'terminal', order: 22 }],
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.closePane',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.zoomPane',
    label: 'Zoom Pane',
    menu: [{ group: 'terminal', order: 23 }],
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.zoomPane',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.search',
    label: 'Find in Terminal…',
    menu: [{ group: 'terminal', order: 30, separatorBefore: true }],
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.search',
    acceleratorEligible: false,
    when: ['hasActiveTerminal'],
  },
  {
    id: 'terminal.dictate',
    label: 'Dictate into Terminal',
    menu: [{ group: 'terminal', order: 31 }],
    palette: { category: 'Terminal', label: 'Dictate into Terminal (start / stop)' },
    when: ['hasActiveTerminal'],
  },
  {
    id: 'terminal.navigateLeft',
    label: 'Focus Pane Left',
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.navigateLeft',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.navigateRight',
    label: 'Focus Pane Right',
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.navigateRight',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.navigateUp',
    label: 'Focus Pane Up',
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.navigateUp',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  {
    id: 'terminal.navigateDown',
    label: 'Focus Pane Down',
    palette: { category: 'Terminal' },
    shortcutId: 'terminal.navigateDown',
    acceleratorEligible: false,
    when: ['isTerminalView'],
  },
  { id: 'chat.new', label: 'New Chat', palette: { category: 'Chat' }, when: ['hasProject'] },
  {
    id: 'run.startDevServer',
    label: 'Start Dev Server',
    menu: [{ group: 'run', order: 10 }],
    palette: { category: 'Run' },
    when: ['hasProject'],
  },
  {
    id: 'run.stopDevServer',
    label: 'Stop Dev Server',
    menu: [{ group: 'run', order: 11 }],
    palette: { category: 'Run' },
    when: ['hasDevServer'],
  },
  {
    id: 'update.check',
    label: 'Check for Updates',
    menu: [{ group: 'help', order: 10 }],
    palette: { category: 'View' },
  },
  {
    id: 'update.install',
    label: 'Restart to Update',
    menu: [{ group: 'help', order: 11 }],
    palette: { category: 'View' },
    when: ['hasUpdate'],
  },
  {
    id: 'window.reload',
    label: 'Reload Window',
    menu: [{ group: 'help', order: 20, separatorBefore: true }],
    palette: { category: 'View' },
  },
  {
    id: 'settings.wordWrap',
    label: 'Toggle Word Wrap',
    palette: { category: 'Editor' },
    when: ['hasEditorTab'],
  },
  {
    id: 'settings.minimap',
    label: 'Toggle Minimap',
    palette: { category: 'Editor' },
    when: ['hasEditorTab'],
  },
  {
    id: 'settings.lineNumbers',
    label: 'Toggle Line Numbers',
    palette: { category: 'Editor' },
    when: ['hasEditorTab'],
  },
  {
    id: 'settings.stickyScroll',
    label: 'Toggle Sticky Scroll',
    palette: { category: 'Editor' },
    when: ['hasEditorTab'],
  },
  {
    id: 'settings.bracketColors',
    label: 'Toggle Bracket Colorization',
    palette: { category: 'Editor' },
    when: ['hasEditorTab'],
  },
  {
    id: 'git.stageAll',
    label: 'Stage All Changes',
    palette: { category: 'Git' },
    when: ['isRepo'],
  },
  {
    id: 'git.unstageAll',
    label: 'Unstage All Changes',
    palette: { category: 'Git' },
    when: ['isRepo'],
  },
  { id: 'git.pull', label: 'Pull', palette: { category: 'Git' }, when: ['isRepo'] },
  { id: 'git.push', label: 'Push', palette: { category: 'Git' }, when: ['isRepo'] },
  { id: 'git.fetch', label: 'Fetch', palette: { category: 'Git' }, when: ['isRepo'] },
  {
    id: 'git.refresh',
    label: 'Refresh Git Status',
    palette: { category: 'Git' },
    when: ['isRepo'],
  },
] as const satisfies readonly CommandSpec<string>[];

/**
 * The union of the ids of all rows, including the nine that are spread into the table. Renaming a
 * row therefore turns each typed use of the old id into a compile error. The assignment to
 * `COMMANDS` below is also a check: there the rows must fit `CommandSpec` with this union, so a
 * `shortcutId` that names no command fails at that line, although `satisfies` with `string` has
 * let it pass.
 */
export type CommandId = (typeof table)[number]['id'];

/** All commands that a menu item, the command palette or a key can run. */
export const COMMANDS: readonly CommandSpec[] = table;
