/*
 * Runs the theme provider in a real browser against a fake bridge and reads the result from the
 * attributes of the root element. The one test is a single story: each step starts from the look
 * and the saved state that the step before left behind, so the order of its clicks and events
 * matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Toasts } from './controls/Toasts';
import { publishSettings } from './settings';
import { installFakeBridge } from './testing/fakeBridge';
import { applyCachedTheme, ThemeProvider, useTheme } from './theme';

const root = document.documentElement;
const look = () => [root.dataset.theme, root.dataset.colorTheme];

function Choice() {
  const { setMode, setColorTheme } = useTheme();
  return (
    <>
      <button type="button" onClick={() => setMode('light')}>
        Light
      </button>
      <button type="button" onClick={() => setColorTheme('plum')}>
        Plum
      </button>
      <button
        type="button"
        onClick={() => {
          // Both setters come from the same render. The second must build on the mode just chosen,
          // not on the one drawn, or `light` would come back with `ember`.
          setMode('dark');
          setColorTheme('ember');
        }}
      >
        Both
      </button>
    </>
  );
}

beforeEach(() => localStorage.clear());

test('a chosen look is shown, kept for the next window and told to the others; one that cannot be saved goes back', async () => {
  const fake = installFakeBridge({ 'settings.updateTheme': { success: true } });
  publishSettings({ appearanceMode: 'dark', colorTheme: 'moss' });
  const screen = await render(
    <ThemeProvider>
      <Choice />
      <Toasts />
    </ThemeProvider>,
  );
  // With empty storage the provider starts from its defaults and takes over the published settings
  // in an effect, hence the polling.
  await expect.poll(look).toEqual(['dark', 'moss']);
  await screen.getByText('Light').click();
  await screen.getByText('Plum').click();
  expect(look()).toEqual(['light', 'plum']);
  // Each call carries the whole look, colours first, so the first click sends `moss` along
  // unchanged.
  expect(fake.callsOf('settings.updateTheme')).toEqual([
    ['moss', 'light'],
    ['plum', 'light'],
  ]);
  await screen.getByText('Both').click();
  expect(look()).toEqual(['dark', 'ember']);
  await screen.getByText('Plum').click();

  // Another window, and a file that somebody wrote by hand.
  fake.emit('settings.onChanged', { appearanceMode: 'dark', colorTheme: 'orange' });
  // The unknown colour is passed over and the last saved one, `plum`, stays.
  await expect.poll(look).toEqual(['dark', 'plum']);
  // With the attribute gone, only the stored look can bring `dark` back.
  root.removeAttribute('data-theme');
  applyCachedTheme();
  expect(look()).toEqual(['dark', 'plum']);

  // From here saving fails: `light` is shown at first, then the last saved look returns with a
  // message.
  fake.answer('settings.updateTheme', () => Promise.reject(new Error('disk full')));
  await screen.getByText('Light').click();
  await expect.poll(look).toEqual(['dark', 'plum']);
  await expect.element(screen.getByRole('alert')).toHaveTextContent('could not save');
});
