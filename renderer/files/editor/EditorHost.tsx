import { Loading } from '../../app/controls/Loading';
import { loadOnUse } from '../../app/loadOnUse';
import type { CodeEditorProps } from './CodeEditor';
import type { DiffEditorProps } from './DiffEditor';

const waiting = <Loading>Loading editor…</Loading>;

/** An editor of one text. It fills its parent, and the component behind it is loaded with the first one. */
export const EditorHost = loadOnUse<CodeEditorProps>(
  async () => (await import('./CodeEditor')).CodeEditor,
  waiting,
);

/** Two texts and what differs between them, side by side or as one; the new one can be edited where that is wanted. */
export const DiffEditorHost = loadOnUse<DiffEditorProps>(
  async () => (await import('./DiffEditor')).DiffEditor,
  waiting,
);
