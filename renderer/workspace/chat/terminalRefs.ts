import type { Stop } from '@brenvik/shared-types/stop';

/** On a drag: a terminal as something to talk about. The value is a `TerminalRef` as JSON. */
export const TERMINAL_REF_MIME = 'brenvik/terminal-ref';
export interface TerminalRef {
  readonly id: string;
  readonly title: string;
}
export interface CommandContext {
  readonly command: string;
  readonly exitCode?: number | undefined;
  readonly output: string;
}
/** What a terminal shows at one moment. */
export interface TerminalSnapshot extends TerminalRef {
  readonly cwd: string;
  /** The commands still on screen. */
  readonly blocks: readonly CommandContext[];
  /** The last lines of the screen. */
  readonly tail: string;
}
export interface TerminalRefHandlers {
  readonly describe: () => { readonly title: string; readonly cwd: string };
  readonly take: () => TerminalSnapshot;
  /** Types the text into the terminal as a paste. */
  readonly paste: (text: string) => void;
}

const terminals = new Map<string, TerminalRefHandlers>();

/** So that chats and other terminals can take what this one shows, without knowing its component. */
export function registerTerminalRef(id: string, handlers: TerminalRefHandlers): Stop {
  terminals.set(id, handlers);
  return () => {
    // A later pane of the same terminal may have registered meanwhile.
    if (terminals.get(id) === handlers) terminals.delete(id);
  };
}

export const listTerminalRefs = () =>
  [...terminals].map(([id, { describe }]) => ({ id, ...describe() }));

/** A terminal that cannot answer has closed, as far as anybody else is concerned. */
function ask<T>(id: string, question: (handlers: TerminalRefHandlers) => T): T | undefined {
  const handlers = terminals.get(id);
  if (!handlers) return undefined;
  try {
    return question(handlers);
  } catch (error) {
    console.error(`Terminal ${id} did not answer`, error);
    return undefined;
  }
}

export const takeTerminalRef = (id: string) => ask(id, ({ take }) => take());

export const pasteIntoTerminal = (id: string, text: string): boolean =>
  ask(id, ({ paste }) => {
    paste(text);
    return true;
  }) ?? false;

export function readTerminalRef(data: string): TerminalRef | undefined {
  try {
    const { id, title } = JSON.parse(data) as Partial<Record<keyof TerminalRef, unknown>>;
    return typeof id === 'string' && typeof title === 'string' ? { id, title } : undefined;
  } catch {
    return undefined; // a drag from elsewhere that only shares the name of the type
  }
}
