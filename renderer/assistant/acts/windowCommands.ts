/*
 * Carries out the assistant's commands on the window's terminals and opens files in its editor,
 * and answers with ok and a sentence. Whatever changes what the window shows takes its turn
 * through inTurn, while the wait for a new shell's process happens after that turn, so a slow
 * shell does not hold up the next act. Foreseen refusals are returned; an error from
 * reachWorkspace goes on to the caller.
 */
import type { WindowCommand, WindowCommandResult } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { dispatchWhenOwned } from '../../app/commandBus';
import { basename } from '../../app/format';
import { openWorkspace } from '../../workspace/openWorkspace';
import { openShell } from './performAction';
import { inTurn, openProjectAt, reachWorkspace, type WindowHands } from './reachWorkspace';
import { shellStarted } from './shellTyping';

/** What the assistant's model is told. */
type Told = Omit<WindowCommandResult, 'id'>;
type Command<Kind> = Extract<WindowCommand['command'], { readonly kind: Kind }>;
type Hands = () => WindowHands;

const LONGEST_TITLE = 60;
/**
 * The character that Ctrl+L sends, on which common shells redraw an empty screen.
 */
const FORM_FEED = '\f';

const ok = (detail: string): Told => ({ ok: true, detail });
const no = (detail: string): Told => ({ ok: false, detail });

/** Opens, arranges and ends the shells of the window. */
export async function runWindowCommand(
  command: WindowCommand['command'],
  hands: Hands,
): Promise<Told> {
  // Opening and splitting take their turn themselves, for their first part. The other commands run
  // inside one turn from start to end.
  switch (command.kind) {
    case 'new':
      return openNew(command, hands);
    case 'split':
      return split(command, hands);
    case 'open-file':
      return inTurn(() => openFile(command, hands));
    default:
      return inTurn(() => changeShell(command, hands));
  }
}

async function openNew({ projectPath, cwd, title = '' }: Command<'new'>, hands: Hands) {
  const { id, folder } = await inTurn(async () => {
    const workspace = await reachWorkspace(hands, projectPath);
    // A project that is not open has no list of shells. The shell still starts in its folder.
    const isOpen = openProjectAt(hands(), projectPath) !== undefined;
    // The first that is set wins: the named folder, then a project that is not open, then the
    // workspace in front. With '/code/shed' in front and '/code/garden' not open, the shell is
    // listed in shed and starts in garden. If no project was named, the middle part is undefined
    // and falls through.
    const folder = cwd || (!isOpen && projectPath) || workspace.projectPath;
    return { id: openShell(workspace, folder, title.slice(0, LONGEST_TITLE)), folder };
  });
  return tellOpened(id, folder, title.trim() ? `Opened "${title}".` : 'Opened a terminal.');
}

async function split({ direction }: Command<'split'>, hands: Hands): Promise<Told> {
  const opened = await inTurn(async () => {
    const { actions, shells, show, projectPath } = await reachWorkspace(hands);
    // Looked up before the new shell is created, so a refusal leaves no stray shell behind.
    const focused = actions.focusedPane() ?? shells.activeId;
    if (!focused) return undefined;
    const id = shells.create();
    actions.split(focused, direction, id);
    show('terminal');
    return { id, projectPath };
  });
  if (!opened) return no('No terminal is focused to split from.');
  return tellOpened(opened.id, opened.projectPath, `Split ${direction}.`);
}

/**
 * The id is told on failure too: the shell is already listed by then, and the model can close it
 * by that id.
 */
async function tellOpened(terminalId: string, folder: string, detail: string): Promise<Told> {
  const started = await shellStarted(terminalId, folder);
  return started.success ? { ...ok(detail), terminalId } : { ...no(started.error), terminalId };
}

async function openFile({ file, projectPath }: Command<'open-file'>, hands: Hands): Promise<Told> {
  // Comes first so that the project's workspace is in front when the file is offered.
  await reachWorkspace(hands, projectPath);
  return (await dispatchWhenOwned('file.open', file))
    ? ok(`Opened ${basename(file)} in the editor.`)
    : no('Nothing claimed the file — the panel may not be mounted yet.');
}

async function changeShell(
  command: Command<'close' | 'focus' | 'clear' | 'rename'>,
  hands: Hands,
): Promise<Told> {
  const { terminalId } = command;
  // Reads the workspace that is open now and does not switch projects, so a shell of another
  // project is refused. With no workspace at all the same refusal follows.
  const { shells } = openWorkspace() ?? {};
  if (!shells?.sessions.some(({ id }) => id === terminalId))
    return no("That terminal is not in this window's rail.");
  switch (command.kind) {
    case 'close':
      shells.close(terminalId);
      return ok('Closed it. Whatever was running in it has stopped.');
    case 'rename': {
      // Trimmed before it is cut, so leading blanks do not use up the 60 characters.
      const title = command.title.trim().slice(0, LONGEST_TITLE);
      if (!title) return no('An empty name is not a name.');
      shells.rename(terminalId, title);
      return ok(`Renamed it to "${title}".`);
    }
    case 'focus': {
      // Settings or the launcher may cover the workspace; this brings it forward before the shell
      // is shown.
      const { actions, show } = await reachWorkspace(hands);
      actions.show(terminalId);
      show('terminal');
      return ok('Brought it to the front.');
    }
    case 'clear':
      await bridge.terminal.write(terminalId, FORM_FEED).catch(() => false);
      return ok('Cleared its screen. What it printed is still in the scrollback you can read.');
    default:
      return no('Unknown terminal command.');
  }
}
