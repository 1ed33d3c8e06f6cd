import { useStorePart } from '../../app/store';
import type { ChatRuntime, ChatRuntimeState } from './chatRuntime';

/** Renders again only when the selected part changes. Select parts of the state, or plain values made from it. */
export const useChatState = <T>({ state }: ChatRuntime, select: (state: ChatRuntimeState) => T) =>
  useStorePart(state, select);
