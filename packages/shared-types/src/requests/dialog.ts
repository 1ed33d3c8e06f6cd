/*
 * Declares two folder dialogs as requests, with a table in which `text?` marks the optional
 * default name.
 */
import type { ArgumentKinds } from './argumentKinds';

/** Both answer null when the user cancels. */
export interface DialogRequests {
  'dialog:openFolder': () => string | null;
  'dialog:createProjectFolder': (defaultName?: string) => string | null;
}

export const dialogArguments: ArgumentKinds<DialogRequests> = {
  'dialog:openFolder': [],
  'dialog:createProjectFolder': ['text?'],
};
