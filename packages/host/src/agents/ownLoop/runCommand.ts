import { spawn } from 'node:child_process';
import { agentEnvironment } from '../program/agentEnvironment';
import { endProcessesOf, RUN_VARIABLE } from '../program/runProcesses';

const KEPT_CHARS = 1_000_000;

export interface CommandOutcome {
  readonly output: string;
  /** Nothing when the command took too long, or was stopped. */
  readonly code: number | undefined;
}

/** Runs a command with its output as it comes. Its processes can go on until the run ends. */
export async function* runCommand(
  [program = '', ...args]: readonly string[],
  folder: string,
  run: string,
  signal: AbortSignal,
): AsyncGenerator<string, CommandOutcome, void> {
  const child = spawn(program, args, {
    cwd: folder,
    env: { ...(await agentEnvironment()), [RUN_VARIABLE]: run },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
  });
  let pieces = '';
  let output = '';
  let wake = () => {};
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      pieces += text;
      // A flood is read, and forgotten in its middle.
      if (pieces.length > KEPT_CHARS) pieces = pieces.slice(-KEPT_CHARS / 2);
      wake();
    });
  }
  let code: number | undefined;
  let hasEnded = false;
  const end = (exitCode?: number | null) => {
    hasEnded = true;
    code ??= exitCode ?? undefined;
    wake();
  };
  child.on('error', (error) => {
    pieces += error.message;
    end(127);
  });
  child.on('close', end);
  // A server that the command left in the background keeps the output open.
  child.on('exit', (exitCode) => setTimeout(() => end(exitCode), 200));
  const stop = () => void endProcessesOf(run).then(() => end());
  signal.addEventListener('abort', stop, { once: true });
  if (signal.aborted) stop();
  try {
    for (;;) {
      if (pieces) {
        const piece = pieces;
        pieces = '';
        output += piece;
        if (output.length > 2 * KEPT_CHARS) {
          output = output.slice(0, KEPT_CHARS / 2) + output.slice(-KEPT_CHARS / 2);
        }
        yield piece;
      } else if (hasEnded) {
        return { output, code: signal.aborted ? undefined : code };
      } else {
        await new Promise<void>((resolve) => {
          wake = resolve;
        });
      }
    }
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
