import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import type { RunTool } from './runTool';

/** How the system starts the service. */
export interface LaunchConfig {
  readonly runnerPath: string;
  readonly runnerEnv: Readonly<Record<string, string>>;
  readonly serverEntry: string;
  readonly workingDir: string;
}

export interface SignInOptions {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  readonly home: string;
  readonly stateDir: string;
  readonly run: RunTool;
}

const LAUNCHCTL = '/bin/launchctl';
const SEARCH_PATH = '/opt/homebrew/bin:/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin';

/** launchd knows a job by its label. A development instance has its own label, so that it leaves the installed service alone. */
export const launchLabel = (env: NodeJS.ProcessEnv) =>
  env.BRENVIK_DEV === '1' ? 'com.brenvik.daemon.dev' : 'com.brenvik.daemon';

const escapeXml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
const string = (text: string) => `<string>${escapeXml(text)}</string>`;

/** The same configuration always gives the same text, because the text is compared with the file. */
export function launchPropertyList(
  { runnerPath, runnerEnv, serverEntry, workingDir }: LaunchConfig,
  { env, home, stateDir }: Pick<SignInOptions, 'env' | 'home' | 'stateDir'>,
): string {
  const variables = Object.entries({ PATH: SEARCH_PATH, HOME: home, ...runnerEnv });
  const log = (name: string) => string(join(stateDir, 'logs', name));
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  ${string(launchLabel(env))}
  <key>ProgramArguments</key>
  <array>
    ${string(runnerPath)}
    ${string(serverEntry)}
  </array>
  <key>WorkingDirectory</key>
  ${string(workingDir)}
  <key>EnvironmentVariables</key>
  <dict>
${variables.map(([name, value]) => `    <key>${escapeXml(name)}</key>\n    ${string(value)}`).join('\n')}
  </dict>
  <key>RunAtLoad</key>
  <true/>
  <key>KeepAlive</key>
  <dict>
    <key>Crashed</key>
    <true/>
  </dict>
  <key>ProcessType</key>
  <string>Interactive</string>
  <key>StandardOutPath</key>
  ${log('daemon.out.log')}
  <key>StandardErrorPath</key>
  ${log('daemon.err.log')}
</dict>
</plist>
`;
}

/** Starts the service at sign-in, and again after a crash. Does nothing on other systems than macOS. */
export function createLaunchAgent(options: SignInOptions, userId = process.getuid?.() ?? 0) {
  const { platform, env, home, stateDir, run } = options;
  const isMac = platform === 'darwin';
  const label = launchLabel(env);
  const file = join(home, 'Library/LaunchAgents', `${label}.plist`);
  const domain = `gui/${userId}`;
  const job = `${domain}/${label}`;

  const isInstalled = () => isMac && existsSync(file);
  const isLoaded = async () =>
    isMac && (await run(LAUNCHCTL, ['list', label]).catch(() => '')).includes(label);
  /** Ends the service in order and unregisters the job until the next `install`. */
  async function bootout(): Promise<void> {
    // Fails if the job is not loaded, which is fine.
    if (isMac) await run(LAUNCHCTL, ['bootout', job]).catch(() => {});
  }
  async function kickstart(): Promise<void> {
    // The caller checks whether the service answers.
    if (isMac) await run(LAUNCHCTL, ['kickstart', '-k', job]).catch(() => {});
  }

  async function install(config: LaunchConfig) {
    if (!isMac) return { installed: false, loaded: false, error: 'Only supported on macOS' };
    const text = launchPropertyList(config, options);
    const isNew = readText(file) !== text;
    try {
      if (isNew) {
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(file, text);
      }
    } catch (error) {
      const failed = `Failed to write plist: ${messageOf(error)}`;
      return { installed: false, loaded: false, error: failed };
    }
    mkdirSync(join(stateDir, 'logs'), { recursive: true });
    if (isNew || !(await isLoaded())) {
      await bootout();
      try {
        await run(LAUNCHCTL, ['bootstrap', domain, file]);
      } catch (error) {
        const failed = `launchctl bootstrap failed: ${messageOf(error)}`;
        return { installed: true, loaded: false, error: failed };
      }
    }
    return { installed: true, loaded: await isLoaded() };
  }

  return { isInstalled, isLoaded, bootout, kickstart, install };
}

function readText(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}
