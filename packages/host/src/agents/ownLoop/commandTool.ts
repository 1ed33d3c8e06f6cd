/*
 * Turns a shell command from the model into a process, and its outcome into words for the model.
 * The order's rights decide whether it goes into a sandbox, and mayAct has to allow it before
 * anything starts. The output is passed on piece by piece while the command runs, and comes back
 * clipped as a whole at the end.
 */
import { randomUUID } from 'node:crypto';
import { mayAct } from '../mayAct';
import { hasSandbox, sandboxedCommand } from '../sandbox';
import { clipMiddle } from './clipMiddle';
import { runCommand } from './runCommand';
import { MOST_CHARS, positive, type Tool, ToolError, text } from './tool';

const MOST_SECONDS = 600;

export const commandTool: Tool = {
  description: 'Runs a shell command in the project folder.',
  input: {
    command: ['string', 'The command'],
    seconds: ['integer', `How long it may take, 120 if not given, at most ${MOST_SECONDS}`],
  },
  required: ['command'],
  isOffered: ({ run }) => run !== 'never',
  async *run(input, order, run) {
    const { folder, may, signal } = order;
    const command = text(input, 'command');
    // Without the right to run freely nobody looks for a sandbox, and a command that is allowed
    // runs in the plain shell.
    const isSandboxed = may.run === 'freely' && (await hasSandbox());
    if (may.isTrusted && !isSandboxed) {
      throw new ToolError(
        'Commands run only in a sandbox here. Ask the user to install bubblewrap.',
      );
    }
    const question = { tool: 'Bash', detail: command, signal };
    const verdict = await mayAct(order, { kind: 'run', isSandboxed }, question);
    if (!verdict.allowed) throw new ToolError(verdict.reason);
    const line = isSandboxed
      ? await sandboxedCommand(command, { folder, ...may })
      : ['/bin/sh', '-c', command];
    // A wish for 900 seconds becomes 600.
    const seconds = Math.min(positive(input.seconds, 120), MOST_SECONDS);
    // A command that takes too long ends without the servers that earlier ones started.
    const own = `${run}/${randomUUID()}`;
    // The clock is kept apart from the order's signal, so that the reason below can tell a timeout
    // from an exit code.
    const clock = AbortSignal.timeout(seconds * 1000);
    const bounds = AbortSignal.any([signal, clock]);
    const { output, code } = yield* runCommand(line, folder, own, bounds);
    const told = clipMiddle(output.trimEnd(), MOST_CHARS);
    if (code === 0) return { text: told || 'Done, without output.' };
    const reason = clock.aborted ? `It was stopped after ${seconds} s.` : `Exit code ${code}`;
    return { text: `${told}\n${reason}`.trim(), isError: true };
  },
};
