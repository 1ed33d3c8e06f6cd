/*
 * Sorts a failed turn into one kind of failure with a text to show. The checks run from top to
 * bottom and the first match wins; what matches nothing ends as 'unknown' with the text that was
 * found.
 */
import type { AgentEnd } from '../agentOrder';
import { failed } from '../failures';
import type { Message } from '../program/startProgram';

/** `complaint` is the "error" of the last message, which is more exact than the result of the turn. */
export function failureOfResult(result: Message, complaint: unknown): AgentEnd {
  const { terminal_reason, api_error_status, api_error, errors } = result;
  const told = Array.isArray(errors) ? errors.join(' ') : '';
  // An empty `result` counts as absent, so the joined `errors` step in.
  const text = (typeof result.result === 'string' && result.result) || told;
  // "API Error: Overloaded" becomes "Overloaded". The fixed sentence appears only when no text is
  // left.
  const error = text.replace(/^API Error: /, '') || 'Claude Code could not finish the turn.';

  if (api_error === 'no_credential') {
    return failed('auth-missing', 'Claude Code is not signed in.');
  }
  if (complaint === 'authentication_failed' || api_error_status === 401) {
    return failed('auth-expired', 'The sign-in of Claude Code is no longer valid.');
  }
  if (terminal_reason === 'prompt_too_long') return failed('context-overflow', error);
  if (complaint === 'model_not_found') return failed('model-not-found', error);
  if (complaint === 'rate_limit' || complaint === 'overloaded') return failed('rate-limit', error);
  if (api_error === 'connection_failed') {
    return failed('network', 'The connection to the model was lost.');
  }
  return failed('unknown', error);
}
