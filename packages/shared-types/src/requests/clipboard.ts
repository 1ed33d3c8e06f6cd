import type { Failure } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** Without an error: the clipboard holds no image. */
export type SavedImage =
  | { readonly success: true; readonly path: string }
  | (Omit<Failure, 'error'> & Partial<Pick<Failure, 'error'>>);

export interface ClipboardRequests {
  'clipboard:saveImage': () => SavedImage;
  'clipboard:readText': () => string;
  /** Anything but a text is written as an empty one. */
  'clipboard:writeText': (text: string) => void;
}

export const clipboardArguments: ArgumentKinds<ClipboardRequests> = {
  'clipboard:saveImage': [],
  'clipboard:readText': [],
  'clipboard:writeText': ['any'],
};
