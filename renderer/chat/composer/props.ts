import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';
import type { Ref } from 'react';
import type { ChatRuntime } from '../runtime/chatRuntime';
import type { ChatSetup } from './useChatSetup';

/** What others do with the composer of a chat. */
export interface ComposerHandle {
  readonly focus: () => void;
  readonly openModelPicker: () => void;
}

/** It reads the draft, the waiting messages and the state of the turns by itself. */
export interface ComposerProps {
  chat: ChatRuntime;
  /** Undefined for a new chat, which is stored with its first text. */
  session: ChatSessionRecord | undefined;
  projectPath: string;
  setup: ChatSetup;
  /** The only chat on screen, or the one with the focus. Only this one owns keys and commands. */
  active: boolean;
  /** Stores a new chat, which opens with this text. */
  onDraftStart: ((text: string, permissionMode: ChatPermissionMode) => void) | undefined;
  handle: Ref<ComposerHandle>;
}
