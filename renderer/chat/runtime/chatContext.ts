/*
 * Extends the runtime's options with its thread and with whatever `heldValue` returns for a
 * summary and for a session; nothing here runs.
 */
import type { ChatSummary, CliSession } from '@brenvik/shared-types';
import type { ChatRuntimeOptions } from './chatRuntime';
import type { Thread } from './createThread';
import type { heldValue } from './heldValue';

type Held<Value> = ReturnType<typeof heldValue<Value>>;

/** What the parts of a runtime share. */
export interface ChatContext extends ChatRuntimeOptions {
  readonly thread: Thread;
  readonly summary: Held<ChatSummary>;
  readonly cliSession: Held<CliSession>;
}
