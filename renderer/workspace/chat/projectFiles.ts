import type { ProjectFile } from '@brenvik/shared-types';
import { rankCandidates } from '../../app/palette/rankCandidates';

/** By project, the last list of all its files: shown at once while a fresh one is on its way. */
export const projectFileCache = new Map<string, readonly ProjectFile[]>();

const PREFIX = 'file:';
export const isFileCandidate = (id: string) => id.startsWith(PREFIX);
export const fileCandidatePath = (id: string) => id.slice(PREFIX.length);

/** The rows of a picker that also finds files. */
export function fileCandidates(files: readonly ProjectFile[], query: string, limit = 30) {
  if (!query.trim()) return [];
  const group = 'Files';
  const candidates = files.map(({ path, name, relativePath }) => ({
    id: PREFIX + path,
    title: name,
    group,
    hint: relativePath,
    scope: 'file' as const,
  }));
  return rankCandidates(candidates, query, { limits: { [group]: limit } }).map(
    ({ scope: _scope, ...row }) => row,
  );
}

/** "3 chats · 1 file" */
export function countLabel(count: number, files: number, one: string, many: string): string {
  const main = `${count} ${count === 1 ? one : many}`;
  return files > 0 ? `${main} · ${files} ${files === 1 ? 'file' : 'files'}` : main;
}
