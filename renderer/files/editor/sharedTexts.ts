import type { editor, Uri } from 'monaco-editor/editor';
import { editorLanguageFor } from './editorLanguage';
import { monaco } from './monaco';

export type EditorText = editor.ITextModel;

const holders = new WeakMap<EditorText, number>();

/** A path of the disk, or one of a view's own, such as "merge:///garden/tides.ts". */
export function textAddress(path: string): Uri {
  const [, scheme, inner] = /^([a-z-]+):\/\/(\/.*)$/s.exec(path) ?? [];
  return scheme && inner ? monaco.Uri.from({ scheme, path: inner }) : monaco.Uri.file(path);
}

/** A text of its own, in the language of that path. Who makes it ends it. */
export function createText(content: string, path: string, address?: Uri): EditorText {
  return monaco.editor.createModel(content, editorLanguageFor(path), address);
}

/**
 * The text of that path, with its undo history. All who hold it share it; the first one says how it begins, and it goes
 * with the last one.
 */
export function holdText(path: string, begin: string) {
  const address = textAddress(path);
  const known = monaco.editor.getModel(address);
  const text = known ?? createText(begin, path, address);
  holders.set(text, (holders.get(text) ?? 0) + 1);
  return {
    text,
    isNew: known === null,
    release() {
      const left = (holders.get(text) ?? 1) - 1;
      holders.set(text, left);
      if (left === 0) text.dispose();
    },
  };
}
