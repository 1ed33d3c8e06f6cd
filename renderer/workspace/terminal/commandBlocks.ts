import type { IBuffer, IDecoration, IMarker, Terminal } from '@xterm/xterm';
import { setChatPrefill } from '../../app/chatPrefill';
import { commandContextPrompt } from '../../app/terminalContext';
import type { ShellMark } from './shellMarks';

const MAX_COMMAND_BLOCKS = 300;

/** One command of the shell, tied to its lines on the screen. */
export interface CommandBlock {
  /** The line that the command was typed on. It is disposed when that line leaves the history. */
  readonly start: IMarker;
  /** Empty until the shell reports it. */
  command: string;
  /** The line after the output; none while the command runs. */
  end?: IMarker;
  /** The column in the line of `end` where the output stops, when its last line had no end. */
  endColumn: number;
  exitCode?: number;
  decoration?: IDecoration;
}

/** The text of the lines from `from` up to, but not including, `to`. Wrapped lines are joined again. */
function readLines(buffer: IBuffer, from: number, to: number): string {
  const lines: string[] = [];
  for (let row = Math.max(0, from); row < to; row += 1) {
    const line = buffer.getLine(row);
    const text = line?.translateToString() ?? '';
    if (line?.isWrapped && lines.length > 0) lines.push(lines.pop() + text);
    else lines.push(text);
  }
  return lines
    .map((line) => line.trimEnd())
    .join('\n')
    .trimEnd();
}

export function readBlockOutput({ buffer }: Terminal, { start, end, endColumn }: CommandBlock) {
  const { normal } = buffer;
  if (!end || end.isDisposed) return readLines(normal, start.line + 1, normal.length);
  const last = endColumn > 0 ? normal.getLine(end.line)?.translateToString(true, 0, endColumn) : '';
  return [readLines(normal, start.line + 1, end.line), last].filter(Boolean).join('\n');
}

export const screenTail = ({ buffer }: Terminal, count: number) =>
  readLines(buffer.active, buffer.active.length - count, buffer.active.length);

export function sendBlockToChat(
  term: Terminal,
  cwd: string,
  block: CommandBlock,
  fix: boolean,
): void {
  const { command, exitCode } = block;
  const output = readBlockOutput(term, block);
  const record = { command, cwd, output, ...(exitCode !== undefined && { exitCode }) };
  setChatPrefill(commandContextPrompt(record, fix));
}

function forgetBlock({ start, end, decoration }: CommandBlock): void {
  decoration?.dispose();
  start.dispose();
  end?.dispose();
}

export function clearBlocks(blocks: CommandBlock[]): void {
  for (const block of blocks.splice(0)) forgetBlock(block);
}

/** Called when the emulator has read everything before the mark, so that the cursor is where the mark was. */
export function applyMark(term: Terminal, cwd: string, blocks: CommandBlock[], mark: ShellMark) {
  const { active } = term.buffer;
  // A program fills the screen, and its lines are not kept.
  if (active.type === 'alternate') return;
  if (mark.kind === 'start') {
    // The shell has already started a new line, so the command is on the one above.
    const above = active.cursorX === 0 && active.baseY + active.cursorY > 0 ? -1 : 0;
    const start = term.registerMarker(above);
    if (start) blocks.push({ start, command: '', endColumn: 0 });
    for (const old of blocks.splice(0, blocks.length - MAX_COMMAND_BLOCKS)) forgetBlock(old);
    return;
  }
  const last = blocks.at(-1);
  if (!last || last.end) return;
  if (mark.kind === 'command') {
    last.command = mark.value;
    return;
  }
  last.end = term.registerMarker(0);
  last.endColumn = active.cursorX;
  const exitCode = Number(mark.value ?? Number.NaN);
  if (Number.isNaN(exitCode)) return;
  last.exitCode = exitCode;
  if (exitCode !== 0) markFailure(term, cwd, last);
}

/** Draws a short bar in the margin of the failed command. A click on it asks the chat for help. */
function markFailure(term: Terminal, cwd: string, block: CommandBlock): void {
  const decoration = term.registerDecoration({ marker: block.start, x: 0, width: 1 });
  if (!decoration) return;
  block.decoration = decoration;
  const command = block.command && `${block.command} — `;
  const label = `${command}exit ${block.exitCode} — click to fix with AI`;
  decoration.onRender((element) => {
    if (element.title) return;
    element.title = label;
    element.setAttribute('role', 'button');
    element.setAttribute('aria-label', label);
    element.classList.add('terminal-pane-failure');
    // Otherwise the emulator would begin a selection, or report the click to the program.
    for (const kind of ['mousedown', 'mouseup'] as const) {
      element.addEventListener(kind, (event) => event.stopPropagation());
    }
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      sendBlockToChat(term, cwd, block, true);
    });
  });
}

/** Scrolls to the next command above or below the first line on screen. Answers false when there are no commands. */
export function jumpToBlock(term: Terminal, blocks: readonly CommandBlock[], up: boolean): boolean {
  const lines = blocks.filter(({ start }) => !start.isDisposed).map(({ start }) => start.line);
  if (lines.length === 0) return false;
  const { viewportY } = term.buffer.active;
  const target = up
    ? Math.max(...lines.filter((line) => line < viewportY))
    : Math.min(...lines.filter((line) => line > viewportY));
  if (Number.isFinite(target)) term.scrollToLine(target);
  return true;
}

/** The latest command that has ended and is still in the history. */
export const lastCommand = (blocks: readonly CommandBlock[]) =>
  blocks.findLast(({ start, end }) => end && !start.isDisposed);

export const commandRecords = (term: Terminal, blocks: readonly CommandBlock[]) =>
  blocks
    .filter(({ start }) => !start.isDisposed)
    .map((block) => ({
      command: block.command,
      output: readBlockOutput(term, block),
      ...(block.exitCode !== undefined && { exitCode: block.exitCode }),
    }));
