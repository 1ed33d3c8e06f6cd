import type { Stop } from '@brenvik/shared-types/stop';
import type { TerminalSnapshot } from './terminalContext';

/** On drags of terminals: the JSON text of `TerminalRef`. */
export const TERMINAL_REF_MIME = 'brenvik/terminal-ref';
export interface TerminalRef {
  readonly id: string;
  readonly title: string;
}

export function carryTerminal(drag: DataTransfer, { id, title }: TerminalRef): void {
  drag.setData(TERMINAL_REF_MIME, JSON.stringify({ id, title }));
}
export function carriedTerminalId(drag: DataTransfer): string | undefined {
  try {
    const { id } = Object(JSON.parse(drag.getData(TERMINAL_REF_MIME)));
    return typeof id === 'string' ? id : undefined;
  } catch {
    return undefined; // a drag from elsewhere that only shares the name of the type
  }
}

/** What others may ask of a terminal on screen. */
interface TerminalRefHandlers {
  readonly describe: () => { readonly title: string; readonly cwd: string };
  readonly take: () => TerminalSnapshot;
  /** Types the text as pasted input; fails when that would run it. */
  readonly paste: (text: string) => void;
}

const terminals = new Map<string, TerminalRefHandlers>();

export function registerTerminalRef(id: string, handlers: TerminalRefHandlers): Stop {
  terminals.set(id, handlers);
  return () => {
    // The terminal may be shown elsewhere by now.
    if (terminals.get(id) === handlers) terminals.delete(id);
  };
}

export const listTerminalRefs = () =>
  [...terminals].map(([id, { describe }]) => ({ id, ...describe() }));

export function takeTerminalRef(id: string): TerminalSnapshot | undefined {
  try {
    return terminals.get(id)?.take();
  } catch {
    // It is closing: a terminal that cannot tell anything is as good as gone.
    return undefined;
  }
}

export function pasteIntoTerminal(id: string, text: string): boolean {
  try {
    terminals.get(id)?.paste(text);
    return terminals.has(id);
  } catch {
    // The answer says it.
    return false;
  }
}
