import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import type { LaunchConfig, SignInOptions } from './launchAgent';
import { windowsTool } from './runTool';

const RUN_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';

/** One entry for each state directory, as each has its own launcher. */
export function runEntryName(env: NodeJS.ProcessEnv): string {
  if (env.BRENVIK_DEV !== '1') return 'BrenvikDaemon';
  const profile = (env.BRENVIK_PROFILE ?? '').replace(/[^A-Za-z0-9-]/g, '');
  return profile ? `BrenvikDaemonDev-${profile}` : 'BrenvikDaemonDev';
}

const quotePath = (path: string) => `"${path.replace(/["\r\n]/g, '')}"`;
const vbText = (text: string) => `"${text.replace(/[\r\n]/g, '').replaceAll('"', '""')}"`;

/** A script that starts the service without a console window. It uses `cmd` only to write the log files. */
export function buildLauncher(
  { runnerPath, runnerEnv, serverEntry, workingDir }: LaunchConfig,
  logs: string,
): string {
  const variables = Object.entries(runnerEnv).filter(([name]) => /^[A-Za-z_]\w*$/.test(name));
  const [out, err] = ['daemon.out.log', 'daemon.err.log'].map((name) =>
    quotePath(`${logs}\\${name}`),
  );
  const service = `${quotePath(runnerPath)} ${quotePath(serverEntry)}`;
  const lines = [
    "' Brenvik's background service, started at sign-in (windowsTask). Rewritten by the app; edits are lost.",
    'Set shell = CreateObject("WScript.Shell")',
    'Set env = shell.Environment("PROCESS")',
    ...variables.map(([name, value]) => `env("${name}") = ${vbText(value)}`),
    `shell.CurrentDirectory = ${vbText(workingDir)}`,
    `shell.Run ${vbText(`cmd /c "${service} >> ${out} 2>> ${err}"`)}, 0, False`,
  ];
  return lines.map((line) => `${line}\r\n`).join('');
}

/** Starts the service at sign-in through the user's Run key. Does nothing on other systems. */
export function createWindowsTask({ platform, env, stateDir, run }: SignInOptions) {
  const isWindows = platform === 'win32';
  const entry = runEntryName(env);
  const launcher = join(stateDir, 'daemon-launch.vbs');
  const logs = join(stateDir, 'logs');
  const wscript = windowsTool(env, 'wscript.exe');
  const reg = (...args: string[]) => run(windowsTool(env, 'reg.exe'), args, 15_000);
  const runCommand = () => `${quotePath(wscript)} //B //NoLogo ${quotePath(launcher)}`;

  const isInstalled = async () =>
    isWindows && (await reg('query', RUN_KEY, '/v', entry).catch(() => '')).includes(entry);

  async function install(config: LaunchConfig): Promise<{ installed: boolean; changed: boolean }> {
    const refused = { installed: false, changed: false };
    if (!isWindows) return refused;
    // `cmd` replaces names between percent signs even in quotes, so the path could become another program's.
    if ([config.runnerPath, config.serverEntry, stateDir].some((path) => path.includes('%'))) {
      return refused;
    }
    try {
      mkdirSync(logs, { recursive: true });
      const text = buildLauncher(config, logs);
      const isNew = readLauncher(launcher) !== text;
      // The script host does not read UTF-8. UTF-16 keeps letters beyond ASCII.
      if (isNew) writeFileSync(launcher, `\uFEFF${text}`, 'utf16le');
      const wasRegistered = await isInstalled();
      if (isNew || !wasRegistered) {
        await reg('add', RUN_KEY, '/v', entry, '/t', 'REG_SZ', '/d', runCommand(), '/f');
      }
      return { installed: true, changed: isNew || !wasRegistered };
    } catch (error) {
      console.warn(`[daemon] could not register the sign-in entry: ${messageOf(error)}`);
      return refused;
    }
  }

  /** Runs the launcher now, as at sign-in. */
  function kickstart(): void {
    if (!isWindows || !existsSync(launcher)) return;
    const options = { detached: true, stdio: 'ignore', windowsHide: true } as const;
    const script = spawn(wscript, ['//B', '//NoLogo', launcher], options);
    // The caller checks whether the service answers.
    script.on('error', () => {});
    script.unref();
  }

  /** Does not stop a running service; the caller does. */
  async function remove(): Promise<void> {
    if (!isWindows) return;
    await reg('delete', RUN_KEY, '/v', entry, '/f').catch(() => {});
    rmSync(launcher, { force: true });
  }

  return { install, kickstart, remove };
}

function readLauncher(file: string): string {
  return existsSync(file) ? readFileSync(file, 'utf16le').replace(/^\uFEFF/, '') : '';
}
