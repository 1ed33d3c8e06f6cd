import type { EditorSettings } from '@brenvik/shared-types';
import { bridge } from './bridge';
import { type CommandHandlers, useCommandHandlers } from './commandBus';
import { updateSettings, useSettings } from './settings';
import { raiseEvent } from './windowEvents';

/**
 * Commands that work on every screen; `own` are those that only the app's root can do. Without them nobody is signed in,
 * and little else is left.
 */
export function useAppCommands(own: CommandHandlers | undefined): void {
  const editor = useSettings().settings?.editor;

  // Before the settings are there, nobody knows what the other value would be.
  const change = (patch: Partial<EditorSettings>) =>
    editor && void updateSettings({ editor: { ...editor, ...patch } });
  const other = (name: 'wordWrap' | 'lineNumbers') => (editor?.[name] === 'on' ? 'off' : 'on');

  const signedIn = own && {
    'project.closeContext': () => raiseEvent('brenvik:close-request'),
    'settings.wordWrap': () => change({ wordWrap: other('wordWrap') }),
    'settings.lineNumbers': () => change({ lineNumbers: other('lineNumbers') }),
    'settings.minimap': () => change({ minimap: !editor?.minimap }),
    'settings.stickyScroll': () => change({ stickyScroll: !editor?.stickyScroll }),
    'settings.bracketColors': () =>
      change({ bracketPairColorization: !editor?.bracketPairColorization }),
    ...own,
  };
  useCommandHandlers({
    // What the updater has to say comes as its status.
    'update.check': () => bridge.update?.check?.().catch(() => undefined),
    'update.install': () => bridge.update?.install?.().catch(() => undefined),
    'window.reload': () => location.reload(),
    ...signedIn,
  });
}
