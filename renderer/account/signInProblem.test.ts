/*
 * Gives signInProblem raw error texts and checks the sentence that the user would read; an error
 * that already is a sentence must come back unchanged.
 */
import { expect, test } from 'vitest';
import { signInProblem } from './signInProblem';

test.each([
  ['fetch failed', /cannot reach the account service\. Check your connection/],
  ['HTTP 503', /could not sign you in \(HTTP 503\)/],
  [`Unexpected token '<', "<html>\n</html>" is not valid JSON`, /^The account service sent an/],
  ['The e-mail or the password is wrong.', /^The e-mail or the password is wrong\.$/],
])('%j becomes a sentence', (error, sentence) => expect(signInProblem(error)).toMatch(sentence));
