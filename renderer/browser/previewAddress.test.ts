/*
 * Checks which typed texts become an address for the preview frame, and in what form.
 */
import { expect, test } from 'vitest';
import { previewAddress } from './previewAddress';

test.each([
  [' example.org ', 'https://example.org/'],
  ['HTTP://example.org/a b', 'http://example.org/a%20b'],
  ['javascript:alert(1)', undefined],
  ['', undefined],
  ['http://app.test:4000/index.html', undefined],
  ['http://user@app.test:4000', undefined],
])('"%s" shows %s', (typed, shown) =>
  expect(previewAddress(typed, 'http://app.test:4000')).toBe(shown),
);
