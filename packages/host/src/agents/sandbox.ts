import { execFile } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, relative } from 'node:path';
import { promisify } from 'node:util';
import { userStateDir } from '@brenvik/state';
import { agentEnvironment } from './program/agentEnvironment';

/** Below the home folder: keys, sign-ins and the settings of agents, which could give them other rights. */
export const HIDDEN_FOLDERS = [
  ...['.ssh', '.gnupg', '.aws', '.azure', '.kube', '.docker', '.password-store', '.mozilla'],
  ...[
    '.claude',
    '.codex',
    '.gemini',
    '.cursor',
    '.grok',
    '.kimi',
    '.kimi-code',
    '.qwen',
    '.copilot',
  ],
  ...['.config/gh', '.config/gcloud', '.config/op', '.local/share/keyrings'],
  ...['.config/google-chrome', '.config/chromium'],
];
const HIDDEN_FILES = ['.netrc', '.git-credentials', '.npmrc', '.pypirc', '.claude.json'];
const SECRET_NAME = /KEY|TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIAL|AUTH(?!OR)/i;
/** Claude Code has them when the user chose a key. */
const AGENT_SECRETS = ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN'];

let probe: Promise<boolean> | undefined;

/** Some systems have the program, but do not let it work. */
export function hasSandbox(): Promise<boolean> {
  const args = ['--ro-bind', '/', '/', '--unshare-all', 'true'];
  probe ??= promisify(execFile)('bwrap', args, { timeout: 5000 }).then(
    () => true,
    () => false,
  );
  return probe;
}

export interface SandboxRights {
  /** The only folder that the command can change, besides an empty one for temporary files. */
  readonly folder: string;
  readonly edit: boolean;
  readonly network: boolean;
}

/** The program and arguments that run a shell command in a sandbox. */
export async function sandboxedCommand(
  command: string,
  { folder, edit, network }: SandboxRights,
): Promise<readonly string[]> {
  const inHome = (name: string) => join(homedir(), name);
  const hidden = [...HIDDEN_FOLDERS.map(inHome), userStateDir()].filter((path) => existsSync(path));
  const files = HIDDEN_FILES.map(inHome).filter((path) => existsSync(path));
  // The folder can itself lie in a hidden one. It is then shown again, and nothing else of that folder.
  const isAround = (path: string) => !relative(path, folder).startsWith('..');
  const empty = (paths: readonly string[]) => paths.flatMap((path) => ['--tmpfs', path]);
  // Git runs later what stands there, outside of the sandbox.
  const git = join(folder, '.git');
  // In a working tree it is a file that names the repository.
  const isTree = statSync(git, { throwIfNoEntry: false })?.isFile() === true;
  const fixed = isTree ? [git] : ['hooks', 'config'].map((name) => join(git, name));
  const secrets = Object.keys(await agentEnvironment()).filter((name) => SECRET_NAME.test(name));
  return [
    ...['bwrap', '--ro-bind', '/', '/', '--dev', '/dev', '--proc', '/proc', '--tmpfs', '/tmp'],
    // The sockets of the system's services are there, and would carry commands out of the sandbox.
    ...['--tmpfs', '/run', '--ro-bind-try', '/run/systemd/resolve', '/run/systemd/resolve'],
    ...empty(hidden.filter(isAround)),
    ...[edit ? '--bind' : '--ro-bind', folder, folder],
    ...empty(hidden.filter((path) => !isAround(path))),
    ...files.flatMap((path) => ['--ro-bind', '/dev/null', path]),
    ...(edit ? fixed.flatMap((path) => ['--ro-bind-try', path, path]) : []),
    ...[...secrets, ...AGENT_SECRETS].flatMap((name) => ['--unsetenv', name]),
    // Package managers keep downloads in the home folder, which cannot be changed.
    ...['--setenv', 'XDG_CACHE_HOME', '/tmp/cache', '--setenv', 'npm_config_cache', '/tmp/npm'],
    ...['--unshare-all', ...(network ? ['--share-net'] : []), '--die-with-parent', '--new-session'],
    ...['--chdir', folder, '--', '/bin/sh', '-c', command],
  ];
}

/** One word of a shell line. */
export const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

/** The same for a program that runs shell lines. */
export async function sandboxedLine(command: string, rights: SandboxRights): Promise<string> {
  return (await sandboxedCommand(command, rights)).map(quoted).join(' ');
}
