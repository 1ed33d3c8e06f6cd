import type { AppCommand, SavedProject } from '@brenvik/shared-types';
import { COMMANDS } from '@brenvik/shared-types/commands';
import { dispatchAppCommand } from '../../app/commandBus';
import { basename } from '../../app/format';
import { isFolderGone, knownProjects } from '../../app/projectList';
import type { useTheme } from '../../app/theme';
import { runGitOperation, type Told } from './gitOperations';
import type { WindowHands } from './reachWorkspace';

/** What the app's root offers to the assistant, as it was last drawn. */
export interface AppHands
  extends WindowHands,
    Pick<ReturnType<typeof useTheme>, 'setMode' | 'setColorTheme'> {
  /** Opens a folder as a project, or goes to it. */
  readonly show: (path: string, name?: string) => void;
}

const ok = (detail: string): Told => ({ ok: true, detail });
const no = (detail: string): Told => ({ ok: false, detail });

/** Uses the app's own controls, as the user could. */
export async function runAppCommand(
  command: AppCommand['command'],
  hands: () => AppHands,
): Promise<Told> {
  switch (command.kind) {
    case 'command':
      // The window has more commands than a menu shows. They are for its own components.
      return COMMANDS.some(({ id }) => id === command.command) &&
        dispatchAppCommand(command.command)
        ? ok('Done.')
        : no('That control is not available right now.');
    case 'open-project-path': {
      const { path } = command;
      if (await isFolderGone(path)) return no(`There is no folder at ${path}.`);
      hands().show(path);
      return ok(`Opened ${basename(path)}.`);
    }
    case 'switch-project':
      return switchProject(command.name, hands());
    case 'git':
      return runGitOperation(command);
    case 'appearance':
      if (command.mode) hands().setMode(command.mode);
      if (command.colorTheme) hands().setColorTheme(command.colorTheme);
      return ok('Appearance changed.');
    default:
      return no('Unknown command.');
  }
}

type Named = Pick<SavedProject, 'name' | 'path'>;

/** A whole name is better than a part of one, and a name better than a path. */
function findProject<Project extends Named>(
  projects: readonly Project[],
  name: string,
): Project | undefined {
  const query = name.trim().toLowerCase();
  const nameOf = (project: Named) => project.name.toLowerCase();
  return (
    projects.find((project) => nameOf(project) === query) ??
    projects.find((project) => nameOf(project).includes(query)) ??
    projects.find(({ path }) => path.toLowerCase().includes(query))
  );
}

function switchProject(name: string, { tabs, select, show }: AppHands): Told {
  const open = findProject(tabs, name);
  if (open) {
    select(open.path);
    return ok(`Switched to ${open.name}.`);
  }
  const known = knownProjects().filter(({ path }) => !tabs.some((tab) => tab.path === path));
  const closed = findProject(known, name);
  if (closed) {
    show(closed.path, closed.name);
    return ok(`Opened ${closed.name}.`);
  }
  const names = [...tabs, ...known].map((project) => project.name).join(', ') || 'none';
  return no(`No project matches "${name}". Known: ${names}.`);
}
