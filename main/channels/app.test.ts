import { expect, test } from 'vitest';
import { fakeWindow } from '../daemon/test/fakeWindow';
import { hostRouter, windowContext } from '../host';
import { openPath, registerAppChannels } from './app';

test('a path waits until a page asks for it; the later ones follow as events', async () => {
  registerAppChannels();
  const { window, heard } = fakeWindow();
  const ask = () => hostRouter.invoke(windowContext(window), 'app:getCliPath', []);
  for (const path of ['/first', '/second']) openPath(path, window);
  expect(heard).toEqual([]);
  expect([await ask(), await ask()]).toEqual(['/first', null]);
  openPath('/third', window);
  expect(heard).toEqual([
    ['app:openPath', '/second'],
    ['app:openPath', '/third'],
  ]);
});
