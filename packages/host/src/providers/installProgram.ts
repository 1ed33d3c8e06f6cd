/*
 * Installs agent programs by running their makers' scripts, and holds the table of where those
 * scripts are. `installProgram` downloads a script, writes it to a temporary folder, runs it and
 * then looks for the program. Along the way `run` reports the latest line of output through
 * `tell`. Expected failures come back as a `Result` with a message for the user.
 */
import { spawn } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { failure, type InstallProgress, type Result } from '@brenvik/shared-types';
import { agentEnvironment } from '../agents/program/agentEnvironment';
import { type AgentProgramName, findProgram } from '../agents/program/findProgram';
import { lastLineOf } from './programs';

const isWindows = process.platform === 'win32';
/**
 * 25 minutes for the whole run of the script. The download has its own limit of one minute.
 */
const LONGEST_MS = 25 * 60_000;

interface Installer {
  /** The maker's script, if there is one for this system. It installs for the user only, and checks what it downloads. */
  readonly script?: string;
  /**
   * The maker's page with instructions, present even where no script is.
   */
  readonly page: string;
}
const scriptAt = (address: string) => `${address}.${isWindows ? 'ps1' : 'sh'}`;
/**
 * Keyed by the program names, so a new name does not compile until it has an entry here.
 */
export const INSTALLERS: Readonly<Record<AgentProgramName, Installer>> = {
  claude: {
    script: scriptAt('https://claude.ai/install'),
    page: 'https://code.claude.com/docs/en/setup',
  },
  codex: {
    script: scriptAt('https://chatgpt.com/codex/install'),
    page: 'https://developers.openai.com/codex/cli',
  },
  copilot: {
    script: isWindows ? undefined : 'https://gh.io/copilot-install',
    page: 'https://docs.github.com/copilot/how-tos/set-up/install-copilot-cli',
  },
  'cursor-agent': {
    script: `https://cursor.com/install${isWindows ? '?win32=true' : ''}`,
    page: 'https://cursor.com/docs/cli/installation',
  },
  gemini: { page: 'https://github.com/google-gemini/gemini-cli#-installation' },
  grok: { script: scriptAt('https://x.ai/cli/install'), page: 'https://x.ai/cli' },
  kimi: {
    script: scriptAt('https://code.kimi.com/kimi-code/install'),
    page: 'https://www.kimi.com/code',
  },
  qwen: {
    script: scriptAt(
      'https://qwen-code-assets.oss-cn-hangzhou.aliyuncs.com/installation/install-qwen-standalone',
    ),
    page: 'https://github.com/QwenLM/qwen-code#installation',
  },
};

/** What the user would type for the same. */
export function installCommand(program: AgentProgramName): string | undefined {
  // Undefined where there is no script for this system.
  const { script } = INSTALLERS[program];
  if (!script) return undefined;
  return isWindows ? `irm '${script}' | iex` : `curl -fsSL ${script} | bash`;
}

/**
 * Gives undefined for a reply that is no script, and rejects when the network fails or the minute
 * is over. The caller treats both alike. PowerShell scripts have no fixed first line, so on
 * Windows only text that starts like markup is ruled out.
 */
async function download(address: string): Promise<string | undefined> {
  const response = await fetch(address, { signal: AbortSignal.timeout(60_000) });
  const text = await response.text();
  // A page that explains an error, or asks to sign in to a network, is no script.
  const isScript = response.ok && (isWindows ? !/^\s*</.test(text) : text.startsWith('#!'));
  return isScript ? text : undefined;
}

/** Runs the installer of the program's maker. `script` is its address. */
export async function installProgram(
  program: AgentProgramName,
  tell: (progress: Omit<InstallProgress, 'providerId'>) => void,
  signal: AbortSignal,
  script = INSTALLERS[program].script,
): Promise<Result> {
  if (!script) return failure('This program has to be installed by hand.');
  tell({ phase: 'Downloading' });
  const text = await download(script).catch(() => undefined);
  if (!text) return failure(`The installer could not be loaded from ${new URL(script).host}.`);
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-install-'));
  try {
    const file = join(folder, isWindows ? 'install.ps1' : 'install.sh');
    // Only the owner can read or write the file. It needs no right to execute, as the shell gets
    // it as an argument.
    await writeFile(file, text, { mode: 0o600 });
    const [command, ...args] = isWindows
      ? ['powershell', '-NoProfile', '-ExecutionPolicy', 'Bypass', '-File', file]
      : ['bash', file];
    tell({ phase: 'Installing' });
    const { code, output } = await run(command, args, tell, signal);
    // The code is null if the script could not start or was stopped, and that counts as a failure
    // too.
    if (code !== 0) return failure(lastLineOf(output) || 'Install failed');
    // An exit code of 0 is not enough: the program must also be found.
    return (await findProgram(program))
      ? { success: true }
      : failure('The installer has ended, but the program was not found afterwards.');
  } finally {
    // Runs after failures as well, so no script is left behind.
    await rm(folder, { recursive: true, force: true });
  }
}

async function run(
  command: string,
  args: readonly string[],
  tell: (progress: Omit<InstallProgress, 'providerId'>) => void,
  signal: AbortSignal,
): Promise<{ readonly code: number | null; readonly output: string }> {
  // Without an input, nothing can ask for a password.
  const child = spawn(command, args, {
    cwd: homedir(),
    env: await agentEnvironment(),
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
    signal: AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]),
  });
  // Both streams are joined here. Only the last 20,000 characters are kept, so a talkative
  // installer cannot fill the memory.
  let output = '';
  function read(text: string): void {
    // Progress bars redraw their line with a carriage return. As a newline, it makes each redraw a
    // line of its own, and the last one is told.
    output = (output + stripVTControlCharacters(text).replaceAll('\r', '\n')).slice(-20_000);
    const line = lastLineOf(output);
    if (!line) return;
    // "42.5%" gives 42. Without a match the value is NaN, which fails the comparison below just as
    // 150 does, so no percentage is told.
    const percent = Number(/(\d{1,3})(?:\.\d+)?\s?%/.exec(line)?.[1] ?? Number.NaN);
    tell({ phase: 'Installing', line, ...(percent <= 100 && { percent }) });
  }
  // With the encoding set, a character that is split between two chunks arrives whole.
  child.stdout.setEncoding('utf8').on('data', read);
  child.stderr.setEncoding('utf8').on('data', read);
  return new Promise((resolve) => {
    // Also reached when the signal aborts the run. A "close" that follows changes nothing, as the
    // promise is settled.
    child.on('error', () => resolve({ code: null, output }));
    // "close" comes after both streams have ended, so the output is complete.
    child.on('close', (code) => resolve({ code, output }));
  });
}
