import type { ProjectFile } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../app/bridge';
import { rankCandidates } from '../app/palette/rankCandidates';

const NO_FILES: readonly ProjectFile[] = [];
/** By project, the last list of all its files: shown at once while a fresh one is on its way. */
const lastFiles = new Map<string, readonly ProjectFile[]>();

export function useProjectFiles(folder: string | undefined): readonly ProjectFile[] {
  const [, setFresh] = useState<readonly ProjectFile[]>();
  useEffect(() => {
    if (!folder) return;
    const visit = new AbortController();
    void bridge.fs
      ?.getAllFiles?.(folder)
      .then((files) => {
        if (!Array.isArray(files)) return;
        lastFiles.set(folder, files);
        if (!visit.signal.aborted) setFresh(files);
      })
      .catch(() => undefined); // the list of before stands
    return () => visit.abort();
  }, [folder]);
  return (folder && lastFiles.get(folder)) || NO_FILES;
}

const PREFIX = 'file:';
const GROUP = 'Files';
export const isFileCandidate = (id: string) => id.startsWith(PREFIX);
export const fileCandidatePath = (id: string) => id.slice(PREFIX.length);

/** The files among the rows of a picker that looks for something else first. */
export function fileCandidates(files: readonly ProjectFile[], query: string, limit = 30) {
  if (!query.trim()) return [];
  const candidates = files.map(({ path, name, relativePath }) => ({
    id: PREFIX + path,
    title: name,
    group: GROUP,
    hint: relativePath,
    scope: 'file' as const,
  }));
  return rankCandidates(candidates, query, { limits: { [GROUP]: limit } }).map(
    ({ id, title, group, hint }) => ({ id, title, group, hint }),
  );
}

/** "3 chats · 1 file" */
export function countLabel(count: number, files: number, one: string, many: string): string {
  const main = `${count} ${count === 1 ? one : many}`;
  return files > 0 ? `${main} · ${files} ${files === 1 ? 'file' : 'files'}` : main;
}
