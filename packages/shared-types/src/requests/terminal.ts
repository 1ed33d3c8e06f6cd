import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface TerminalInfo {
  readonly id: string;
  /** The folder in which the terminal was started. The shell may have changed to another one. */
  readonly cwd: string;
}
export interface TerminalSize {
  readonly cols: number;
  readonly rows: number;
}
/** The size of the terminal. Connecting to a running terminal does not change its size. */
export type TerminalCreateAnswer = Result<TerminalSize>;

export interface TerminalOutput {
  readonly data: string;
  /** Pass this to the next request to receive only newer output. */
  readonly cursor: number;
}
export interface TerminalBusy {
  readonly id: string;
  readonly busy: boolean;
  readonly command?: string;
  readonly startedAt?: number;
}
export interface TerminalActivity {
  readonly id: string;
  readonly active: boolean;
}
export interface TerminalWaiting {
  readonly id: string;
  readonly waiting: boolean;
  readonly question?: string;
}
export interface TerminalTitle {
  readonly id: string;
  readonly title: string;
}
export type TerminalSizeChange = TerminalSize & { readonly id: string };

export interface TerminalRequests {
  'terminal:isBusy': (id: string) => boolean;
  'terminal:queryCwd': (id: string) => string | null;
  'terminal:list': (projectPath?: string) => readonly TerminalInfo[];
  'terminal:readOutput': (id: string, sinceCursor?: number) => TerminalOutput;
  'terminal:create': (
    id: string,
    cwd: string,
    cols?: number,
    rows?: number,
  ) => TerminalCreateAnswer;
  /** False while the terminal does not exist or is not ready. The caller should try again. */
  'terminal:write': (id: string, data: string) => boolean;
  'terminal:attach': (id: string) => TerminalOutput | null;
  'terminal:resize': (id: string, cols: number, rows: number) => void;
  'terminal:kill': (id: string) => void;
  'terminal:markForTransfer': (ids: readonly string[]) => void;
  'terminal:executeCommand': (
    cwd: string,
    command: string,
  ) => Result<{ readonly output: string; readonly exitCode: number }>;
  'terminal:dictate': (
    pcm16Base64: string,
    sampleRate: number,
  ) => Result<{ readonly text: string }>;
  /** The known agent program that runs in the terminal. */
  'terminal:program': (id: string) => string | null;
  'terminal:taskTitles': () => Readonly<Record<string, string>>;
}
export interface TerminalEvents {
  'terminal:remoteCreated': [terminal: TerminalInfo];
  'terminal:remoteKilled': [id: string];
  'terminal:sizeChanged': [size: TerminalSizeChange];
  'terminal:busy': [busy: TerminalBusy];
  'terminal:waiting': [waiting: TerminalWaiting];
  'terminal:activity': [activity: TerminalActivity];
  'terminal:taskTitle': [title: TerminalTitle];
  [output: `terminal:data:${string}`]: [data: string];
  [exit: `terminal:exit:${string}`]: [exitCode: number];
}

export const terminalArguments: ArgumentKinds<TerminalRequests> = {
  'terminal:isBusy': ['text'],
  'terminal:queryCwd': ['text'],
  'terminal:list': ['text?'],
  'terminal:readOutput': ['text', 'number?'],
  'terminal:create': ['text', 'text', 'number?', 'number?'],
  'terminal:write': ['text', 'text'],
  'terminal:attach': ['text'],
  'terminal:resize': ['text', 'number', 'number'],
  'terminal:kill': ['text'],
  'terminal:markForTransfer': ['list'],
  'terminal:executeCommand': ['text', 'text'],
  'terminal:dictate': ['text', 'number'],
  'terminal:program': ['text'],
  'terminal:taskTitles': [],
};
