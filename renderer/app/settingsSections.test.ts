/*
 * Runs the settings search over all panes, flattened in screen order, so the labels of a row must
 * stand in that order too. " Sound" also covers trimming and letter case.
 */
import { expect, test } from 'vitest';
import { matchesPane, SETTINGS_SECTIONS } from './settingsSections';

test.each([
  ['claude', ['Providers', 'Memory']],
  [' Sound', ['Notifications', 'Assistant']],
  ['sign in', ['Providers']],
  ['update', ['Notifications', 'About']],
  ['cache', ['Storage']],
  ['token', ['Integrations']],
])('the settings search for "%s" finds %j', (query, labels) => {
  const panes = SETTINGS_SECTIONS.flatMap((section) => [...section.items]);
  expect(panes.filter((pane) => matchesPane(pane, query)).map((pane) => pane.label)).toEqual(
    labels,
  );
});
