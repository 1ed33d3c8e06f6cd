import { execFile } from 'node:child_process';
import { chmod, copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { failure, messageOf, type Result } from '@brenvik/shared-types';
import { appleScriptText, shellWord } from './quoted';

export const CLI_INSTALL_PATH = '/usr/local/bin/brenvik';

const FIND_MAC_APP = `app=""
for candidate in "/Applications/Brenvik.app/Contents/MacOS/Brenvik" "$HOME/Applications/Brenvik.app/Contents/MacOS/Brenvik"; do
  if [ -x "$candidate" ]; then app=("$candidate"); break; fi
done
if [ -z "$app" ]; then
  echo "brenvik: Brenvik.app not found in /Applications or ~/Applications." >&2
  exit 1
fi`;

/**
 * Starts the application itself, not through the system's opener: so a running instance receives the folder.
 * `command` is how this application is started where it is no macOS bundle.
 */
export function cliScript(platform: string, command: readonly string[]): string {
  const find = platform === 'darwin' ? FIND_MAC_APP : `app=(${command.map(shellWord).join(' ')})`;
  return `#!/usr/bin/env bash
set -euo pipefail
argument="\${1:-.}"
if [ "$argument" = "." ]; then
  target="$PWD"
elif [ -d "$argument" ]; then
  target="$(cd -- "$argument" && pwd)"
else
  target="$(realpath -- "$argument" 2>/dev/null || printf '%s' "$argument")"
fi
${find}
"\${app[@]}" "$target" >/dev/null 2>&1 &
`;
}

export async function installCli(): Promise<Result> {
  const entry = process.argv[1] ?? '';
  // Nobody else can plant or swap a file in a fresh folder of our own.
  const staging = await mkdtemp(join(tmpdir(), 'brenvik-cli-'));
  const staged = join(staging, 'brenvik');
  try {
    const script = cliScript(process.platform, [process.execPath, entry]);
    await writeFile(staged, script, { flag: 'wx', mode: 0o755 });
    await mkdir(dirname(CLI_INSTALL_PATH), { recursive: true });
    await copyFile(staged, CLI_INSTALL_PATH);
    await chmod(CLI_INSTALL_PATH, 0o755);
    return { success: true };
  } catch (error) {
    const refused = (error as NodeJS.ErrnoException).code === 'EACCES';
    if (!refused || process.platform !== 'darwin') return failure(messageOf(error));
    // The staged copy is removed at the end of this function.
    return await installAsAdministrator(staged);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

/** One expression for the system's script runner: the path is quoted for the shell and then for the script. */
export function administratorExpression(staged: string): string {
  const target = shellWord(CLI_INSTALL_PATH);
  const command = `mkdir -p /usr/local/bin && cp ${shellWord(staged)} ${target} && chmod 755 ${target}`;
  return `do shell script ${appleScriptText(command)} with administrator privileges`;
}

async function installAsAdministrator(staged: string): Promise<Result> {
  return promisify(execFile)('osascript', ['-e', administratorExpression(staged)]).then(
    () => ({ success: true }) as const,
    () => failure('Administrator permission required to install to /usr/local/bin.'),
  );
}
