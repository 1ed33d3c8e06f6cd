import type { CommandId } from './commands';

/**
 * Key bindings by command id. A binding consists of modifiers and one key, joined by "+". "Mod" is Command on macOS and
 * Control elsewhere; "Ctrl" is always Control.
 */
export type ShortcutMap = Readonly<Partial<Record<CommandId, string>>>;

export const DEFAULT_SHORTCUTS = {
  'project.launcher': 'Mod+T',
  'project.commandPalette': 'Mod+Shift+P',
  'editor.save': 'Mod+S',
  'project.closeContext': 'Mod+W',
  'app.settings': 'Mod+,',
  'view.chat': 'Mod+Shift+ArrowLeft',
  'view.terminal': 'Mod+Shift+ArrowRight',
  'view.agents': 'Mod+E',
  'view.memory': 'Mod+Shift+M',
  'view.assistant': 'Mod+Shift+A',
  'surface.search': 'Mod+P',
  'sidebar.toggle': 'Mod+B',
  'panel.toggle': 'Mod+Shift+B',
  'panel.review': 'Mod+Shift+R',
  'panel.search': 'Mod+Shift+F',
  'panel.files': 'Mod+Shift+E',
  'project.switch1': 'Mod+1',
  'project.switch2': 'Mod+2',
  'project.switch3': 'Mod+3',
  'project.switch4': 'Mod+4',
  'project.switch5': 'Mod+5',
  'project.switch6': 'Mod+6',
  'project.switch7': 'Mod+7',
  'project.switch8': 'Mod+8',
  'project.switch9': 'Mod+9',
  'panel.terminal': 'Mod+Shift+T',
  'terminal.splitRight': 'Mod+D',
  'terminal.splitDown': 'Mod+Shift+D',
  'terminal.closePane': 'Mod+Shift+W',
  'terminal.zoomPane': 'Mod+Shift+Enter',
  'terminal.search': 'Mod+F',
  'terminal.navigateLeft': 'Mod+Alt+ArrowLeft',
  'terminal.navigateRight': 'Mod+Alt+ArrowRight',
  'terminal.navigateUp': 'Mod+Alt+ArrowUp',
  'terminal.navigateDown': 'Mod+Alt+ArrowDown',
} as const satisfies ShortcutMap;
