import { raiseEvent } from '../../app/windowEvents';

let pending: string | undefined;

/** Text for the composer of the chat that is shown next; one that nobody took yet is replaced. */
export function setChatPrefill(text: string): void {
  pending = text;
  raiseEvent('brenvik:chat-prefill');
}

export function takeChatPrefill(): string | undefined {
  const text = pending;
  pending = undefined;
  return text;
}
