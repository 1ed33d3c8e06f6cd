/*
 * Connects one text to its language help after `active` has been true for the first time, and
 * keeps it connected when `active` turns false again. A change of text, path or project ends the
 * old connection first.
 */
import { useEffect, useState } from 'react';
import type { EditorText } from './sharedTexts';

/** Problems, completions, explanations and definitions, from the first time that somebody looks at the text. */
export function useLanguageHelp(
  text: EditorText | undefined,
  path: string,
  projectPath: string,
  active: boolean,
): void {
  const [wasSeen, setWasSeen] = useState(active);
  if (active && !wasSeen) setWasSeen(true);
  useEffect(() => {
    if (!text || !wasSeen) return;
    const visit = new AbortController();
    void import('./editorModule').then(({ connectLanguageHelp }) => {
      // The import can settle after the cleanup has run, and a listener added to an aborted signal
      // is never called, so `stop` would never run.
      if (visit.signal.aborted || text.isDisposed()) return;
      const stop = connectLanguageHelp(text, path, projectPath);
      visit.signal.addEventListener('abort', stop);
    });
    return () => visit.abort();
  }, [text, path, projectPath, wasSeen]);
}
