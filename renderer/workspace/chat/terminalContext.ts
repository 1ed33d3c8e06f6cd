/*
 * Turns terminal output into the text of a chat message. One function writes up a single command,
 * the other a snapshot of a terminal, and both pass output through `tailLines`, so a long log
 * reaches the chat only as its end, with a note of how much is left out.
 */
import { tailLines } from './tailLines';
import type { CommandContext, TerminalSnapshot } from './terminalRefs';

const FENCE = '```';
const SHOWN_BLOCKS = 8;
const commandOf = ({ command }: CommandContext) => command || '(unknown)';
/**
 * A missing exit code and 0 both count as not failed.
 */
const hasFailed = ({ exitCode }: Pick<CommandContext, 'exitCode'>) => Boolean(exitCode);

/** One command with its output, as a message to a chat: to look at, or to repair. */
export function commandContextPrompt(
  context: CommandContext & { readonly cwd: string },
  fix = false,
): string {
  const { cwd, exitCode, output } = context;
  const first = fix
    ? `The command below failed in \`${cwd}\`${exitCode === undefined ? '' : ` with exit code ${exitCode}`}. Diagnose the failure and fix it.`
    : `Context from my terminal (ran in \`${cwd}\`${hasFailed(context) ? `, exit code ${exitCode}` : ''}):`;
  const lines = [first, '', `Command: \`${commandOf(context)}\``];
  if (!output.trim()) return [...lines, 'The command printed no output.'].join('\n');
  const { text, omitted } = tailLines(output);
  // Counted again because the character limit can leave fewer than 80 lines. Of 100 short lines
  // the heading says "last 80 lines, 20 earlier omitted".
  const kept = text.split('\n').length;
  const heading = omitted ? `Output (last ${kept} lines, ${omitted} earlier omitted):` : 'Output:';
  return [...lines, heading, FENCE, text, FENCE].join('\n');
}

function blockText(block: CommandContext): string {
  // Tighter limits than for a single command, as up to eight blocks share one message.
  const { text, omitted } = tailLines(block.output, 24, 2000);
  const exit = hasFailed(block) ? `  [exit ${block.exitCode}]` : '';
  const gap = omitted ? `… (${omitted} earlier lines omitted)\n` : '';
  // A command without output ends right after its `$` line.
  return `$ ${commandOf(block)}${exit}\n${gap}${text}`.trimEnd();
}

/** What a terminal shows, as a message to a chat or to an agent in another terminal. */
export function terminalContextPrompt({ title, cwd, blocks, tail }: TerminalSnapshot): string {
  const lines = [`Context from my terminal “${title}” (cwd \`${cwd}\`):`, ''];
  // Blocks win over the screen text, which is used only when there are none.
  const shown = blocks.slice(-SHOWN_BLOCKS);
  const earlier = blocks.length - shown.length;
  if (shown.length > 0) {
    const heading = earlier
      ? `Recent commands (last ${shown.length}, ${earlier} earlier omitted):`
      : 'Recent commands:';
    lines.push(heading, FENCE, shown.map(blockText).join('\n\n'), FENCE);
  } else if (tail.trim()) {
    lines.push('The screen currently shows:', FENCE, tailLines(tail).text, FENCE);
  } else {
    lines.push('The terminal is empty.');
  }
  return lines.join('\n');
}
