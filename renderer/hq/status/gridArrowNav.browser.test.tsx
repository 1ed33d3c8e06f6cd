/*
 * Runs gridArrowNav in a browser, since it measures where the buttons stand. One walk through a
 * grid of three columns covers a disabled button, both ends and a text field.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { gridArrowNav } from './agentStatus';

test('the arrows move through a grid as it stands on the screen, and not beyond its ends', async () => {
  await render(
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons have the keys
    <div
      onKeyDown={gridArrowNav}
      style={{ display: 'grid', gridTemplateColumns: 'repeat(3, 40px)', gap: 4 }}
    >
      {['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((name) => (
        <button key={name} type="button" disabled={name === 'f'}>
          {name}
        </button>
      ))}
      <input aria-label="search" />
    </div>,
  );
  const press = async (keys: string, reached: string) => {
    await userEvent.keyboard(keys);
    await expect.element(page.getByRole('button', { name: reached })).toHaveFocus();
  };
  await page.getByRole('button', { name: 'b' }).click();
  // The rows are a b c, d e f and g. Since f is disabled, right from e lands on g.
  await press('{ArrowDown}', 'e');
  await press('{ArrowRight}', 'g');
  await press('{ArrowUp}', 'd');
  await press('{End}', 'g');
  // Nothing stands below g, so the focus stays.
  await press('{ArrowDown}', 'g');
  await press('{Home}{ArrowLeft}', 'a');
  await page.getByRole('textbox').click();
  // In a text field the arrows belong to the caret.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(page.getByRole('textbox')).toHaveFocus();
});
