import { failure, type TerminalCreateAnswer } from '@brenvik/shared-types';
import type { Stop } from '@brenvik/shared-types/stop';
import { FitAddon } from '@xterm/addon-fit';
import { ImageAddon } from '@xterm/addon-image';
import { SearchAddon } from '@xterm/addon-search';
import { Unicode11Addon } from '@xterm/addon-unicode11';
import { WebLinksAddon } from '@xterm/addon-web-links';
import type { WebglAddon } from '@xterm/addon-webgl';
import { type ITheme, Terminal } from '@xterm/xterm';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { isCompactLayout } from '../../app/compactLayout';
import { applyMark, type CommandBlock, clearBlocks, jumpToBlock } from './commandBlocks';
import { parseShellMarks } from './shellMarks';
import { isAppChord, isFindKey, paneKey, readlineBytes } from './terminalKeys';
import { releaseGpu } from './terminalRenderer';
import { monoFontFamily } from './terminalTheme';
import { typeInto } from './typeInto';

export const MAX_RESIZES_IN_FLIGHT = 8;
const RESET = '\x1bc';

/** The pane that shows a session. */
export interface TerminalView {
  readonly scheduleFit: () => void;
  /** Takes the size that somebody else gave the terminal. */
  readonly mirror: () => void;
  readonly onExit: (exitCode: number) => void;
}

/** The page's end of one terminal of the host: it goes on reading while no pane shows it. */
export interface TerminalSessionHandle {
  readonly id: string;
  readonly cwd: string;
  readonly term: Terminal;
  readonly fit: FitAddon;
  readonly search: SearchAddon;
  /** Oldest first. */
  readonly blocks: CommandBlock[];
  /** The terminal's size as this page last knows it; 0 until then. */
  sentCols: number;
  sentRows: number;
  /** Our pane decides the size; else we show the size of another client. */
  owner: boolean;
  /** Sizes on their way to the host and back, as "120x32". */
  readonly inFlight: string[];
  view: TerminalView | undefined;
  renderer: WebglAddon | undefined;
  ended: boolean;
  /** Starts the shell, or joins it: then what it shows comes first. The size is known before any output is read. */
  readonly open: (size?: { cols: number; rows: number }) => Promise<TerminalCreateAnswer>;
  /** False while the host has not answered. */
  isOpen: boolean;
  /**
   * Gives the emulator another size once it has read what came before. A shell moves its cursor by the size that it
   * knows: read in another one, the new prompt would cover lines of output.
   */
  readonly resize: (cols: number, rows: number) => void;
  /** Ends this page's end of it. The shell lives on. */
  readonly dispose: () => void;
}

/** Sessions that no pane shows and whose shell runs, by terminal id. */
export const terminalSessionCache = new Map<string, TerminalSessionHandle>();

export const sizeKey = (cols: number, rows: number) => `${cols}x${rows}`;

function openLink(_event: MouseEvent, address: string): void {
  if (/^https?:\/\//i.test(address)) bridge.shell?.openExternal?.(address).catch(() => undefined);
}

function createEmulator(theme: ITheme) {
  const term = new Terminal({
    fontFamily: monoFontFamily(),
    fontSize: isCompactLayout() ? 12 : 14,
    lineHeight: 1.2,
    letterSpacing: 0,
    fontWeight: 400,
    fontWeightBold: 600,
    cursorStyle: 'bar',
    cursorBlink: true,
    scrollback: 10_000,
    allowProposedApi: true,
    // A program that listens to the mouse leaves no other way to select.
    macOptionClickForcesSelection: true,
    linkHandler: { activate: openLink },
    theme,
  });
  const fit = new FitAddon();
  const search = new SearchAddon();
  term.loadAddon(fit);
  try {
    term.loadAddon(new Unicode11Addon());
    term.unicode.activeVersion = '11';
  } catch {
    // The widths that it has by itself are older, and good enough.
  }
  term.loadAddon(search);
  term.loadAddon(new WebLinksAddon(openLink));
  try {
    term.loadAddon(new ImageAddon());
  } catch {
    // A page has room for about a hundred of its decoders. Whoever opens more shells sees no pictures in the last ones.
  }
  return { term, fit, search };
}

/** Where the cursor is, which colours there are: what programs ask, and a terminal answers by itself. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with ESC
const ANSWER = /^\x1b(\[[?>=]?[\d;]*(\$y|[cnRt])|[P\]])/;

export function createTerminalSession(
  id: string,
  cwd: string,
  theme: ITheme,
): TerminalSessionHandle {
  const { term, fit, search } = createEmulator(theme);
  const blocks: CommandBlock[] = [];
  let carry = '';
  /** Output that waits until the size is known. */
  let held: string[] | undefined;

  function read(text: string): void {
    // A new picture does not continue what came before.
    const parsed = parseShellMarks(text, text.startsWith(RESET) ? '' : carry);
    carry = parsed.carry;
    for (const { text: part, mark } of parsed.segments) {
      term.write(part, () => {
        if (mark && !session.ended) applyMark(term, cwd, blocks, mark);
      });
    }
  }
  const hear = (text: string) => (held ? void held.push(text) : read(text));

  async function open(size?: { cols: number; rows: number }): Promise<TerminalCreateAnswer> {
    held = [];
    const { terminal } = bridge;
    const answer = terminal?.create
      ? await ask(
          terminal.create(id, cwd, size?.cols, size?.rows),
          'Brenvik could not start a shell here.',
        )
      : failure('This page cannot start shells.');
    if (session.ended) return answer;
    if (answer.success && Number.isInteger(answer.cols) && Number.isInteger(answer.rows)) {
      session.sentCols = answer.cols;
      session.sentRows = answer.rows;
      // What it shows was drawn for this size.
      resizeTo(answer.cols, answer.rows);
    }
    const came = held;
    held = undefined;
    came.forEach(read);
    await new Promise<void>((resolve) => term.write('', resolve));
    session.isOpen = answer.success;
    return answer;
  }

  function resizeTo(cols: number, rows: number): void {
    try {
      if (term.cols !== cols || term.rows !== rows) term.resize(cols, rows);
    } catch {
      // It stays as it is; the next fit tries again.
    }
  }

  function send(data: string): void {
    if (session.ended) return;
    // Whoever decides the size answers for all: a program that hears two answers takes one for typed text.
    if (!session.owner && ANSWER.test(data)) return;
    void typeInto(id, data, () => session.ended);
  }

  function filterKey(event: KeyboardEvent): boolean {
    // Nobody is left who would read it: Tab goes on to the next control.
    if (session.ended) return false;
    if (event.type !== 'keydown') return !isAppChord(event);
    if (isFindKey(event)) return false;
    const key = paneKey(event);
    if (key === 'arrowup' || key === 'arrowdown') {
      if (!jumpToBlock(term, blocks, key === 'arrowup')) return true;
      event.preventDefault();
      return false;
    }
    const bytes = readlineBytes(event);
    if (bytes === undefined) return !isAppChord(event);
    event.preventDefault();
    send(bytes);
    return false;
  }

  function sizeChanged(change: { id: string; cols: number; rows: number }): void {
    const { cols, rows } = change;
    if (change.id !== id || session.ended) return;
    if (!Number.isInteger(cols) || !Number.isInteger(rows)) return;
    const ours = session.inFlight.indexOf(sizeKey(cols, rows));
    if (ours >= 0) {
      session.resize(cols, rows);
      session.inFlight.splice(0, ours + 1);
      // A later size of ours is still on its way.
      if (session.inFlight.length > 0) return;
    }
    session.sentCols = cols;
    session.sentRows = rows;
    if (ours >= 0) return;
    session.owner = false;
    if (session.view) session.view.mirror();
    else session.resize(cols, rows);
  }

  function exited(exitCode: number): void {
    session.ended = true;
    if (!session.view) {
      session.dispose();
      return;
    }
    hear(`\r\n\x1b[2m[process exited with code ${exitCode}]\x1b[0m\r\n`);
    term.options.disableStdin = true;
    session.view.onExit(exitCode);
  }

  function endedElsewhere(endedId: string): void {
    if (endedId !== id) return;
    session.ended = true;
    if (!session.view) session.dispose();
  }

  let isDisposed = false;
  const session: TerminalSessionHandle = {
    id,
    cwd,
    term,
    fit,
    search,
    blocks,
    sentCols: 0,
    sentRows: 0,
    owner: true,
    inFlight: [],
    view: undefined,
    renderer: undefined,
    ended: false,
    open,
    isOpen: false,
    resize: (cols, rows) => term.write('', () => resizeTo(cols, rows)),
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      session.ended = true;
      if (terminalSessionCache.get(id) === session) terminalSessionCache.delete(id);
      for (const stop of stops) stop?.();
      releaseGpu(session);
      clearBlocks(blocks);
      try {
        term.dispose();
      } catch {
        // An addon that fails at its end has nothing left to lose.
      }
    },
  };

  const { terminal } = bridge;
  const stops: (Stop | undefined)[] = [
    terminal?.onData?.(id, hear),
    terminal?.onExit?.(id, exited),
    terminal?.onSizeChanged?.(sizeChanged),
    terminal?.onRemoteKilled?.(endedElsewhere),
  ];
  // It draws no cursor before its first focus, and panes beside the chosen one would have none. Leaving the alternate
  // screen, in which it is not, shows it.
  term.write('\x1b[?47l');
  term.onData(send);
  term.onBinary(send);
  term.attachCustomKeyEventHandler(filterKey);
  // A new picture brings the marks of its commands with it.
  term.parser.registerEscHandler({ final: 'c' }, () => {
    clearBlocks(blocks);
    return false;
  });
  return session;
}
