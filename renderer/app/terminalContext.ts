/** What terminals hand to the chat, and to each other, as text. */

interface CommandRecord {
  /** Empty when the shell did not say. */
  readonly command: string;
  readonly output: string;
  /** None while it runs, or when the shell did not say. */
  readonly exitCode?: number;
}
export interface TerminalSnapshot {
  readonly id: string;
  readonly title: string;
  readonly cwd: string;
  readonly blocks: readonly CommandRecord[];
  /** The last lines of the screen. */
  readonly tail: string;
}

const TAIL_MAX_LINES = 80;
const TAIL_MAX_CHARS = 6000;
const COMMAND_OUTPUT_MAX_LINES = 24;
const COMMAND_OUTPUT_MAX_CHARS = 2000;
const MAX_COMMANDS = 8;

/** The end of a text, from the start of a line. */
export function tailLines(
  text: string,
  maxLines = TAIL_MAX_LINES,
  maxChars = TAIL_MAX_CHARS,
): { text: string; omitted: number } {
  const lines = text.split('\n');
  let kept = lines.slice(-maxLines).join('\n');
  if (kept.length > maxChars) kept = kept.slice(-maxChars).replace(/^[^\n]*\n/, '');
  return { text: kept, omitted: lines.length - kept.split('\n').length };
}

/** Output may hold fences of its own. */
function fenced(text: string): string {
  const longest = Math.max(2, ...(text.match(/`{3,}/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}

function commandLines({ command, exitCode, output }: CommandRecord): string {
  const tail = tailLines(output, COMMAND_OUTPUT_MAX_LINES, COMMAND_OUTPUT_MAX_CHARS);
  return [
    `$ ${command || '(unknown)'}${exitCode ? `  [exit ${exitCode}]` : ''}`,
    ...(tail.omitted > 0 ? [`… (${tail.omitted} earlier lines omitted)`] : []),
    tail.text,
  ]
    .join('\n')
    .trimEnd();
}

export function terminalContextPrompt({ title, cwd, blocks, tail }: TerminalSnapshot): string {
  const heading = `Context from my terminal “${title}” (cwd \`${cwd}\`):\n`;
  if (blocks.length > 0) {
    const shown = blocks.slice(-MAX_COMMANDS);
    const omitted = blocks.length - shown.length;
    const count = omitted > 0 ? ` (last ${shown.length}, ${omitted} earlier omitted)` : '';
    const commands = fenced(shown.map(commandLines).join('\n\n'));
    return [heading, `Recent commands${count}:`, commands].join('\n');
  }
  if (!tail.trim()) return [heading, 'The terminal is empty.'].join('\n');
  return [heading, 'The screen currently shows:', fenced(tailLines(tail).text)].join('\n');
}

/** One command, to look at or, when it failed, to mend. */
export function commandContextPrompt(
  { command, cwd, exitCode, output }: CommandRecord & { readonly cwd: string },
  failed: boolean,
): string {
  const failedCode = exitCode === undefined ? '' : ` with exit code ${exitCode}`;
  const heading = failed
    ? `The command below failed in \`${cwd}\`${failedCode}. Diagnose the failure and fix it.`
    : `Context from my terminal (ran in \`${cwd}\`${exitCode ? `, exit code ${exitCode}` : ''}):`;
  const tail = tailLines(output);
  const kept = tail.text.split('\n').length;
  const count = tail.omitted > 0 ? ` (last ${kept} lines, ${tail.omitted} earlier omitted)` : '';
  return [
    heading,
    '',
    `Command: \`${command || '(unknown)'}\``,
    ...(tail.text ? [`Output${count}:`, fenced(tail.text)] : ['The command printed no output.']),
  ].join('\n');
}
