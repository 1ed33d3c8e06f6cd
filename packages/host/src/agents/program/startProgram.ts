import { spawn } from 'node:child_process';
import { errorCodeOf } from '@brenvik/state';
import { agentEnvironment } from './agentEnvironment';
import { linesOf } from './linesOf';
import { endProcessesOf, newRun, RUN_VARIABLE } from './runProcesses';

export type Message = Readonly<Record<string, unknown>>;

export interface ProgramCall {
  readonly command: string;
  readonly args: readonly string[];
  readonly folder: string;
  readonly env?: Readonly<Record<string, string>>;
}

/** What a silent program is waiting for. */
export type Waiting = 'model' | 'command' | 'user';

export interface ProgramEnd {
  /** "silent" means that it was ended because it said nothing more. */
  readonly how: 'ended' | 'missing' | 'silent';
  readonly code: number | null;
  /** The end of what it wrote to its error output. */
  readonly complaint: string;
}

/** An agent program that exchanges messages with us, one JSON object a line. */
export interface AgentProgram {
  /** They end with the program. Lines that hold no object are left out. */
  readonly messages: AsyncGenerator<Message, void, void>;
  readonly send: (message: object) => void;
  /** Says that nothing more comes, upon which the program ends. */
  readonly finish: () => void;
  /** Ends the program. With a farewell, it first gets the time to end by itself. */
  readonly stop: (farewell?: object) => void;
  /** Answers when neither the program nor any process that it started is left. */
  readonly ended: Promise<ProgramEnd>;
}

export interface Patience {
  /** How long a program may be silent. */
  readonly silenceMs: Readonly<Record<Waiting, number>>;
  /** How long each step of ending a program waits for its effect. */
  readonly stepMs: number;
}
const MINUTE_MS = 60_000;
export const PATIENCE: Patience = {
  silenceMs: { model: 5 * MINUTE_MS, command: 60 * MINUTE_MS, user: Number.POSITIVE_INFINITY },
  stepMs: 4000,
};
/** A service that stops gives its turns 5 seconds. A stubborn program has to be gone by then. */
const STOP_STEP_MS = 1500;
const COMPLAINT_CHARS = 4000;

/** An object, or an empty one for anything else. */
export function recordOf(value: unknown): Message {
  return typeof value === 'object' && value !== null ? (value as Message) : {};
}

function parse(line: string): Message | undefined {
  try {
    const value: unknown = JSON.parse(line);
    return typeof value === 'object' && value !== null ? (value as Message) : undefined;
  } catch {
    return undefined; // a warning between the messages
  }
}

const running = new Set<() => void>();
const endAll = () => {
  for (const end of running) end();
};

export async function startProgram(
  { command, args, folder, env }: ProgramCall,
  waiting: () => Waiting,
  { silenceMs, stepMs }: Patience = PATIENCE,
): Promise<AgentProgram> {
  const run = newRun();
  const child = spawn(command, args, {
    cwd: folder,
    env: { ...(await agentEnvironment()), ...env, [RUN_VARIABLE]: run },
    // In a group of its own it hears no Ctrl+C that is meant for us.
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  const terminate = () => void child.kill('SIGTERM');
  if (running.size === 0) process.on('exit', endAll);
  running.add(terminate);

  let complaint = '';
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(-COMPLAINT_CHARS);
  });
  // A program that ends early does not read everything. Its end says why.
  child.stdin.on('error', () => {});

  let hasExited = false;
  let timer: NodeJS.Timeout | undefined;
  let patienceMs = stepMs;
  /** After SIGKILL, commands of the program can go on, so it comes last. */
  function end(steps: readonly (() => void)[]): void {
    clearTimeout(timer);
    if (hasExited) return;
    const [step, ...others] = steps;
    step?.();
    if (others.length > 0) timer = setTimeout(() => end(others), patienceMs);
  }
  const kill = () => void child.kill('SIGKILL');
  const finish = () => end([() => child.stdin.end(), terminate, kill]);
  const send = (message: object) => {
    if (child.stdin.writable) child.stdin.write(`${JSON.stringify(message)}\n`);
  };
  function stop(farewell?: object): void {
    patienceMs = Math.min(stepMs, STOP_STEP_MS);
    if (farewell) end([() => send(farewell), terminate, kill]);
    else end([terminate, kill]);
  }

  // This clock stands still while the computer sleeps.
  let heardAt = performance.now();
  let isSilent = false;
  const check = () => {
    const silentMs = performance.now() - heardAt;
    // A process that we do not know may keep the output of the program open.
    if (hasExited && silentMs > 1000) child.stdout.destroy();
    if (hasExited || isSilent || silentMs < silenceMs[waiting()]) return;
    isSilent = true;
    stop();
  };
  const watch = setInterval(check, Math.min(1000, silenceMs.model / 4)).unref();

  async function* messages(): AsyncGenerator<Message, void, void> {
    try {
      for await (const line of linesOf(child.stdout)) {
        const message = parse(line);
        if (!message) continue;
        // The time that the reader takes is not the program's.
        heardAt = Number.POSITIVE_INFINITY;
        yield message;
        heardAt = performance.now();
      }
    } catch {
      // The output broke off. The end of the program says why.
    } finally {
      clearInterval(watch);
    }
  }

  const exit = new Promise<Pick<ProgramEnd, 'how' | 'code'>>((resolve) => {
    child.on('exit', (code) => resolve({ how: 'ended', code }));
    child.on('error', (error) => {
      complaint ||= error.message;
      // Other errors concern a program that runs, and its exit follows.
      if (child.pid === undefined) {
        resolve({ how: errorCodeOf(error) === 'ENOENT' ? 'missing' : 'ended', code: null });
      }
    });
  });
  const ended = exit.then(async ({ how, code }) => {
    hasExited = true;
    clearTimeout(timer);
    running.delete(terminate);
    if (running.size === 0) process.off('exit', endAll);
    await endProcessesOf(run);
    return { how: isSilent ? ('silent' as const) : how, code, complaint: complaint.trim() };
  });
  return { messages: messages(), send, finish, stop, ended };
}
