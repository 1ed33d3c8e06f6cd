/*
 * Puts together a snapshot of terminals, dev servers, branch and project, and shares it between
 * callers for a short while. The returned function keeps a single entry, which a request for
 * another path or a later time replaces.
 */
import { basename } from 'node:path';
import type { AssistantStatus } from '@brenvik/shared-types';
import { currentBranch } from '../git/currentBranch';
import type { HostCore } from '../hostCore';
import { listRunningProjects } from '../runner/startProjectRunner';
import type { AssistantModel } from './assistantModel';
import { globalStateOf } from './openProjects';
import type { TerminalNames } from './terminalNames';

/** Every window asks every four seconds, and one look serves all that show the same project. */
const FRESH_MS = 2000;
type Path = string | null;

export function createWorkspaceStatus(
  { stateDir }: HostCore,
  names: TerminalNames,
  model: AssistantModel,
) {
  // Holds the promise and not its result, so callers that come while a look is under way join it.
  let latest:
    | { readonly path: Path; readonly at: number; readonly status: Promise<AssistantStatus> }
    | undefined;

  async function look(path: Path): Promise<AssistantStatus> {
    const branch = path ? await currentBranch(path) : null;
    const all = names.list();
    const busy = all.filter(({ isBusy }) => isBusy);
    const mode = model.latest();
    return {
      ...{ terminals: all.length, busy: busy.length },
      running: busy.map(({ title, program, lastCommand }) =>
        [title, program ?? lastCommand].filter(Boolean).join(': '),
      ),
      servers: listRunningProjects().map(({ projectPath, url }) => ({
        project: basename(projectPath),
        ...(url && { url }),
      })),
      branch,
      project: path ? basename(path) : null,
      ...(mode && { mode }),
    };
  }
  return (projectPath?: string): Promise<AssistantStatus> => {
    // With `||` an empty path also falls back to the active project.
    const path = projectPath || globalStateOf(stateDir).activeProjectPath;
    // Without an entry the left side is undefined, which differs even from a null path, so
    // `latest.at` is read only when there is one.
    if (latest?.path !== path || Date.now() - latest.at > FRESH_MS)
      latest = { path, at: Date.now(), status: look(path) };
    return latest.status;
  };
}
