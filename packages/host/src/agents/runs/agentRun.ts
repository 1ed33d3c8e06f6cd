import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { type AgentRun, failure, type Result } from '@brenvik/shared-types';
import { errorCodeOf } from '@brenvik/state';
import { agentEnvironment } from '../program/agentEnvironment';
import { linesOf } from '../program/linesOf';
import { endProcessesOf, newRun, RUN_VARIABLE } from '../program/runProcesses';

const HEARTBEAT_MS = 5000;
/** Pages read no faster. The program then waits with the rest. */
const MOST_CHARS = 200_000;
const PAUSE_MS = 50;
/** A process that we do not know may keep the output open. */
const LAST_WORDS_MS = 1000;

interface RunListener {
  readonly output: (text: string) => void;
  /** A line of the output that holds a JSON record. */
  readonly log: (entry: object) => void;
  readonly heartbeat: () => void;
  /** Comes last, and once. No process of the run is left then. */
  readonly exit: (code: number | null) => void;
}
export interface RunningAgent {
  readonly stop: () => void;
  readonly ended: Promise<void>;
}

/** Starts the program of an agent. It reads its task from its input. */
export async function startAgentRun(
  { command, args = [], cwd, prompt }: AgentRun,
  listener: RunListener,
): Promise<Result<{ readonly run: RunningAgent }>> {
  const folder = await stat(cwd).catch(() => undefined);
  if (!folder?.isDirectory()) return failure(`The folder "${cwd}" does not exist.`);
  const name = newRun();
  const child = spawn(command, args, {
    cwd,
    env: { ...(await agentEnvironment()), [RUN_VARIABLE]: name },
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  const exited = new Promise<number | null>((resolve) => child.on('exit', resolve));
  const problem = await new Promise<unknown>((resolve) => {
    child.on('spawn', () => resolve(undefined)).on('error', resolve);
  });
  if (problem)
    return failure(
      errorCodeOf(problem) === 'ENOENT'
        ? `"${command}" is not installed on this computer.`
        : `"${command}" could not be started.`,
    );
  // A program that ends early does not read everything.
  child.stdin.on('error', () => {});
  child.stdin.end(prompt ?? '');

  let heardAt = performance.now();
  async function* told(stream: Readable): AsyncGenerator<string, void, void> {
    let length = 0;
    for await (const text of stream.setEncoding('utf8') as AsyncIterable<string>) {
      heardAt = performance.now();
      listener.output(text);
      yield text;
      length += text.length;
      if (length < MOST_CHARS) continue;
      length = 0;
      await wait(PAUSE_MS);
    }
  }
  async function readLog(): Promise<void> {
    const output = Readable.from(told(child.stdout), { objectMode: false });
    for await (const line of linesOf(output)) {
      const entry = parse(line);
      if (entry) listener.log(entry);
    }
  }
  async function readComplaints(): Promise<void> {
    for await (const _ of told(child.stderr));
  }
  // Output that breaks off is explained by the end of the program.
  const read = Promise.all([readLog(), readComplaints()]).catch(() => {});
  const pulse = setInterval(listener.heartbeat, HEARTBEAT_MS);

  const ended = exited.then(async (code) => {
    await endProcessesOf(name);
    const patience = setInterval(() => {
      if (performance.now() - heardAt < LAST_WORDS_MS) return;
      child.stdout.destroy();
      child.stderr.destroy();
    }, LAST_WORDS_MS);
    await read;
    clearInterval(patience);
    clearInterval(pulse);
    listener.exit(code);
  });
  return { success: true, run: { ended, stop: () => void endProcessesOf(name) } };
}

function parse(line: string): object | undefined {
  try {
    const value: unknown = JSON.parse(line);
    return typeof value === 'object' && value !== null ? value : undefined;
  } catch {
    return undefined;
  }
}
