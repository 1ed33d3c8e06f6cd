import { execFile } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join, relative } from 'node:path';
import { promisify } from 'node:util';
import { userStateDir } from '@brenvik/state';
import type { AgentRights } from './agentOrder';
import { agentEnvironment } from './program/agentEnvironment';
import { openRegistries, REGISTRY_ENVIRONMENT, withRegistries } from './registries';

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
const HIDDEN_FILES = [
  ...['.netrc', '.git-credentials', '.npmrc', '.pypirc', '.claude.json'],
  ...['.cargo/credentials', '.cargo/credentials.toml'],
];
/** Below the home folder: what installed programs need. */
const PROGRAM_FOLDERS = [
  ...['.nvm', '.volta', '.asdf', '.bun', '.deno', '.cargo', '.rustup', '.pyenv', '.rbenv', 'go'],
  ...['.sdkman', '.dotnet', '.pub-cache', '.npm-global', '.gradle/wrapper', '.m2/repository'],
  ...['.local/bin', '.local/lib', '.local/share/mise', '.local/share/pnpm'],
];
/** Other people's files, and other disks. */
const FOREIGN_FOLDERS = ['/home', '/Users', '/mnt', '/media'];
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

export interface SandboxRights
  extends Pick<AgentRights, 'edit' | 'network' | 'registries' | 'sees' | 'isScratch'> {
  /** The only folder that the command can change, besides an empty one for temporary files. */
  readonly folder: string;
}

/** A project's secrets are in files that git ignores, or in the address from which it was cloned. */
function secretsIn(folder: string): string[] {
  try {
    const names = readdirSync(folder).filter((name) => /^\.env(?!\.example$)(\.|$)/.test(name));
    const config = join(folder, '.git/config');
    const hasKey =
      existsSync(config) && /:\/\/[^/\s]*@|extraheader/i.test(readFileSync(config, 'utf8'));
    return [...names.map((name) => join(folder, name)), ...(hasKey ? [config] : [])];
  } catch {
    return []; // it is no folder, or gone
  }
}

/** Puts empty folders over the user's files, and shows only those that are needed. */
async function onlySeeing(sees: readonly string[]): Promise<string[]> {
  const home = homedir();
  const { PATH = '' } = await agentEnvironment();
  const isInHome = (path: string) => path !== home && !relative(home, path).startsWith('..');
  const programs = [
    ...PROGRAM_FOLDERS.map((name) => join(home, name)),
    ...[...PATH.split(delimiter), dirname(dirname(process.execPath))].filter(isInHome),
  ];
  return [
    ...[...FOREIGN_FOLDERS, home].filter(existsSync).flatMap((path) => ['--tmpfs', path]),
    ...[...programs, ...sees].flatMap((path) => ['--ro-bind-try', path, path]),
    ...sees.flatMap(secretsIn).flatMap((path) => ['--ro-bind', '/dev/null', path]),
  ];
}

const shell = (command: string) => ['/bin/sh', '-c', command];

/** The program and arguments that run a shell command in a sandbox. */
export async function sandboxedCommand(
  command: string,
  { folder, edit, network, registries, sees, isScratch }: SandboxRights,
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
  const hasRegistries = registries && !network;
  const secrets = Object.keys(await agentEnvironment()).filter((name) => SECRET_NAME.test(name));
  return [
    ...['bwrap', '--ro-bind', '/', '/', '--dev', '/dev', '--proc', '/proc', '--tmpfs', '/tmp'],
    // The sockets of the system's services are there, and would carry commands out of the sandbox.
    ...['--tmpfs', '/run', '--ro-bind-try', '/run/systemd/resolve', '/run/systemd/resolve'],
    ...(sees ? await onlySeeing(sees) : []),
    ...empty(hidden.filter(isAround)),
    ...[edit || isScratch ? '--bind' : '--ro-bind', folder, folder],
    ...empty(hidden.filter((path) => !isAround(path))),
    ...files.flatMap((path) => ['--ro-bind', '/dev/null', path]),
    ...(edit || isScratch ? fixed.flatMap((path) => ['--ro-bind-try', path, path]) : []),
    ...[...secrets, ...AGENT_SECRETS].flatMap((name) => ['--unsetenv', name]),
    // Package managers keep downloads in the home folder, which cannot be changed.
    ...['--setenv', 'XDG_CACHE_HOME', '/tmp/cache', '--setenv', 'npm_config_cache', '/tmp/npm'],
    ...['--unshare-all', ...(network ? ['--share-net'] : []), '--die-with-parent', '--new-session'],
    ...(hasRegistries ? [...(await openRegistries()), ...REGISTRY_ENVIRONMENT] : []),
    ...['--chdir', folder, '--', ...(hasRegistries ? withRegistries(command) : shell(command))],
  ];
}

/** One word of a shell line. */
export const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

/** The same for a program that runs shell lines. */
export async function sandboxedLine(command: string, rights: SandboxRights): Promise<string> {
  return (await sandboxedCommand(command, rights)).map(quoted).join(' ');
}
