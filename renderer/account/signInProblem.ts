const AGAIN = 'Try again in a moment.';

/** Technical texts of failed requests, with what they mean for the user. */
const MEANINGS: readonly (readonly [RegExp, string])[] = [
  [/^Network timeout$/, `$&: the account service did not answer. ${AGAIN}`],
  [
    // Each browser has its own words.
    /^(fetch failed|Failed to fetch|Load failed|NetworkError.*|.*timed out.*)$/,
    'Brenvik cannot reach the account service. Check your connection and try again.',
  ],
  [/^HTTP 429$/, `The account service has too much to do. ${AGAIN}`],
  [/^HTTP \d+$/, `The account service could not sign you in ($&). ${AGAIN}`],
  [/^.*\bJSON\b.*$/s, `The account service sent an answer that Brenvik cannot read. ${AGAIN}`],
  [/^Login failed$/, `$&. ${AGAIN}`],
];

/** A sentence for every way in which a sign-in can fail. An error that already is a sentence stays. */
export function signInProblem(error: string): string {
  const known = MEANINGS.find(([text]) => text.test(error));
  return known ? error.replace(...known) : error;
}
