import { realpath } from 'node:fs/promises';
import { basename, isAbsolute, resolve } from 'node:path';
import { isWithinFolder } from '@brenvik/shared-types';
import { loadGlobalState, NEW_STATE } from '@brenvik/state';

export const globalStateOf = (stateDir: string) => loadGlobalState(stateDir) ?? NEW_STATE;

const matching = (open: readonly string[], named: string) => {
  const name = named.trim().toLowerCase();
  return (
    open.find((path) => path === resolve(named.trim())) ??
    open.find((path) => basename(path).toLowerCase() === name) ??
    open.find((path) => basename(path).toLowerCase().includes(name))
  );
};
export const isOpenProject = (stateDir: string, named: string) =>
  matching(globalStateOf(stateDir).openProjectPaths, named) !== undefined;

/** The open project that a model names by its path or its name, or the one in front. Throws a sentence for the model. */
export function openProject(stateDir: string, named: unknown, inFront: string | undefined): string {
  const { openProjectPaths: open, activeProjectPath } = globalStateOf(stateDir);
  const names = open.map((path) => basename(path)).join(', ') || 'none';
  if (typeof named !== 'string' || !named.trim()) {
    const path = inFront ?? activeProjectPath;
    if (path) return path;
    throw new Error(`Say which project you mean. Open projects: ${names}.`);
  }
  const found = matching(open, named);
  if (found) return found;
  throw new Error(`No open project is called ${JSON.stringify(named)}. Open projects: ${names}.`);
}

/** The file that a model may read: in an open project, or given by the user. A link leads nowhere else. */
export async function readablePath(
  stateDir: string,
  named: unknown,
  inFront: string | undefined,
  given: readonly string[],
): Promise<string> {
  if (typeof named !== 'string' || !named.trim()) throw new Error('Say which file you mean.');
  const { openProjectPaths: open } = globalStateOf(stateDir);
  const path = isAbsolute(named)
    ? resolve(named)
    : resolve(openProject(stateDir, undefined, inFront), named);
  const real = await realpath(path).catch(() => undefined);
  if (!real) throw new Error(`There is no ${JSON.stringify(named)}.`);
  for (const folder of [...open, ...given]) {
    if (isWithinFolder(real, await realpath(folder).catch(() => folder))) return real;
  }
  throw new Error(`${JSON.stringify(named)} is in none of the open projects.`);
}
