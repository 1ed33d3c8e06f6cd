import { onEvent, type RevealRequest, raiseEvent } from '../../app/windowEvents';

/** The last one, until the editor of its file takes it. */
let pending: RevealRequest | undefined;

/** Shows a position in the editor of that file, also in one that is only about to open. */
export function requestEditorReveal(request: RevealRequest): void {
  pending = request;
  raiseEvent('brenvik:editor-reveal', request);
}

export function takePendingReveal(path: string): RevealRequest | undefined {
  if (pending?.path !== path) return undefined;
  const request = pending;
  pending = undefined;
  return request;
}

export const onEditorReveal = (hear: (request: RevealRequest) => void) =>
  onEvent('brenvik:editor-reveal', hear);
