import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';

export interface Ran {
  readonly code: number;
  readonly output: Buffer;
  readonly errors: string;
}
interface Options {
  readonly input?: string;
  /** Left out: the program waits for the user. */
  readonly seconds?: number;
}

/** Runs the program until it ends or the input closes, which it also does when the app is killed. */
const UNTIL_INPUT_CLOSES = `exec 3<&0
"$@" 3<&- </dev/null & program=$!
{ read -r nothing <&3; kill $program; } 2>/dev/null & watcher=$!
wait $program
code=$?
kill $watcher
exit $code`;
const NOT_FOUND = 127;

/** For a program that would otherwise outlive a killed app. Closing its input ends it. */
export function spawnWithApp(
  program: string,
  args: readonly string[],
): ChildProcessWithoutNullStreams {
  const child = spawn('sh', ['-c', UNTIL_INPUT_CLOSES, 'sh', program, ...args], {
    // Ctrl+C in the terminal would end the shell alone, before it can end the program.
    detached: true,
  });
  child.stdin.on('error', () => {}); // It ended without reading.
  return child;
}

/** Runs a program of the desktop. Undefined if this computer does not have it. */
export function run(
  program: string,
  args: readonly string[],
  { input, seconds }: Options = {},
): Promise<Ran | undefined> {
  return new Promise((resolve, reject) => {
    const child = seconds ? spawn(program, args) : spawnWithApp(program, args);
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    child.stdout.on('data', (part) => output.push(part));
    child.stderr.on('data', (part) => errors.push(part));
    child.stdin.on('error', () => {}); // It ended without reading.
    if (seconds) child.stdin.end(input);
    const timer = seconds && setTimeout(() => child.kill(), seconds * 1000);
    child.on('error', (error: NodeJS.ErrnoException) => {
      clearTimeout(timer);
      if (error.code === 'ENOENT') resolve(undefined);
      else reject(error);
    });
    // "exit", not "close", because some programs leave a process behind that keeps the pipes open.
    child.on('exit', (code) =>
      setImmediate(() => {
        clearTimeout(timer);
        const text = Buffer.concat(errors).toString('utf8').trim();
        if (!seconds && code === NOT_FOUND) resolve(undefined);
        else resolve({ code: code ?? -1, output: Buffer.concat(output), errors: text });
      }),
    );
  });
}
