/*
 * Opens, reveals and trashes files and starts terminals for pages. Paths pass `safeShellPath`,
 * which works on the text alone and throws on refusal; opening a file also goes through
 * `openableFile`, which follows links and checks the target again. Later failures are reported
 * differently: opening answers with a text, the terminal with a `Result`.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, extname, resolve } from 'node:path';
import { failure, isWithinFolder, messageOf, type Result } from '@brenvik/shared-types';
import { currentShell } from '../currentShell';
import { hostHandle } from '../host';
import { openExternal } from '../openExternal';

/** Pages may only use paths in the user's home folder. */
export function safeShellPath(path: string, home = homedir()): string {
  // `resolve` would turn an empty path into the working directory.
  if (path === '' || path.includes('\0')) throw new Error('Invalid path');
  // Removes ".." before the comparison: "/home/ada/../eve" becomes "/home/eve", which is not
  // within "/home/ada". The home folder itself is allowed.
  const resolved = resolve(path);
  if (!isWithinFolder(resolved, home)) throw new Error('Access denied');
  return resolved;
}

/** The real path of a file. A link named like a document could lead to a program, which opening it would run. */
export async function openableFile(
  path: string,
  home = homedir(),
): Promise<Result<{ path: string }>> {
  // Stands outside the catch below, so a path outside the home rejects instead of giving "Not
  // found".
  const asked = safeShellPath(path, home);
  // The home folder itself may be a link, as on machines that keep it on another disk.
  const real = await Promise.all([realpath(asked), realpath(home)])
    .then(([target, realHome]) => safeShellPath(target, realHome))
    .catch(() => undefined);
  // Covers a missing file and a link that leads out of the home alike, so the answer does not tell
  // which it was.
  if (real === undefined) return failure('Not found');
  // "notes.md" leading to "run.sh" is refused, while "also.MD" leading to "plan.md" passes,
  // because case is ignored.
  if (extname(real).toLowerCase() !== extname(asked).toLowerCase()) {
    return failure('Refused: the file is a link to another kind of file');
  }
  // The caller gets the checked target, not the link, which could point elsewhere by the time it
  // is opened.
  return { success: true, path: real };
}

type Command = readonly [program: string, ...args: string[]];

/**
 * The commands in the order in which they are tried. The folder is an argument of its own, so
 * spaces in it need no quoting.
 */
export function terminalCommands(folder: string, platform: string): readonly Command[] {
  if (platform === 'darwin') return [['open', '-a', 'Terminal', folder]];
  if (platform === 'win32') return [['wt', '-d', folder]];
  return [
    ['x-terminal-emulator', '--working-directory', folder],
    ['gnome-terminal', '--working-directory', folder],
    ['konsole', '--workdir', folder],
    ['xfce4-terminal', '--working-directory', folder],
  ];
}

async function spawnDetached([program, ...args]: Command): Promise<boolean> {
  const child = spawn(program, args, { detached: true, stdio: 'ignore' });
  // `once` rejects if the child emits "error" first, as it does for a program that is not
  // installed. True means that the process started, not that a terminal is visible.
  const started = await once(child, 'spawn').then(
    () => true,
    () => false,
  );
  // Lets the host exit while the terminal is still running.
  child.unref();
  return started;
}

async function openInTerminal(path: string): Promise<Result> {
  const asked = safeShellPath(path);
  // A missing path counts as no folder, so the terminal opens in its parent, as it does for a
  // file.
  const isFolder = await stat(asked).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
  const folder = isFolder ? asked : dirname(asked);
  for (const command of terminalCommands(folder, process.platform)) {
    if (await spawnDetached(command)) return { success: true };
  }
  return failure('No supported terminal application found');
}

export function registerShellChannels(): void {
  hostHandle('shell:openExternal', (_event, address) => openExternal(address));
  hostHandle('shell:openPath', async (_event, path) => {
    const file = await openableFile(path);
    // An empty string means success on this channel, so a failure has to be a text.
    if (!file.success) return file.error;
    return currentShell()
      .system.openExternal(file.path)
      .then(() => '', messageOf);
  });
  hostHandle('shell:revealItem', (_event, path) =>
    currentShell().system.reveal(safeShellPath(path)),
  );
  hostHandle('shell:trashItem', (_event, path) => {
    const asked = safeShellPath(path);
    // `safeShellPath` lets the home folder through, but it must not go to the trash. The path is
    // already resolved, so a trailing slash makes no difference.
    if (asked === homedir()) throw new Error('Access denied');
    return currentShell().system.trash(asked);
  });
  hostHandle('shell:openInTerminal', (_event, path) => openInTerminal(path));
}
