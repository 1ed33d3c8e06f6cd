import { raiseEvent } from './windowEvents';

let pending: string | undefined;

/** A text for the composer of the project's chat, in place of one that nobody has taken yet. */
export function setChatPrefill(text: string): void {
  pending = text;
  raiseEvent('brenvik:chat-prefill');
}

/** The first chat that takes it gets it. */
export function takeChatPrefill(): string | undefined {
  const text = pending;
  pending = undefined;
  return text;
}
