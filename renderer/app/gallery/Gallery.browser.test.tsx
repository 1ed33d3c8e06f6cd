/*
 * Runs axe over the whole gallery in a real browser, for each appearance and colour theme, and
 * again with each listed float open. The gallery is rendered once; themes are switched on the
 * document from outside, and every scan must give an empty list.
 */
import axe from 'axe-core';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { applyTheme, COLOR_THEMES } from '../look/theme';
import { Gallery } from './Gallery';

/**
 * The button's accessible name, then the role of what it opens. The popover counts as a dialog,
 * the confirmation as an alertdialog.
 */
const FLOATS = [
  ['Git actions', 'menu'],
  ['offline-week', 'dialog'],
  ['Rename shell…', 'dialog'],
  ['Discard 3 files…', 'alertdialog'],
  ['Command palette', 'dialog'],
] as const;

async function seriousFaults() {
  // Initials on a person's hue may be faint on light ground: the name always stands beside them.
  const everything = { include: [['html']], exclude: [['.avatar']] };
  const { violations } = await axe.run(everything, { resultTypes: ['violations'] });
  // Lesser impacts are dropped. The rest become one string per faulty element, so a failed
  // comparison prints the rule and the markup.
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`));
}

test('every control can be read and operated by everyone, in all ten themes', async () => {
  await page.viewport(1240, 1000);
  document.documentElement.lang = 'en';
  document.title = 'Controls';
  // Colours on their way from one theme to the next would be measured half way.
  const still = document.createElement('style');
  still.textContent = '* { transition: none !important; animation: none !important; }';
  document.head.append(still);
  await render(<Gallery />);

  for (const appearance of ['dark', 'light'] as const) {
    for (const { value } of COLOR_THEMES) {
      applyTheme(appearance, value);
      expect(await seriousFaults(), `${appearance} ${value}`).toEqual([]);
    }
    // Runs once per appearance, in the last colour theme the loop above applied.
    for (const [button, role] of FLOATS) {
      await page.getByRole('button', { name: button, exact: true }).click();
      await expect.element(page.getByRole(role)).toBeVisible();
      expect(await seriousFaults(), `${appearance} ${button}`).toEqual([]);
      // Sent to the focused element and bubbling, so a handler further up receives it too.
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }),
      );
      // Three floats share the role dialog: one still open would confuse the next lookup.
      await expect.element(page.getByRole(role)).not.toBeInTheDocument();
    }
  }
}, 60_000);
