// The package's own list of this feature leaves out the suggestions themselves.
import 'monaco-editor/editor/contrib/suggest/browser/suggestController';
import 'monaco-editor/features/bracketMatching/register';
import 'monaco-editor/features/clipboard/register';
import 'monaco-editor/features/codeEditor/register';
import 'monaco-editor/features/codicon/register';
import 'monaco-editor/features/comment/register';
import 'monaco-editor/features/cursorUndo/register';
import 'monaco-editor/features/diffEditor/register';
import 'monaco-editor/features/dnd/register';
import 'monaco-editor/features/find/register';
import 'monaco-editor/features/folding/register';
import 'monaco-editor/features/gotoError/register';
import 'monaco-editor/features/gotoLine/register';
import 'monaco-editor/features/gotoSymbol/register';
import 'monaco-editor/features/hover/register';
import 'monaco-editor/features/indentation/register';
import 'monaco-editor/features/lineSelection/register';
import 'monaco-editor/features/linesOperations/register';
import 'monaco-editor/features/links/register';
import 'monaco-editor/features/longLinesHelper/register';
import 'monaco-editor/features/multicursor/register';
import 'monaco-editor/features/readOnlyMessage/register';
import 'monaco-editor/features/smartSelect/register';
import 'monaco-editor/features/snippet/register';
import 'monaco-editor/features/stickyScroll/register';
import 'monaco-editor/features/toggleTabFocusMode/register';
import 'monaco-editor/features/unicodeHighlighter/register';
import 'monaco-editor/features/wordHighlighter/register';
import 'monaco-editor/features/wordOperations/register';
import 'monaco-editor/features/wordPartOperations/register';
import 'monaco-editor/languages/definitions/cpp/register';
import 'monaco-editor/languages/definitions/css/register';
import 'monaco-editor/languages/definitions/go/register';
import 'monaco-editor/languages/definitions/html/register';
import 'monaco-editor/languages/definitions/ini/register';
import 'monaco-editor/languages/definitions/java/register';
import 'monaco-editor/languages/definitions/javascript/register';
import 'monaco-editor/languages/definitions/kotlin/register';
import 'monaco-editor/languages/definitions/less/register';
import 'monaco-editor/languages/definitions/markdown/register';
import 'monaco-editor/languages/definitions/python/register';
import 'monaco-editor/languages/definitions/ruby/register';
import 'monaco-editor/languages/definitions/rust/register';
import 'monaco-editor/languages/definitions/scss/register';
import 'monaco-editor/languages/definitions/shell/register';
import 'monaco-editor/languages/definitions/sql/register';
import 'monaco-editor/languages/definitions/swift/register';
import 'monaco-editor/languages/definitions/typescript/register';
import 'monaco-editor/languages/definitions/xml/register';
import 'monaco-editor/languages/definitions/yaml/register';
import * as monaco from 'monaco-editor/editor';
import EditorWorker from 'monaco-editor/editor/editor.worker?worker';
import { jsonDefaults } from 'monaco-editor/languages/features/json/register';
import { bridge } from '../../app/bridge';
import { dispatchAppCommand } from '../../app/commandBus';
import { followAppTheme } from './editorTheme';
import { requestEditorReveal } from './revealRequests';

/** Diffs, links and words are worked out beside the page. */
self.MonacoEnvironment = { getWorker: () => new EditorWorker() };
// Colours alone: everything else of this language would start a second worker.
jsonDefaults.setModeConfiguration({ tokens: true });
// Runs while the module loads, so whoever imports `monaco` from here finds the page's theme
// already set before creating an editor.
followAppTheme(monaco);

// A key of the app's menu, which the editor takes on Linux alone; elsewhere the same command has the second one.
const { KeyMod, KeyCode } = monaco;
// A null command takes the editor's own binding off the key, so the press is left to the app. The
// condition on the second key keeps it to an editor that has the focus and may be written in.
monaco.editor.addKeybindingRules([
  { keybinding: KeyMod.CtrlCmd | KeyMod.Shift | KeyCode.KeyA, command: null },
  {
    keybinding: KeyMod.Shift | KeyMod.Alt | KeyCode.KeyA,
    command: 'editor.action.blockComment',
    when: 'editorTextFocus && !editorReadonly',
  },
]);

// Asked when a link in a text is followed. False passes the link on to the editor's other openers,
// true ends the search.
monaco.editor.registerLinkOpener({
  async open({ scheme, ...link }) {
    // Anchored at both ends, so "https" passes while "file" or a longer word that merely begins
    // with "http" does not.
    if (!/^(https?|mailto)$/.test(scheme)) return false;
    // The address is put together again from its parts. Without `true` the editor would encode it
    // further, turning the "=" of a query into "%3D", which some sites do not understand.
    await bridge.shell?.openExternal?.(monaco.Uri.from({ scheme, ...link }).toString(true));
    return true;
  },
});
/** A definition in another file opens as every other file does. */
monaco.editor.registerEditorOpener({
  // Asked when the editor wants to show a place, such as a definition, with `source` as the editor
  // it starts from.
  openCodeEditor(source, address, place) {
    // Within the same text the editor moves there by itself, and addresses that are not files have
    // no path to open; false leaves both to the editor.
    if (address.scheme !== 'file' || address.toString() === source.getModel()?.uri.toString())
      return false;
    const { lineNumber, column } =
      place && 'startLineNumber' in place
        ? { lineNumber: place.startLineNumber, column: place.startColumn }
        : { lineNumber: 1, column: 1, ...place };
    // Left before the command is sent, so the place is already known when the file opens. Both use
    // the same path.
    requestEditorReveal({ path: address.fsPath, line: lineNumber, column });
    // The answer of the command becomes the opener's own, and tells the editor whether the place
    // was taken care of.
    return dispatchAppCommand('file.open', address.fsPath);
  },
});

/**
 * Import the editor from here, not from the package: only then have the features, languages,
 * worker, theme and openers above been set up.
 */
export { monaco };
/**
 * A type alone, so `editorTheme.ts` can name the editor without loading this module in a circle.
 */
export type Monaco = typeof monaco;
