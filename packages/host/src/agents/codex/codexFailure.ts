import type { AgentEnd } from '../agentOrder';
import { failed } from '../failures';
import { type Message, recordOf } from '../program/startProgram';

const LIMIT = /^(usageLimitExceeded|rateLimitExceeded|serverOverloaded|flexUnavailable)$/;

/** The kind is a name, or a record of one name and the status of the server's answer. */
function kindOf(info: unknown): { readonly name: string; readonly status: unknown } {
  if (typeof info === 'string') return { name: info, status: undefined };
  const [name = '', details] = Object.entries(recordOf(info))[0] ?? [];
  return { name, status: recordOf(details).httpStatusCode };
}

/** Whether the program cannot reach the server at all. It would then go on trying without end. */
export const isOffline = (error: Message) => kindOf(error.codexErrorInfo).status === null;

export function failureOfTurn(error: Message): AgentEnd {
  const { name, status } = kindOf(error.codexErrorInfo);
  const text = String(error.message || 'Codex could not finish the turn.');
  if (name === 'unauthorized' || status === 401) {
    return failed('auth-expired', 'The sign-in of Codex is no longer valid.');
  }
  if (LIMIT.test(name) || status === 429) return failed('rate-limit', text);
  if (name === 'modelNotFound') return failed('model-not-found', text);
  if (name === 'contextWindowExceeded') return failed('context-overflow', text);
  if (status === null || (name === 'other' && text.includes('stream disconnected'))) {
    return failed('network', 'The connection to the model was lost.');
  }
  return failed('unknown', text);
}
