import { spawn } from 'node:child_process';

export interface Ran {
  readonly code: number;
  readonly output: Buffer;
  readonly errors: string;
}
interface Options {
  readonly input?: string;
  /** Without a limit it waits for a person, and goes when the app does. */
  readonly seconds?: number;
}

/** Runs a helper program of the desktop; nothing when this computer does not have it. */
export function run(
  program: string,
  args: readonly string[],
  { input, seconds }: Options = {},
): Promise<Ran | undefined> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'pipe' });
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    child.stdout.on('data', (part) => output.push(part));
    child.stderr.on('data', (part) => errors.push(part));
    child.stdin.on('error', () => {}); // It ended without reading.
    child.stdin.end(input);
    const end = () => child.kill();
    const timer = seconds && setTimeout(end, seconds * 1000);
    if (!seconds) process.once('exit', end);
    const ended = () => {
      clearTimeout(timer);
      process.off('exit', end);
    };
    child.on('error', (error: NodeJS.ErrnoException) => {
      ended();
      if (error.code === 'ENOENT') resolve(undefined);
      else reject(error);
    });
    // "exit", not "close": some helpers leave a process behind that keeps the pipes open.
    child.on('exit', (code) =>
      setImmediate(() => {
        ended();
        const text = Buffer.concat(errors).toString('utf8').trim();
        resolve({ code: code ?? -1, output: Buffer.concat(output), errors: text });
      }),
    );
  });
}
