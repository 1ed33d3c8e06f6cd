/*
 * Sends menu states through the page channel with revisions out of order, and reads back which one
 * was kept.
 */
import type { MenuState } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { fakeWindow } from '../daemon/test/fakeWindow';
import { pageCalls } from '../pageChannels';
import { trackWindow } from '../windowManager';
import { focusedCapabilities, installMenu } from './menuState';

test('what the focused window can do is the last word of its present page', () => {
  const { window } = fakeWindow();
  installMenu();
  trackWindow(window);
  const say = (revision: number, context: MenuState['context']) =>
    pageCalls.message(window, 'menu:setState', [{ shortcuts: {}, recent: [], revision, context }]);
  say(2, { hasProject: true });
  // Revision 1 after 2 counts as a new document, so it replaces the state although its number is
  // lower.
  say(1, { isRepo: true });
  expect(focusedCapabilities()).toEqual({ isRepo: true });
  say(3, { hasProject: true });
  // Now 3 is known, and 2 is a late message of the same document: it is dropped.
  say(2, { isRepo: true });
  expect(focusedCapabilities()).toEqual({ hasProject: true });
});
