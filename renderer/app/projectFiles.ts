import type { ProjectFile } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from './bridge';
import type { PaletteCandidate } from './palette/paletteMatch';
import { rankCandidates } from './palette/rankCandidates';

const PREFIX = 'file:';
export const isFileCandidate = (id: string) => id.startsWith(PREFIX);
export const fileCandidatePath = (id: string) => id.slice(PREFIX.length);

const candidateOf = ({ path, name, relativePath }: ProjectFile): PaletteCandidate => ({
  id: PREFIX + path,
  title: name,
  group: 'Files',
  hint: relativePath,
  scope: 'file',
});

const NO_FILES: readonly PaletteCandidate[] = [];
/** By project, the last list of all its files: shown at once while a fresh one is on its way. */
const lastFiles = new Map<
  string,
  { readonly found: readonly ProjectFile[]; readonly files: readonly PaletteCandidate[] }
>();

/** All files of a folder, asked for anew each time one is given. */
export function useProjectFiles(folder: string | undefined): readonly PaletteCandidate[] {
  const [, setFresh] = useState<readonly PaletteCandidate[]>();
  useEffect(() => {
    if (!folder) return;
    const visit = new AbortController();
    void bridge.fs
      ?.getAllFiles?.(folder)
      .then((found) => {
        if (!Array.isArray(found)) return;
        const last = lastFiles.get(folder);
        const files = found === last?.found ? last.files : found.map(candidateOf);
        lastFiles.set(folder, { found, files });
        if (!visit.signal.aborted) setFresh(files);
      })
      .catch(() => undefined); // the list of before stands
    return () => visit.abort();
  }, [folder]);
  return (folder && lastFiles.get(folder)?.files) || NO_FILES;
}

/** The files among the rows of a picker that looks for something else first. */
export const fileCandidates = (files: readonly PaletteCandidate[], query: string) =>
  query.trim() ? rankCandidates(files, query, { limitPerGroup: 30 }) : [];
