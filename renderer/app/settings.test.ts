/*
 * Tests the page's copy of the settings: the shared first reading, changes shown before they are
 * saved, and the defaults for odd values. The settings module keeps its state in module variables,
 * so each test opens a page of its own, with a fresh module and a fake bridge.
 */
import { expect, test, vi } from 'vitest';
import { type FakeAnswers, installFakeBridge } from './testing/fakeBridge';
import { onEvent } from './windowEvents';

/** A page of its own: its settings have not been read yet. */
async function openPage(answers: FakeAnswers) {
  vi.resetModules();
  vi.stubGlobal('window', new EventTarget());
  const fake = installFakeBridge(answers);
  // Imported only after the reset and the stubs; an import at the top of the file would share one
  // state among all tests.
  const settings = await import('./settings');
  return { fake, ...settings };
}

test('all who ask share one reading, and a failed one is tried again', async () => {
  const { fake, getSettingsOnce } = await openPage({
    'settings.getSettings': () => Promise.reject(new Error('not yet')),
  });
  // A failed reading is not thrown at those who ask: they get undefined.
  expect(await Promise.all([getSettingsOnce(), getSettingsOnce()])).toEqual([undefined, undefined]);
  fake.answer('settings.getSettings', { zoomLevel: 1 });
  expect(await getSettingsOnce()).toEqual({ zoomLevel: 1 });
  await getSettingsOnce();
  // One failed call shared by two, then one that succeeded; the last request was served from the
  // held copy.
  expect(fake.callsOf('settings.getSettings')).toHaveLength(2);
});

test('a change shows at once; one that cannot be saved goes back, and takes no other with it', async () => {
  const stored = { usageDisplay: 'used', dictationMode: 'hold' } as const;
  const { fake, getSettingsOnce, publishSettings, updateSettings } = await openPage({
    'settings.getSettings': stored,
  });
  const heard: unknown[] = [];
  onEvent('brenvik:settings-changed', (settings) => heard.push(settings));
  await getSettingsOnce();
  // Filled in once the save is called, so that the test chooses the moment of failure.
  let refuse = () => {};
  fake.answer(
    'settings.updatePreferences',
    () =>
      new Promise((_answer, reject) => {
        refuse = () => reject(new Error('disk full'));
      }),
  );
  const refused = updateSettings({ usageDisplay: 'remaining' });
  expect(await getSettingsOnce()).toMatchObject({ usageDisplay: 'remaining' });

  // This save never settles, so its patch stays laid over whatever the host tells.
  fake.answer('settings.updatePreferences', () => new Promise(() => {}));
  void updateSettings({ dictationMode: 'toggle' });
  // The host tells of something else, and does not know of these yet.
  publishSettings({ ...stored, zoomLevel: 1 });
  refuse();
  await refused;
  // usageDisplay is back at "used", zoomLevel comes from the host, and "toggle" is still on its
  // way.
  const now = { ...stored, dictationMode: 'toggle', zoomLevel: 1 };
  expect(await getSettingsOnce()).toEqual(now);
  expect([heard[0], heard.at(-1)]).toEqual([stored, now]);
});

test('what the file does not say, or says wrongly, reads as the default', async () => {
  const settings = await openPage({});
  // The cast lets through values that the type forbids but a file edited by hand may hold.
  const strange = {
    hiddenUsageProviders: 'none',
    dictationShortcut: '  ',
    defaultChatPermissionMode: 'plan',
    showUsagePanel: null,
  } as never;
  for (const held of [undefined, strange]) {
    expect(settings.showUsagePanelOf(held)).toBe(true);
    // Neither case names a view, so "full" also rests on the storage not holding "0" for the usage
    // panel.
    expect(settings.usagePanelViewOf(held)).toBe('full');
    expect(settings.hiddenUsageProvidersOf(held).size).toBe(0);
    expect(settings.dictationModeOf(held)).toBe('hold');
    expect(settings.dictationShortcutOf(held)).toBeUndefined();
    expect(settings.defaultPermissionModeOf(held)).toBe('ask-before-change');
  }
  expect(settings.dictationShortcutOf({ dictationShortcut: ' Mod+Shift+D ' })).toBe('Mod+Shift+D');
});
