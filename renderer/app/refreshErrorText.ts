import { messageOf } from '@brenvik/shared-types/result';

const UNREACHABLE =
  /network|fetch failed|failed to fetch|ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|socket hang up|offline/i;

/** A step that took too long fails with this error. */
export class TimeLimitError extends Error {}

/** Why the models or the usage of a provider could not be read again. */
export function refreshErrorText(kind: 'models' | 'quota', failure: unknown): string {
  const noun = kind === 'models' ? 'model list' : 'usage';
  if (failure instanceof TimeLimitError)
    return `The ${noun} check timed out — showing the last known ${noun}.`;
  const message = failure ? messageOf(failure) : '';
  if (UNREACHABLE.test(message))
    return `Couldn't reach the provider to refresh the ${noun}. Check your connection.`;
  return `Couldn't refresh the ${noun}${message ? `: ${message}` : '.'}`;
}
