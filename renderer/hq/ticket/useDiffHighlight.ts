import { useEffect, useState } from 'react';
import type { DiffRow } from '../../files/review/unifiedDiff';
import { HIGHLIGHT_MAX_ROWS, languageForPath } from '../store/diffs';
import { colorDiff, type DiffColors } from './diffColors';

const PLAIN: DiffColors = new Map();

/** The colours of a file's diff. Until they are there, and for an unknown language, the text is plain. */
export function useDiffHighlight(rows: readonly DiffRow[], path: string): DiffColors {
  const [found, setFound] = useState<{ rows: readonly DiffRow[]; colors: DiffColors }>();
  const language = rows.length > HIGHLIGHT_MAX_ROWS ? undefined : languageForPath(path);
  useEffect(() => {
    if (!language) return;
    const visit = new AbortController();
    void colorDiff(rows, language).then((colors) => {
      if (!visit.signal.aborted) setFound({ rows, colors });
    });
    return () => visit.abort();
  }, [rows, language]);
  return found?.rows === rows && language ? found.colors : PLAIN;
}
