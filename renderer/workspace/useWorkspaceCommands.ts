/*
 * Binds command names to actions on the open project. Layout commands go through change, which
 * applies a step from workspaceView.ts to the current view, while shells, chats and git get the
 * path or id they need. A new chat starts in projectPath, but the git commands run in
 * workingFolder, so the two must not be swapped.
 */
import { useCommandHandlers } from '../app/commandBus';
import type { Surface } from '../app/features/feature';
import { startNewChat } from '../chat/feature';
import type { useShellsHere } from './shells/useShellsHere';
import { SURFACES } from './surfaces';
import { gitCommands } from './useGitCommands';
import type { useWorkspaceView } from './useWorkspaceView';
import { openDialog, openFullScreen, toggleSidebar } from './workspaceView';

interface WorkspaceCommandsOptions {
  readonly surface: Surface;
  readonly projectPath: string;
  readonly workingFolder: string;
  readonly onChoose: (surfaceId: string) => void;
  readonly onTogglePanel: () => void;
  readonly change: ReturnType<typeof useWorkspaceView>[1];
  readonly shellsHere: ReturnType<typeof useShellsHere>;
}

/** Handles the commands of the workspace while a project is open. */
export function useWorkspaceCommands(options: WorkspaceCommandsOptions): void {
  const { surface, change, shellsHere, onChoose } = options;
  // Surfaces of the mode switch get no view command here. A surface with the id x that stays in
  // this list answers to view.x and ends in onChoose('x').
  const projectSurfaces = SURFACES.filter(({ chosenIn }) => chosenIn !== 'mode switch');

  useCommandHandlers({
    'sidebar.toggle': () => change(toggleSidebar),
    // In the mode of the agents, their own screen handles it.
    'panel.toggle': surface.chosenIn === 'mode switch' ? undefined : options.onTogglePanel,
    'surface.search': surface.picker && (() => change(openDialog, 'picker')),
    ...Object.fromEntries(projectSurfaces.map(({ id }) => [`view.${id}`, () => onChoose(id)])),
    'chat.new': () => startNewChat(options.projectPath),
    'terminal.new': () => shellsHere.createInFront(),
    'terminal.show': (id) => typeof id === 'string' && shellsHere.goTo(id),
    'editor.fullscreen': () => change(openFullScreen, 'files'),
    ...gitCommands(options.workingFolder),
  });
}
