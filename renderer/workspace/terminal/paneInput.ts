import type { Stop } from '@brenvik/shared-types/stop';
import { bridge } from '../../app/bridge';
import { carriedTerminalId, TERMINAL_REF_MIME } from '../../app/terminalRefs';
import { uploadFiles } from '../../app/uploadFiles';
import { isWebMode } from '../../app/webMode';
import type { TerminalSessionHandle } from './createTerminalSession';
import { shellWords } from './escapeShellPath';
import { giveTerminalContext } from './giveTerminalContext';
import { TERMINAL_DRAG_MIME } from './shellDrags';
import { pasteText } from './terminalPaste';
import { typeInto } from './typeInto';

async function pathsOf(files: readonly File[]): Promise<string[]> {
  if (isWebMode()) return (await uploadFiles(files)).map(({ path }) => path);
  return files.map((file) => bridge.fs?.getPathForFile?.(file) ?? '').filter(Boolean);
}

/** A picture that was copied in another program has no file yet, so it is saved first. */
async function clipboardImagePaths(): Promise<string[]> {
  const saved = await bridge.fs?.saveClipboardImage?.().catch(() => undefined);
  return saved?.success && saved.path ? [saved.path] : [];
}

/** Handles files, texts and other terminals that are pasted or dropped. Nothing runs before the user presses Enter. */
export function takePaneInput(container: HTMLElement, session: TerminalSessionHandle): Stop {
  const { id, term } = session;

  function writePaths(paths: readonly string[]): void {
    const words = shellWords(paths);
    if (words && !session.ended) void typeInto(id, words);
  }

  function take(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
  }

  async function pasted(event: ClipboardEvent): Promise<void> {
    const data = event.clipboardData;
    if (!data) return;
    const text = data.getData('text/plain');
    const files = [...data.files];
    take(event);
    if (text) {
      pasteText(term, text);
      return;
    }
    // Control+Shift+V passes only text on. A picture then has to be read from the system's clipboard.
    const paths = await pathsOf(files);
    writePaths(paths.length > 0 || isWebMode() ? paths : await clipboardImagePaths());
  }

  /** A shell that is dragged out of the list or a pane is left to the terminal surface. */
  const carriesTerminal = ({ types }: DataTransfer) =>
    types.includes(TERMINAL_REF_MIME) && !types.includes(TERMINAL_DRAG_MIME);

  function draggedOver(event: DragEvent): void {
    const data = event.dataTransfer;
    if (!data || !(carriesTerminal(data) || data.types.includes('Files'))) return;
    take(event);
    data.dropEffect = 'copy';
  }

  async function dropped(event: DragEvent): Promise<void> {
    const data = event.dataTransfer;
    if (!data) return;
    if (carriesTerminal(data)) {
      take(event);
      const other = carriedTerminalId(data);
      term.focus();
      if (other) giveTerminalContext(other, id);
      return;
    }
    const files = [...data.files];
    if (files.length === 0) return;
    take(event);
    term.focus();
    writePaths(await pathsOf(files));
  }

  const listening = new AbortController();
  const { signal } = listening;
  container.addEventListener('paste', pasted, { signal, capture: true });
  container.addEventListener('dragover', draggedOver, { signal });
  container.addEventListener('drop', dropped, { signal });
  return () => listening.abort();
}
