/*
 * Turns the kind of a failure into a headline and, for some kinds, an action that the user can
 * take. A single table holds the wording. `chatErrorInfo` looks a kind up there and falls back to
 * `unknown`, and `chatErrorText` uses that lookup to put the host's detail below the headline.
 */
import type { ChatErrorKind } from '@brenvik/shared-types';

/** What the user can do about a failure. */
export type ChatErrorAction = 'connect' | 'choose-model' | 'repair-worktree';

interface ChatErrorInfo {
  readonly headline: string;
  readonly action?: { readonly kind: ChatErrorAction; readonly label: string };
}

/**
 * The `Record` over `ChatErrorKind` makes the type check fail when a kind has no entry, so a new
 * kind needs its headline here.
 */
const CHAT_ERROR_KINDS: Readonly<Record<ChatErrorKind, ChatErrorInfo>> = {
  'rate-limit': {
    headline: 'The provider is rate-limiting this account. Waiting a moment usually clears it.',
  },
  'auth-expired': {
    headline: "This provider's session expired.",
    action: { kind: 'connect', label: 'Reconnect' },
  },
  'auth-missing': {
    headline: 'This provider is not connected yet.',
    action: { kind: 'connect', label: 'Connect' },
  },
  'cli-missing': {
    headline: "The provider's CLI is not installed on this machine.",
    action: { kind: 'connect', label: 'Set up provider' },
  },
  'cli-outdated': {
    headline: "The provider's CLI is too old for this request. Update it and try again.",
    action: { kind: 'connect', label: 'Set up provider' },
  },
  network: { headline: 'Could not reach the provider. Check your connection.' },
  'model-not-found': {
    headline: 'The selected model is not available to this account.',
    action: { kind: 'choose-model', label: 'Choose a model' },
  },
  timeout: { headline: 'The provider stopped responding.' },
  cancelled: { headline: 'Stopped.' },
  'invalid-input': { headline: 'This request could not be sent as written.' },
  'worktree-unavailable': {
    headline: "This chat's folder is missing or unreadable, so nothing was run.",
    action: { kind: 'repair-worktree', label: 'Use the project folder' },
  },
  'invalid-context': {
    headline: "A referenced file is outside this chat's worktree or could not be read.",
  },
  'context-overflow': {
    headline:
      "This conversation no longer fits the model's context. Start a new chat, or pick a model with a larger window.",
    action: { kind: 'choose-model', label: 'Choose a model' },
  },
  killed: {
    headline:
      "The provider's CLI was shut down before it finished — often the system running low on memory.",
  },
  unknown: { headline: 'The request failed.' },
};

/**
 * `in` would also accept inherited names such as `toString`, and the lookup would then return a
 * function instead of an entry.
 */
const isKnown = (kind: string): kind is ChatErrorKind => Object.hasOwn(CHAT_ERROR_KINDS, kind);

/**
 * Takes a plain string, so a missing or unfamiliar kind still gives a headline.
 */
export const chatErrorInfo = (kind: string | undefined): ChatErrorInfo =>
  CHAT_ERROR_KINDS[kind !== undefined && isKnown(kind) ? kind : 'unknown'];

/** The text of a failed reply: what went wrong, and what the host says about it. */
export function chatErrorText(kind: string | undefined, detail: string | undefined): string {
  const { headline } = chatErrorInfo(kind);
  const more = detail?.trim();
  // A detail that is blank or merely repeats the headline adds no second line. For `timeout` and `
  // exit 1 ` the result is `The provider stopped responding.`, a line break and `exit 1`.
  return more && more !== headline ? `${headline}\n${more}` : headline;
}
