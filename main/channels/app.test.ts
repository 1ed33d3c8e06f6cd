/*
 * Follows paths from `openPath` to the pages of fake windows: held at first, then handed over, and
 * told again after a reload.
 */
import { expect, test } from 'vitest';
import { fakeWindow } from '../daemon/test/fakeWindow';
import { hostRouter, windowContext } from '../host';
import { openPath, registerAppChannels } from './app';

test('a path waits until a page asks for it; the later ones follow as events, until the page has stored them', async () => {
  registerAppChannels();
  const { window, heard } = fakeWindow();
  const ask = (by = window) => hostRouter.invoke(windowContext(by), 'app:getCliPath', []);
  for (const path of ['/first', '/second']) openPath(path, window);
  expect(heard).toEqual([]);
  // The first call takes "/first" and sends "/second" as an event, so nothing is left for the
  // other window.
  expect([await ask(), await ask(fakeWindow().window)]).toEqual(['/first', null]);
  openPath('/third', window);
  const told = [
    ['app:openPath', '/second'],
    ['app:openPath', '/third'],
  ];
  expect(heard).toEqual(told);

  // The page was loaded again.
  expect(await ask()).toBe('/second');
  expect(heard).toEqual([...told, told[1]]);
});
