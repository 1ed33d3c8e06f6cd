import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface ShellRequests {
  'shell:openExternal': (url: string) => void;
  /** Answers an error message, or an empty text when the path was opened. */
  'shell:openPath': (targetPath: string) => string;
  'shell:revealItem': (targetPath: string) => void;
  'shell:openInTerminal': (targetPath: string) => Result;
  'shell:trashItem': (targetPath: string) => void;
}

export const shellArguments: ArgumentKinds<ShellRequests> = {
  'shell:openExternal': ['text'],
  'shell:openPath': ['text'],
  'shell:revealItem': ['text'],
  'shell:openInTerminal': ['text'],
  'shell:trashItem': ['text'],
};
