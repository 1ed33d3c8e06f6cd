/** Everything that needs the editor itself, in one piece: `EditorHost.tsx` and `openFiles.ts` load it on first use. */
export { CodeEditor } from './CodeEditor';
export { DiffEditor } from './DiffEditor';
export { connectLanguageHelp } from './languageHelp';
export { holdText } from './sharedTexts';
