import { useWindowEvent } from '../../app/windowEvents';
import type { Editor } from './CodeEditor';

/** The entries of the app's Edit menu work on the editor that has the focus: the browser knows nothing of its text. */
export function useEditMenu(editors: () => readonly Editor[]): void {
  const focused = () => editors().find((editor) => editor.hasTextFocus());
  useWindowEvent('brenvik:select-all-request', (_request, take) => {
    const editor = focused();
    if (!editor) return;
    take();
    editor.trigger('menu', 'editor.action.selectAll', null);
  });
  useWindowEvent('brenvik:edit-request', (request, take) => {
    const editor = focused();
    if (!editor) return;
    take();
    if (typeof request !== 'string') editor.trigger('menu', 'paste', { text: request.insert });
    else editor.trigger('menu', request === 'delete' ? 'deleteRight' : request, null);
  });
}
