import type { Stop } from '@brenvik/shared-types/stop';
import type { editor } from 'monaco-editor/editor';
import type { Monaco } from '../editor/monaco';
import type { EditorText } from '../editor/sharedTexts';

/** TypeScript's number for "Merge conflict marker encountered." */
const isAboutMarkers = ({ code, message }: editor.IMarker) =>
  String(typeof code === 'object' ? code.value : code) === '1185' ||
  /merge conflict marker/i.test(message);

/** Language servers take the markers for mistakes. The file's own editor shares its text, and with it their remarks. */
export function hideMarkerProblems(monaco: Monaco, text: EditorText): Stop {
  function hide() {
    const problems = monaco.editor.getModelMarkers({ resource: text.uri });
    for (const owner of new Set(problems.filter(isAboutMarkers).map((problem) => problem.owner))) {
      const others = problems.filter((one) => one.owner === owner && !isAboutMarkers(one));
      monaco.editor.setModelMarkers(text, owner, others);
    }
  }
  hide();
  const listening = monaco.editor.onDidChangeMarkers((changed) => {
    if (changed.some((uri) => uri.toString() === text.uri.toString())) hide();
  });
  return () => listening.dispose();
}
