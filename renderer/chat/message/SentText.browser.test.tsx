/*
 * Renders a long text in a browser and checks its short and its full form.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { SentText } from './SentText';

test('of a very long message the beginning is shown, and all of it after a press', async () => {
  // 1000 lines of 13 characters, less the last line break, make 12,999, which is above the limit
  // of 8000.
  const text = 'All is well.\n'.repeat(1000).trim();
  const screen = await render(<SentText text={text} />);
  const shown = () => screen.container.textContent?.length ?? 0;
  // The 2000 characters, the ellipsis and the words of the button stay below 2100.
  expect(shown()).toBeLessThan(2100);
  await screen.getByRole('button', { name: 'Show all (1000 lines)' }).click();
  expect(shown()).toBeGreaterThan(text.length);
});
