import type { ChatPermissionMode, ChatSessionRecord } from '@brenvik/shared-types';
import type { Ref } from 'react';
import type { ChatMessageActions } from '../message/props';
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
  /** The id of the session. A new chat has it before it is stored, and keeps its draft and its composer then. */
  chatId: string;
  /** Undefined for a new chat, which is stored with its first text. */
  session: ChatSessionRecord | undefined;
  projectPath: string;
  setup: ChatSetup;
  /** The only chat on screen, or the one with the focus. Only this one owns keys and commands. */
  active: boolean;
  /** Stores a new chat. To be called with its first text. */
  onDraftStart: ((permissionMode: ChatPermissionMode) => void) | undefined;
  /** The arrow up in an empty composer edits the last message of the user. */
  startEdit: ChatMessageActions['startEdit'];
  handle: Ref<ComposerHandle>;
}
