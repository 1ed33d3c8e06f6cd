/*
 * Finds the repository of a folder and hands it to a callback, if wanted together with a file path
 * checked and rewritten for git. When either step fails, its failure is the answer and the
 * callback does not run.
 */
import type { GitResult } from '@brenvik/shared-types';
import { pathsFromTop } from './pathsFromTop';
import { findRepository, type Repository } from './repository';

type Act<T extends object> = (repository: Repository) => Promise<GitResult<T>>;
type ActOnFile<T extends object> = (repository: Repository, path: string) => Promise<GitResult<T>>;

export async function lookAt<T extends object>(
  dirPath: string,
  look: Act<T>,
): Promise<GitResult<T>> {
  const found = await findRepository(dirPath);
  return found.success ? look(found.repository) : found;
}

/** `act` gets the path as git knows it. */
export async function ofFile<T extends object>(
  repository: Repository,
  given: string,
  act: ActOnFile<T>,
): Promise<GitResult<T>> {
  const checked = pathsFromTop(repository, [given]);
  // One path goes in, so on success one comes out, at index 0.
  return checked.success ? act(repository, checked.paths[0] ?? '') : checked;
}

export const lookAtFile = <T extends object>(dirPath: string, path: string, look: ActOnFile<T>) =>
  lookAt(dirPath, (repository) => ofFile(repository, path, look));
