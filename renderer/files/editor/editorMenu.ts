/*
 * Answers a context menu event in an editor with a menu shown through the bridge, then carries out
 * the choice. The entries are built anew each time, so they fit what the editor allows at that
 * moment.
 */
import type { ContextMenuItem } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { runStandardAction } from '../../app/menu/standardActions';
import type { Editor } from './CodeEditor';

const DEFINITION = 'editor.action.revealDefinition';
const FIND = 'actions.find';
const line: ContextMenuItem = { type: 'separator' };

/** The app's own menu, at the pointer. It goes with the editor. */
export function giveMenu(editor: Editor): void {
  editor.onContextMenu(({ event }) => {
    event.preventDefault();
    void showEditorMenu(editor);
  });
}

async function showEditorMenu(editor: Editor): Promise<void> {
  // Without this action, or where it is not supported, its entry and the separator after it are
  // left out.
  const definition = editor.getAction(DEFINITION);
  const isReadOnly = editor.getRawOptions().readOnly ?? false;
  const choice = await bridge.menu
    .showContext([
      ...(definition?.isSupported()
        ? [{ id: DEFINITION, label: 'Go to Definition', accelerator: 'F12' }, line]
        : []),
      { id: 'cut', label: 'Cut', accelerator: 'CmdOrCtrl+X', enabled: !isReadOnly },
      { id: 'copy', label: 'Copy', accelerator: 'CmdOrCtrl+C' },
      { id: 'paste', label: 'Paste', accelerator: 'CmdOrCtrl+V', enabled: !isReadOnly },
      line,
      { id: 'selectAll', label: 'Select All', accelerator: 'CmdOrCtrl+A' },
      { id: FIND, label: 'Find…', accelerator: 'CmdOrCtrl+F' },
    ])
    .catch(() => null);
  // The editor gets the focus before any action runs, and also when nothing was chosen. A menu
  // that fails counts as no choice, since null matches neither branch.
  editor.focus();
  if (choice === DEFINITION || choice === FIND) await editor.getAction(choice)?.run();
  else if (choice === 'cut' || choice === 'copy' || choice === 'paste' || choice === 'selectAll')
    runStandardAction(choice);
}
