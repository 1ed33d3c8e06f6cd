/*
 * Builds a terminal's context menu, waits for the user's choice, and carries it out on the
 * session. The last command and the selection are taken before the menu opens, and both the
 * entries and the action use them.
 */
import type { ContextMenuItem } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { type CommandBlock, lastCommand, readBlockOutput, sendBlockToChat } from './commandBlocks';
import type { TerminalSessionHandle } from './createTerminalSession';
import { pasteText } from './terminalPaste';

const LABEL_CHARS = 32;

/**
 * A failed write is swallowed, so callers need not wait for the result or catch anything.
 */
export const copyText = (text: string) =>
  bridge.clipboard?.writeText?.(text).catch(() => undefined);

function terminalMenuItems(
  hasSelection: boolean,
  last: Pick<CommandBlock, 'command' | 'exitCode'> | undefined,
): ContextMenuItem[] {
  // Without a command text the label is the general one, but the output can still be copied as
  // long as there is a block. An exit code of 0 or none at all disables the fix entry.
  const command = last?.command.slice(0, LABEL_CHARS);
  const output = command ? `Copy Output of “${command}”` : 'Copy Last Command Output';
  const line: ContextMenuItem = { type: 'separator' };
  return [
    { id: 'copy', label: 'Copy', enabled: hasSelection },
    { id: 'paste', label: 'Paste', enabled: true },
    line,
    { id: 'copyOutput', label: output, enabled: last !== undefined },
    { id: 'copyCommand', label: 'Copy Last Command', enabled: !!command },
    line,
    { id: 'fixWithAi', label: 'Fix with AI', enabled: !!last?.exitCode },
    { id: 'sendToChat', label: 'Send Output to Chat', enabled: last !== undefined },
    line,
    { id: 'find', label: 'Find…', enabled: true },
    { id: 'clear', label: 'Clear', enabled: true },
  ];
}

/** Opens the context menu, and runs the chosen entry. */
export async function showTerminalMenu(session: TerminalSessionHandle, find: () => void) {
  const { term, blocks, cwd } = session;
  const last = lastCommand(blocks);
  const selection = term.getSelection();
  // Without a menu this gives undefined, and after a failure null. Neither matches an entry, so
  // only the focus returns to the terminal.
  const choice = await bridge.menu
    ?.showContext?.(terminalMenuItems(selection !== '', last))
    .catch(() => null);
  if (choice === 'find') {
    find();
    // Leaves before `term.focus()`, which would take the focus away from the search.
    return;
  }
  if (choice === 'copy') copyText(selection);
  // An unreadable clipboard counts as empty text, for which `pasteText` does nothing.
  if (choice === 'paste') pasteText(term, (await readClipboard()) ?? '');
  if (choice === 'clear') term.clear();
  if (last) {
    if (choice === 'copyOutput') copyText(readBlockOutput(term, last));
    if (choice === 'copyCommand') copyText(last.command);
    if (choice === 'fixWithAi' || choice === 'sendToChat') {
      sendBlockToChat(term, cwd, last, choice === 'fixWithAi');
      return;
    }
  }
  term.focus();
}

const readClipboard = () => bridge.clipboard?.readText?.().catch(() => '');
