/*
 * Sorts the trouble with a program into the kinds of failure that the chat knows.
 * `failureOfRequest` goes by the method and code of a refused request, and leaves what these do
 * not settle to `failureOfText`, which searches the words.
 */
import type { ChatErrorKind } from '@brenvik/shared-types';
import type { AgentFailure } from '../agentOrder';
import { failed } from '../failures';
import { type AcpError, SIGNED_OUT } from './acpClient';

/** The programs pass the words of their servers on. */
const KINDS: readonly (readonly [ChatErrorKind, RegExp])[] = [
  ['auth-expired', /\b401\b|unauthori[sz]ed|authentication|invalid api key|not logged in/i],
  ['rate-limit', /\b(429|529)\b|rate.?limit|quota|usage limit|overloaded/i],
  ['context-overflow', /context.?(length|window)|(prompt|input) is too long|too many tokens/i],
  ['model-not-found', /\b404\b|model\b.*\b(not found|does not exist|not available|unknown)/i],
  ['network', /ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|fetch failed|network|socket/i],
];

export function failureOfText(text: string): AgentFailure {
  // The first matching row wins: "401 from network" is auth-expired, not network. Without a match
  // the kind is unknown. All lines are searched, though only the first becomes the sentence.
  const [kind = 'unknown'] = KINDS.find(([, words]) => words.test(text)) ?? [];
  // Some add tables about the model and the account.
  const [sentence = ''] = text.replace(/^Error: /, '').split('\n');
  return failed(kind, sentence);
}

export function failureOfRequest(name: string, { method, code, message }: AcpError): AgentFailure {
  if (method === 'initialize') {
    return failed('cli-outdated', `This version of ${name} does not fit. Please update it.`);
  }
  if (code === SIGNED_OUT || method === 'authenticate') {
    // A prompt needs a session that was opened before, so the sign-in did work once.
    return method === 'session/prompt'
      ? failed('auth-expired', `The sign-in of ${name} is no longer valid.`)
      : failed('auth-missing', `${name} is not signed in.`);
  }
  if (method === 'session/set_model' || method === 'session/set_config_option') {
    return failed('model-not-found', message);
  }
  return failureOfText(message);
}
