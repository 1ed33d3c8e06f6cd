/*
 * Checks in a real DOM that a marked range covers the right letters.
 */
import { expect, test } from 'vitest';
import { markText } from './markText';

test('text is found after letters that grow when they become small', () => {
  const message = document.createElement('p');
  // Each İ becomes two code units in lower case, so positions from a lower-cased copy would be
  // four too far.
  message.textContent = 'İİİİ Bahçe (güzel)';
  expect(markText(message, ' bahçe (')?.toString()).toBe('Bahçe (');
  expect(markText(message, 'beans')).toBeUndefined();
});
