/*
 * Runs the commands that a program hands over, and keeps the output and exit of each under an id
 * until the program releases it. `askedCommand` turns a request into a shell line and the text to
 * ask the user about, `start` begins it and returns the id at once, and `answer` serves the later
 * requests for that id. In the background `follow` passes each piece of output to `tell` and fills
 * the shared entry.
 */
import { randomUUID } from 'node:crypto';
import type { AgentOrder } from '../agentOrder';
import { runCommand } from '../ownLoop/runCommand';
import { endProcessesOf, newRun } from '../program/runProcesses';
import type { Message } from '../program/startProgram';
import { quoted, sandboxedCommand } from '../sandbox';
import { listOf } from '../told';
import { textOf } from './acpCall';

interface Terminal {
  readonly ended: Promise<object>;
  readonly stop: () => void;
  output: string;
  isCut: boolean;
  exit?: object;
}
const MOST_OUTPUT = 1_000_000;

interface AskedCommand {
  /** As the user reads it. */
  readonly shown: string;
  readonly line: string;
}

/** Without arguments, the command is a shell line. Shells get the line as their last argument. */
export function askedCommand(params: Message): AskedCommand {
  // "npm test" without arguments runs as a shell line and is shown as it is. "bash" with "-c" and
  // "ls" is shown as "ls", and "git" with "status" as "git status".
  const command = textOf(params.command) ?? '';
  const args = Array.isArray(params.args) ? params.args.map(String) : [];
  const variables = listOf(params.env).flatMap(({ name, value }) =>
    /^\w+$/.test(String(name)) ? [`${name}=${value}`] : [],
  );
  const words = args.length > 0 ? [command, ...args] : ['/bin/sh', '-c', command];
  const shown = words.at(-2) === '-c' ? (words.at(-1) ?? '') : words.join(' ');
  const folder = textOf(params.cwd);
  // `env` sets the variables for this command alone, and `exec` puts it in the place of the shell.
  // If the `cd` below fails, the command does not run.
  const line = `exec ${['env', ...variables, ...words].map(quoted).join(' ')}`;
  return { shown, line: folder ? `cd ${quoted(folder)} && ${line}` : line };
}

/** The commands that a program lets us run. */
export function createAcpTerminals(
  { folder, may, signal }: AgentOrder,
  tell: (terminalId: string, output: string) => void,
) {
  // Shared by all commands started here: each runs under this name plus its own id, so `end` can
  // find the processes of all of them, released terminals included.
  const run = newRun();
  const all = new Map<string, Terminal>();

  async function follow(terminalId: string, line: readonly string[], stopped: AbortSignal) {
    // Ends with the whole turn or with the stop of this one terminal.
    const bounds = AbortSignal.any([signal, stopped]);
    const work = runCommand(line, folder, `${run}/${terminalId}`, bounds);
    for (;;) {
      // Stepped by hand, because `for await` would drop the value returned at the end, which holds
      // the exit code.
      const { done, value } = await work.next();
      // Looked up anew each time, since a release can remove the entry while the command still
      // runs. Its output is still told, and `ended` still resolves.
      const terminal = all.get(terminalId);
      if (done) {
        const { code } = value;
        // A code of 3 gives exitCode 3 and no signal. Without a code, exitCode is null and SIGTERM
        // is named.
        const exit = { exitCode: code ?? null, signal: code === undefined ? 'SIGTERM' : null };
        if (terminal) terminal.exit = exit;
        return exit;
      }
      tell(terminalId, value);
      if (!terminal) continue;
      terminal.output += value;
      if (terminal.output.length <= MOST_OUTPUT) continue;
      // At 1,000,001 characters the last 500,000 stay. Cutting to half leaves room, so that not
      // every further piece causes another cut.
      terminal.output = terminal.output.slice(-MOST_OUTPUT / 2);
      terminal.isCut = true;
    }
  }

  return {
    isRunning: () => [...all.values()].some(({ exit }) => !exit),
    async start({ line }: AskedCommand, isSandboxed: boolean): Promise<object> {
      const terminalId = randomUUID();
      const stopping = new AbortController();
      const command = isSandboxed
        ? await sandboxedCommand(line, { folder, ...may })
        : ['/bin/sh', '-c', line];
      // The first output comes later than this function ends.
      const ended = follow(terminalId, command, stopping.signal);
      const stop = () => stopping.abort();
      all.set(terminalId, { ended, stop, output: '', isCut: false });
      return { terminalId };
    },
    /** The other requests about terminals. Nothing, when the terminal is not known. */
    async answer(method: string, params: Message): Promise<object | undefined> {
      const terminalId = String(params.terminalId);
      const terminal = all.get(terminalId);
      if (!terminal) return undefined;
      const { output, isCut: truncated, exit: exitStatus } = terminal;
      switch (method) {
        case 'terminal/output':
          return { output, truncated, ...(exitStatus && { exitStatus }) };
        case 'terminal/wait_for_exit':
          return terminal.ended;
        case 'terminal/release':
          // After this the id is unknown to later requests. A wait that is already pending holds
          // its own promise and still gets the exit.
          all.delete(terminalId);
          if (!exitStatus) terminal.stop();
          return {};
        case 'terminal/kill':
          // Unlike a release, this keeps the entry, so the program can still read the output and
          // the exit.
          terminal.stop();
          return {};
        default:
          return undefined;
      }
    },
    /** Answers when no process of any command is left. */
    end: () => endProcessesOf(run),
  };
}
