import { spawn } from 'node:child_process';
import { type Environment, inheritedEnvironment, userShell } from './shellEnvironment';

const MARK = '_brenvik_environment_';
const LONGEST_MS = 10_000;

let probe: Promise<Environment> | undefined;

/**
 * The environment of the user's login shell: version managers and search paths are often set only there. The shell is
 * asked once. When it does not answer, the inherited environment is used.
 */
export function getLoginShellEnv(): Promise<Environment> {
  probe ??= askShell(userShell()).catch(() => inheritedEnvironment());
  return probe;
}

async function askShell(shell: string): Promise<Environment> {
  const inherited = inheritedEnvironment();
  if (process.platform === 'win32') return inherited;
  // The user's startup files may print text before and after it.
  const print = `process.stdout.write("${MARK}"+JSON.stringify(process.env)+"${MARK}")`;
  const command = `'${process.execPath.replaceAll("'", "'\\''")}' -e '${print}'`;
  const output = await new Promise<string>((resolve, reject) => {
    // In a session of its own: an interactive shell would take over the terminal that this process was started in.
    const child = spawn(shell, ['-i', '-l', '-c', command], {
      env: inherited,
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: LONGEST_MS,
      killSignal: 'SIGKILL',
    });
    let text = '';
    child.stdout.setEncoding('utf8').on('data', (piece: string) => {
      text += piece;
    });
    child.on('error', reject);
    child.on('close', () => resolve(text));
  });
  const found: unknown = JSON.parse(output.split(MARK)[1] ?? 'null');
  if (typeof found !== 'object' || found === null) return inherited;
  // Without a parent shell, bash takes our pipe for a remote login and reads .bashrc again.
  return { ...inheritedEnvironment(found as NodeJS.ProcessEnv), SHLVL: '1' };
}
