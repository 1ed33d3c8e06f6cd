import type { Failure } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** A failure without `error` means that the clipboard contains no image. */
export type SavedImage =
  | { readonly success: true; readonly path: string }
  | (Omit<Failure, 'error'> & Partial<Pick<Failure, 'error'>>);

export interface ClipboardRequests {
  'clipboard:saveImage': () => SavedImage;
  'clipboard:readText': () => string;
  /** A value that is not a text is written as an empty text. */
  'clipboard:writeText': (text: string) => void;
}

export const clipboardArguments: ArgumentKinds<ClipboardRequests> = {
  'clipboard:saveImage': [],
  'clipboard:readText': [],
  'clipboard:writeText': ['any'],
};
