import type { Settings } from '@brenvik/shared-types';
import type { editor } from 'monaco-editor/editor';

export type EditorOptions = editor.IStandaloneEditorConstructionOptions & {
  /** The editor reads it under this name alone, and for all texts of the page. */
  readonly 'bracketPairColorization.enabled'?: boolean;
};

/** How code looks wherever it stands in an editor. */
export const EDITOR_OPTIONS = {
  fontFamily: 'var(--font-mono)',
  fontSize: 14,
  lineHeight: 1.7,
  fontLigatures: false,
  tabSize: 2,
  wordWrap: 'on',
  padding: { top: 8, bottom: 12 },
  scrollbar: { verticalScrollbarSize: 10, horizontalScrollbarSize: 10, useShadows: false },
  minimap: { enabled: false },
  renderLineHighlight: 'none',
  scrollBeyondLastLine: false,
  smoothScrolling: true,
  overviewRulerLanes: 0,
  overviewRulerBorder: false,
  lineNumbersMinChars: 4,
  automaticLayout: true,
  // Hints and suggestions may reach beyond a narrow column.
  fixedOverflowWidgets: true,
  gotoLocation: { multipleDefinitions: 'goto' },
  // The words of a file are no suggestions for its next one.
  wordBasedSuggestions: 'off',
  // Other alphabets are no fault; what cannot be seen, and what reverses a line, still shows.
  unicodeHighlight: { ambiguousCharacters: false },
  unusualLineTerminators: 'off',
} as const satisfies EditorOptions;

/** What the commands of the palette switch, "Toggle Word Wrap" and its like. */
export function chosenOptions(settings: Settings | undefined): EditorOptions {
  const chosen = settings?.editor;
  if (!chosen) return {};
  return {
    wordWrap: chosen.wordWrap,
    lineNumbers: chosen.lineNumbers,
    minimap: { enabled: chosen.minimap },
    stickyScroll: { enabled: chosen.stickyScroll, maxLineCount: 3 },
    'bracketPairColorization.enabled': chosen.bracketPairColorization,
  };
}
