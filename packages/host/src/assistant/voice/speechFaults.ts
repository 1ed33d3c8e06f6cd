import { fieldsOf, messageOf, textOf } from '@brenvik/shared-types';
import { SPEECH } from '@brenvik/state';

/** Why the speech service does not go on. */
export interface SpeechFault {
  /** A sentence for the user. */
  readonly text: string;
  /** Another try would end in the same way. */
  readonly isFinal: boolean;
}

export const NO_KEY = 'The voice needs a Gemini API key. Add one in Settings › Voice.';

const WRONG_KEY = 'The speech service did not accept your key. Check it in Settings › Voice.';
const LIMIT =
  'The limit of your Gemini API key is reached. Try again later, or check its plan and billing.';
const NO_NETWORK = 'The speech service cannot be reached. Check the connection to the internet.';
const BUSY = 'The speech service is busy. Try again in a moment.';

/** Reasons are cut to 123 bytes, and the codes are used for several of them. */
const REASONS: readonly (readonly [RegExp, SpeechFault])[] = [
  [/api.?key|credential|unauthenticated/i, { text: WRONG_KEY, isFinal: true }],
  [/quota|resource.?exhausted|billing|rate limit/i, { text: LIMIT, isFinal: true }],
  [/permission|forbidden/i, { text: `${WRONG_KEY} It may not use this model.`, isFinal: true }],
];
const LONGEST_REASON = 160;

const modelGone = (model: string) =>
  `The speech service no longer offers the model "${model}" to your key. Update Brenvik.`;

function faultOf(reason: string, key: string, model: string, isFinal: boolean): SpeechFault {
  const known = REASONS.find(([words]) => words.test(reason));
  if (known) return known[1];
  if (/\bmodels?\b/i.test(reason) && /not (found|supported)|no longer/i.test(reason)) {
    return { text: modelGone(model), isFinal: true };
  }
  // The service could repeat what it was sent.
  const told = reason.replaceAll(key || '\0', '…').slice(0, LONGEST_REASON);
  return { text: `The speech service has refused: ${told}`, isFinal };
}

/** An answer over HTTP. */
export function whyRefused(
  status: number,
  body: string,
  key: string,
  model: string = SPEECH.liveModel,
): SpeechFault {
  if (status === 429) return { text: LIMIT, isFinal: true };
  if (status === 401 || status === 403) return { text: WRONG_KEY, isFinal: true };
  if (status === 404) return { text: modelGone(model), isFinal: true };
  if (status >= 500) return { text: BUSY, isFinal: false };
  return faultOf(messageIn(body) || `HTTP ${status}`, key, model, true);
}

function messageIn(body: string): string {
  try {
    return textOf(fieldsOf(fieldsOf(JSON.parse(body)).error).message) ?? body;
  } catch {
    return body;
  }
}

/** The end of a call. Most ends can be mended by another connection. */
export function whyEnded(code: number, reason: string, key: string): SpeechFault {
  if (code === 1006) return { text: NO_NETWORK, isFinal: false };
  if (!reason) return { text: 'The speech service has ended the call.', isFinal: false };
  // 1007: the service did not understand what it was sent.
  return faultOf(reason, key, SPEECH.liveModel, code === 1007);
}

export function whyUnreachable(error: unknown): SpeechFault {
  // A key with a line break or a foreign letter cannot be sent at all.
  if (/header/i.test(messageOf(error))) return { text: WRONG_KEY, isFinal: true };
  return { text: NO_NETWORK, isFinal: false };
}
