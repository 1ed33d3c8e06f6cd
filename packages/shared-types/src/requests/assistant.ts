/*
 * Types the whole exchange between the app and its assistant: chat, proposed actions, undo,
 * working context, tracked work and voice. Requests and messages go one way, and events come back
 * the other. Work to be carried out is handed over as an event with an id, and the report returns
 * as a message with that id: assistant:performAction is followed by assistant:actionStarted or
 * assistant:actionFailed, and assistant:appCommand by assistant:appCommandResult. One table at the
 * end gives the argument kinds for requests and messages together.
 */
import type { CommandId } from '../commands';
import type { WorkspaceFeedEvent } from '../hq-feed';
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';
import type { AppearanceMode, ColorTheme } from './settings';

export type VoicePhase =
  'idle' | 'listening' | 'transcribing' | 'thinking' | 'working' | 'speaking';
export interface VoiceState {
  /**
   * Independent of the phase as far as the type goes: 'idle' does not imply false here, so test
   * both where both matter.
   */
  readonly active: boolean;
  readonly phase: VoicePhase;
  readonly error?: string;
  /** The recognised text of this turn. */
  readonly transcript?: string;
}
/** Sent by the window with the microphone to the orb. */
export interface VoiceMeter {
  readonly level: number;
  readonly speechLevel: number;
  /**
   * No fixed length is promised, so a reader has to take the count from the array.
   */
  readonly bands: readonly number[];
  readonly micMuted: boolean;
  readonly muted: boolean;
}
export type PuckCommand = 'mic' | 'speaker' | 'end' | 'panel';
/** The assistant has used a tool. */
export interface AssistantActivity {
  readonly id: string;
  readonly at: number;
  readonly tool: string;
  readonly detail?: string;
  readonly ms?: number;
}

export interface AssistantMessage {
  readonly role: 'user' | 'assistant';
  readonly content: string;
  readonly at: number;
}
/**
 * The kind does not narrow the other fields. Path and text are optional for all three, so a reader
 * must check that the one it needs is present.
 */
export interface AssistantAttachment {
  readonly kind: 'file' | 'link' | 'text';
  readonly name: string;
  readonly path?: string;
  readonly text?: string;
}
/**
 * Tell the two forms apart by kind === 'command'. The browser form may omit its kind, so a test
 * for 'browser' would miss { title, url, steps }, which is a valid browser check.
 */
export type VerificationCheck =
  | {
      readonly kind: 'command';
      readonly title: string;
      readonly executable: string;
      readonly args: readonly string[];
    }
  | {
      readonly kind?: 'browser';
      readonly title: string;
      readonly url: string;
      readonly steps: readonly {
        readonly kind: 'expect' | 'click' | 'type';
        readonly text: string;
        /**
         * Allowed on every step, not just on 'type', because the step kinds share one shape.
         */
        readonly into?: string;
      }[];
    };
export type AssistantTool =
  'type_in_terminal' | 'send_to_chat' | 'run_command' | 'start_agent' | 'tool_call';
/** Something that the assistant wants to do or has done. */
export interface AssistantAction {
  /**
   * The handle for what follows: assistant:resolveAction takes it with the user's decision, and
   * the started and failed reports name it again.
   */
  readonly id: string;
  readonly tool: AssistantTool;
  /** The text that is typed, sent or run. */
  readonly task: string;
  readonly title?: string;
  readonly summary?: string;
  readonly cwd?: string;
  readonly terminalId?: string;
  readonly terminalTitle?: string;
  /** The agent program to start. The default is "claude". */
  readonly cli?: string;
  readonly checks?: readonly VerificationCheck[];
  readonly warning?: string;
  /** The chat turn that was started by a sent task. */
  readonly requestId?: string;
}
export interface AssistantUndoable {
  /**
   * Passed to assistant:undoAction or assistant:dismissUndo. An 'undoGone' chat event names the
   * entry that a displayed list should drop.
   */
  readonly id: string;
  readonly kind: string;
  readonly terminalId?: string;
  readonly label: string;
  readonly detail: string;
  /** True when it ran without asking the user. */
  readonly auto: boolean;
  readonly at: number;
  /**
   * Carries just the tool, so the task and the folder of the action cannot be read from an undo
   * entry.
   */
  readonly action?: Pick<AssistantAction, 'tool'>;
}
export interface AssistantChatState {
  readonly messages: readonly AssistantMessage[];
  /** The text that has been streamed so far. */
  readonly partial: string;
  readonly running: boolean;
  /**
   * Missing is not the same as empty: an empty list means no proposals, while a missing one sends
   * the reader to pendingAction.
   */
  readonly pendingActions?: readonly AssistantAction[];
  /** The only proposal of an older host, which sends no list. */
  readonly pendingAction?: AssistantAction | null;
  readonly undoable?: readonly AssistantUndoable[];
}
/** Every answer ends with "done" or "error". After "history", the state has to be read again. */
export type AssistantChatEvent =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'action'; readonly action: AssistantAction }
  | { readonly kind: 'undoable'; readonly undo: AssistantUndoable }
  | { readonly kind: 'undoGone'; readonly id: string }
  | { readonly kind: 'error'; readonly message: string }
  | { readonly kind: 'done' | 'history' };
export interface AssistantStatus {
  readonly terminals: number;
  readonly busy: number;
  readonly running: readonly string[];
  readonly servers: readonly { readonly project: string; readonly url?: string }[];
  readonly branch: string | null;
  readonly project: string | null;
  readonly mode?: { readonly tools: boolean; readonly model: string };
}

export type ContextKind = 'objective' | 'rule' | 'resource' | 'question' | 'note';
/** A project's working context, which the user and the assistant both edit. */
export interface WorkingContext {
  readonly entries: readonly {
    /**
     * assistant:contextEdit addresses an entry by this id, whereas assistant:contextRemove takes a
     * text to match.
     */
    readonly id: string;
    readonly kind: ContextKind;
    readonly text: string;
    readonly source: string;
  }[];
  readonly file: string;
}
/**
 * The answer of the three requests that change the context. The detail is required in both
 * outcomes, so a caller can show it without first testing `ok`.
 */
type Told = { readonly ok: boolean; readonly detail: string };
export interface AssistantProfile {
  readonly entries: readonly {
    readonly text: string;
    /**
     * A plain text rather than a ContextKind, so a switch over it needs a default branch.
     */
    readonly kind?: string;
    readonly said?: number;
    readonly at: number;
  }[];
  /** One habit on each line. */
  readonly habits: string;
  readonly file: string;
  readonly observedFile: string;
  readonly observedTurns: number;
}
/**
 * assistant:workUpdate accepts each of these as the new state. The type holds no rule about which
 * state may follow which.
 */
export type WorkState =
  | 'proposed'
  | 'ready'
  | 'running'
  | 'waiting_for_user'
  | 'blocked'
  | 'needs_review'
  | 'completed'
  | 'deferred'
  | 'cancelled'
  | 'unknown';
export interface TrackedWork {
  readonly id: string;
  readonly title: string;
  readonly state: WorkState;
  readonly evidence?: string;
  readonly updatedAt: number;
  readonly projectPath?: string;
  /**
   * The status is a free text beside the results, so the type does not tie it to their `passed`
   * flags.
   */
  readonly verification?: {
    readonly status: string;
    readonly results: readonly {
      readonly passed: boolean;
      readonly title: string;
      readonly detail?: string;
    }[];
  };
}

/**
 * The operation does not decide which optional fields of the git command are present. { kind:
 * 'git', op: 'rename_branch', projectPath } compiles without a branch, so whoever carries it out
 * must check what the operation needs.
 */
export type AssistantGitOperation =
  | 'list_branches'
  | 'switch_branch'
  | 'create_branch'
  | 'pull'
  | 'fetch'
  | 'stash'
  | 'stash_pop'
  | 'stash_drop'
  | 'stage_all'
  | 'unstage_all'
  | 'stage'
  | 'unstage'
  | 'discard'
  | 'commit'
  | 'amend'
  | 'undo_last_commit'
  | 'push'
  | 'set_upstream'
  | 'delete_branch'
  | 'rename_branch'
  | 'merge'
  | 'rebase'
  | 'cherry_pick'
  | 'revert'
  | 'reset'
  | 'create_tag'
  | 'delete_tag';
/** The assistant uses one of the app's own controls. */
export interface AppCommand {
  /**
   * Has to come back unchanged in the AppCommandResult. It is the only field that links a result
   * to its command when several are open at once.
   */
  readonly id: string;
  readonly command:
    | { readonly kind: 'command'; readonly command: CommandId }
    | { readonly kind: 'open-project-path'; readonly path: string }
    | { readonly kind: 'switch-project'; readonly name: string }
    | {
        readonly kind: 'git';
        readonly op: AssistantGitOperation;
        readonly projectPath: string;
        readonly branch?: string;
        readonly ref?: string;
        readonly files?: readonly string[];
        readonly message?: string;
        readonly mode?: string;
        readonly tag?: string;
      }
    | {
        /**
         * Either field may be missing, which lets a command change the mode and leave the color
         * theme alone, or the reverse.
         */
        readonly kind: 'appearance';
        readonly mode?: AppearanceMode;
        readonly colorTheme?: ColorTheme;
      };
}
export interface AppCommandResult {
  readonly id: string;
  readonly ok: boolean;
  /** A sentence for the assistant's model. */
  readonly detail: string;
}
/** The assistant uses the terminals of the window. */
export interface WindowCommand {
  readonly id: string;
  readonly command:
    | {
        readonly kind: 'new';
        readonly projectPath?: string;
        readonly cwd?: string;
        readonly title?: string;
      }
    | { readonly kind: 'split'; readonly direction: 'left' | 'right' | 'up' | 'down' }
    | { readonly kind: 'open-file'; readonly file: string; readonly projectPath?: string }
    | { readonly kind: 'close' | 'focus' | 'clear'; readonly terminalId: string }
    | { readonly kind: 'rename'; readonly terminalId: string; readonly title: string };
}
/**
 * The extra id lets a result name a terminal that the command could not, as with 'new' and
 * 'split', which carry no terminalId.
 */
export type WindowCommandResult = AppCommandResult & { readonly terminalId?: string };

/**
 * assistant:ask yields just a Result without a text. The reply arrives piece by piece through
 * assistant:chatEvent, and assistant:chatState gives the conversation so far to a page that opens
 * later.
 */
export interface AssistantRequests {
  /** Oldest first. */
  'assistant:feed': (limit?: number) => readonly WorkspaceFeedEvent[];
  'assistant:ask': (
    question: string,
    projectPath?: string | null,
    attachments?: readonly AssistantAttachment[],
  ) => Result;
  'assistant:cancel': () => void;
  'assistant:browserAccess': () => { readonly decided: boolean; readonly enabled: boolean };
  'assistant:setBrowserAccess': (allowed: boolean) => void;
  'assistant:chatState': () => AssistantChatState;
  'assistant:clearChat': () => void;
  'assistant:resolveAction': (id: string, approve: boolean) => void;
  'assistant:undoAction': (id: string) => Result;
  'assistant:dismissUndo': (id: string) => void;
  'assistant:context': (projectPath: string) => WorkingContext;
  'assistant:contextAdd': (projectPath: string, kind: ContextKind, text: string) => Told;
  'assistant:contextEdit': (projectPath: string, id: string, text: string) => Told;
  'assistant:contextRemove': (projectPath: string, match: string) => Told;
  'assistant:profile': () => AssistantProfile;
  /** With `exact`, removes the line that equals the text. Otherwise it removes every line that contains it. */
  'assistant:profileForget': (match: string, exact?: boolean) => void;
  'assistant:profileForgetObserved': () => void;
  /** Without a path, the work of all projects. */
  'assistant:work': (projectPath?: string | null) => readonly TrackedWork[];
  'assistant:workUpdate': (id: string, state: WorkState, reason?: string) => void;
  'assistant:voiceStart': (projectPath: string) => VoiceState;
  'assistant:voiceStop': () => VoiceState;
  'assistant:puckShow': (on: boolean) => Result;
  /** Without a path, the project that the user has turned to last, in whichever window. */
  'assistant:status': (projectPath?: string) => AssistantStatus;
  /** Base64 of 16-bit PCM, mono, 24 kHz. */
  'assistant:previewVoice': (voiceName: string) => Result<{ readonly audio: string }>;
}
/**
 * Everything here returns void, so a failure has to travel as a message of its own, as
 * assistant:actionFailed does.
 */
export interface AssistantMessages {
  /** The terminal in which an action was started. Only the first report is used. */
  'assistant:actionStarted': (id: string, terminalId: string) => void;
  'assistant:actionFailed': (id: string, reason: string) => void;
  /** Base64 of 16-bit PCM, mono, 16 kHz. */
  'assistant:voiceAudioIn': (base64: string) => void;
  'assistant:voiceText': (text: string) => void;
  'assistant:voiceBargeIn': () => void;
  'assistant:puckMove': (point: { readonly x: number; readonly y: number }) => void;
  'assistant:puckDropped': () => void;
  'assistant:puckResize': (side: number) => void;
  'assistant:puckThrough': (on: boolean) => void;
  'assistant:terminalTitles': (
    entries: readonly { readonly id: string; readonly title: string }[],
  ) => void;
  'assistant:appCommandResult': (result: AppCommandResult) => void;
  'assistant:windowCommandResult': (result: WindowCommandResult) => void;

  // Passed on to all windows as events of the same name.
  'assistant:voiceMeter': (meter: VoiceMeter) => void;
  'assistant:puckCommand': (command: PuckCommand) => void;
}
/**
 * Each tuple lists the values that an event carries. Audio comes out at 24 kHz while
 * assistant:voiceAudioIn takes 16 kHz, so 100 ms are 2,400 samples here and 1,600 there, and one
 * buffer size does not suit both.
 */
export interface AssistantEvents {
  'assistant:feedEvent': [event: WorkspaceFeedEvent];
  'assistant:chatEvent': [event: AssistantChatEvent];
  'assistant:performAction': [action: AssistantAction];
  'assistant:revertAction': [action: AssistantAction];
  'assistant:contextChanged': [change: { readonly projectPath?: string }];
  'assistant:workChanged': [];
  /** Base64 of 16-bit PCM, mono, 24 kHz. */
  'assistant:voiceAudioOut': [base64: string];
  'assistant:voiceInterrupt': [];
  'assistant:voiceState': [state: VoiceState];
  'assistant:activity': [activity: AssistantActivity];
  'assistant:appCommand': [command: AppCommand];
  'assistant:windowCommand': [command: WindowCommand];
  'assistant:voiceMeter': [meter: VoiceMeter];
  'assistant:puckCommand': [command: PuckCommand];
}

/**
 * Joining both interfaces makes an entry missing for either a compile error; events have none.
 * misfit names the first wrong argument: for assistant:ask, the arguments 'hi', null and {} pass
 * the text, skip the null and end at "argument 3 must be a list". A union of texts is just 'text',
 * so any string passes for a WorkState or a PuckCommand, and handlers must still check the value.
 * 'number' refuses NaN and Infinity, which keeps them out of assistant:puckResize wherever the
 * check runs.
 */
export const assistantArguments: ArgumentKinds<AssistantRequests & AssistantMessages> = {
  'assistant:feed': ['number?'],
  'assistant:ask': ['text', 'text?', 'list?'],
  'assistant:cancel': [],
  'assistant:browserAccess': [],
  'assistant:setBrowserAccess': ['flag'],
  'assistant:chatState': [],
  'assistant:clearChat': [],
  'assistant:resolveAction': ['text', 'flag'],
  'assistant:undoAction': ['text'],
  'assistant:dismissUndo': ['text'],
  'assistant:context': ['text'],
  'assistant:contextAdd': ['text', 'text', 'text'],
  'assistant:contextEdit': ['text', 'text', 'text'],
  'assistant:contextRemove': ['text', 'text'],
  'assistant:profile': [],
  'assistant:profileForget': ['text', 'flag?'],
  'assistant:profileForgetObserved': [],
  'assistant:work': ['text?'],
  'assistant:workUpdate': ['text', 'text', 'text?'],
  'assistant:voiceStart': ['text'],
  'assistant:voiceStop': [],
  'assistant:puckShow': ['flag'],
  'assistant:status': ['text?'],
  'assistant:previewVoice': ['text'],
  'assistant:actionStarted': ['text', 'text'],
  'assistant:actionFailed': ['text', 'text'],
  'assistant:voiceAudioIn': ['text'],
  'assistant:voiceText': ['text'],
  'assistant:voiceBargeIn': [],
  'assistant:puckMove': ['record'],
  'assistant:puckDropped': [],
  'assistant:puckResize': ['number'],
  'assistant:puckThrough': ['flag'],
  'assistant:terminalTitles': ['list'],
  'assistant:appCommandResult': ['record'],
  'assistant:windowCommandResult': ['record'],
  'assistant:voiceMeter': ['record'],
  'assistant:puckCommand': ['text'],
};
