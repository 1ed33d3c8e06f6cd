/*
 * Runs the whole settings window in a browser against a fake bridge. `openSettings` renders it
 * together with a small host that keeps the saved preferences, so a test can compare what is on
 * screen with what was stored and which calls were made. Answers for single calls are given at the
 * start or changed later with `fake.answer`. The locators below search anew at each use, so they
 * stay valid when panes change.
 */
import type { Settings } from '@brenvik/shared-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthProvider } from '../account/AuthProvider';
import '../app/look/index.css';
import { publishSettings } from '../app/settings';
import { type FakeAnswers, installFakeBridge } from '../app/testing/fakeBridge';
import { ThemeProvider } from '../app/theme';
import { SettingsWindow } from './SettingsWindow';

const user = { id: '1', name: 'Robin', email: 'robin@tidebook.example' };

/** Opens the settings with a host that keeps what is saved. */
async function openSettings(stored: Settings, initialPane?: string, answers: FakeAnswers = {}) {
  // Kept in an object because each save replaces `saved`. A test that reads `host.saved` sees the
  // latest value.
  const host = { saved: stored };
  const fake = installFakeBridge({
    'auth.getUser': { isAuthenticated: true, user },
    'settings.getSettings': () => host.saved,
    'settings.updatePreferences': (patch: Settings) => {
      // Merges the top level only. A patch with `memory` replaces that whole object, so the window
      // itself has to carry its other parts along.
      host.saved = { ...host.saved, ...patch };
      return { success: true, settings: host.saved };
    },
    ...answers,
  });
  // Published before the render, so that the first render can already use them.
  publishSettings(stored);
  const onClose = vi.fn();
  // Each call makes a new `askedPane` object, so asking for the same pane twice counts as two
  // requests.
  const windowOn = (pane?: string) => (
    <ThemeProvider>
      <AuthProvider>
        <SettingsWindow
          askedPane={pane === undefined ? undefined : { id: pane }}
          onClose={onClose}
        />
      </AuthProvider>
    </ThemeProvider>
  );
  const screen = await render(windowOn(initialPane));
  return { fake, host, onClose, ask: (pane: string) => screen.rerender(windowOn(pane)) };
}
const navigation = page.getByRole('navigation', { name: 'Settings' });
const choose = (pane: string) => navigation.getByRole('button', { name: pane }).click();
const title = page.getByRole('heading', { level: 1 });
const control = (name: string) => page.getByRole('switch', { name, exact: true });

/** All controls by name, with their values. */
function controls(): Record<string, string | boolean> {
  // Looks in `main` only, which leaves the navigation out. A switch gives a boolean, a select its
  // value, and a radio group the text of its checked entry.
  const found = document.querySelectorAll('main :is([role="switch"], [role="radiogroup"], select)');
  return Object.fromEntries(
    [...found].map((element) => [
      element.getAttribute('aria-label'),
      element instanceof HTMLSelectElement
        ? element.value
        : element.role === 'switch'
          ? element.ariaChecked === 'true'
          : (element.querySelector('[aria-checked="true"]')?.textContent ?? ''),
    ]),
  );
}

// The phone test makes the window narrow, so the size is set again before each test.
beforeEach(() => page.viewport(1000, 600));

test('the search changes only the list, and Escape in it closes the settings', async () => {
  const { onClose } = await openSettings({});
  const search = page.getByRole('searchbox', { name: 'Search settings' });
  // The capitals and the outer spaces show that the search ignores both.
  await search.fill(' VOICE ');
  // The heading 'Results' and the entry 'Voice' are read as one text. The anchors prove that no
  // other entry is left.
  await expect.element(navigation).toHaveTextContent(/^ResultsVoice$/);
  await search.fill('dark mode');
  await expect.element(navigation).toHaveTextContent(/^ResultsNothing matches$/);
  await expect.element(title).toHaveTextContent('General');
  expect(onClose).not.toHaveBeenCalled();
  // The focus is still in the search field, whose handler closes the settings and prevents the
  // default. The window's own key handler skips such an event, so `onClose` runs once and not
  // twice.
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('the arrows move through the panes, and a requested pane is shown at once', async () => {
  // No pane has this id, so the window opens with its navigation but without a heading.
  const { ask, onClose } = await openSettings({}, 'nowhere');
  await expect.element(title).not.toBeInTheDocument();
  await ask('about');
  await expect.element(title).toHaveTextContent('About');
  await choose('Storage');
  // The arrows move only the focus. Two steps down from Storage end at General, which opens with
  // Enter.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(title).toHaveTextContent('General');
  // The same pane was requested before, but the user has left it since. The new request object
  // brings it back.
  await ask('about');
  await expect.element(title).toHaveTextContent('About');
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('a phone shows the list of panes, or one of them', async () => {
  await page.viewport(390, 844);
  await openSettings({});
  // The pane is rendered but hidden while the list is shown, and a query by role passes over
  // hidden elements.
  await expect.element(title).not.toBeInTheDocument();
  await choose('Appearance');
  await expect.element(page.getByRole('radiogroup', { name: 'Color theme' })).toBeVisible();
  await expect.element(navigation).not.toBeInTheDocument();
  // Choosing a pane moves the focus to 'All settings', so Enter presses that button and the list
  // returns with its current entry focused.
  await userEvent.keyboard('{Enter}');
  await expect.element(navigation.getByRole('button', { name: 'Appearance' })).toHaveFocus();
});

test('without settings, and with invalid ones, the defaults are shown', async () => {
  // Two unknown choices and a null in place of an object. The cast below gets them past the type
  // check.
  const strange = { chatNotificationSound: 'Gong', usageDisplay: 'all', memory: null };
  await openSettings(strange as never);
  const shown: Record<string, unknown> = {};
  for (const pane of ['General', 'Notifications', 'Usage', 'Assistant', 'Memory', 'About']) {
    await choose(pane);
    // Waits for the new pane, as `controls` would otherwise read the one before it.
    await expect.element(title).toHaveTextContent(pane);
    Object.assign(shown, controls());
  }
  // `toEqual` fails for a missing control as well as for an extra one, so a control added to one
  // of these panes needs its default here. Selects appear with their value, such as 'default', and
  // radio groups with their visible text, such as 'Ask first'.
  expect(shown).toEqual({
    'Default permission': 'Ask first',
    'Background terminals': true,
    'Notify when a chat finishes': true,
    'Notification sound': 'default',
    'Notify about workspace events': true,
    'Update notifications': true,
    'Show the usage panel': true,
    'Usage panel layout': 'Extended',
    'Usage figures count': 'Used',
    'Let the assistant run things without asking': false,
    'Only interrupt for work that has stopped': false,
    'Tick while it works': true,
    'Assistant dock side': 'Window edge',
    Memory: true,
    'Store in project': false,
    'Learn from chat': true,
    'Learn from agent runs': true,
    'Learn from external CLI sessions': false,
    'Automatic updates': true,
    'Share usage data': true,
  });
});

test('a chosen sound is saved and played, and is kept while notifications are off', async () => {
  // The zoom level has nothing to do with sounds. It is here to show that saving leaves other
  // settings alone.
  const { fake, host } = await openSettings({ zoomLevel: 1 }, 'notifications');
  const sound = page.getByRole('combobox', { name: 'Notification sound' });
  await sound.selectOptions('Glass');
  await control('Notify when a chat finishes').click();
  await expect.element(sound).not.toBeInTheDocument();
  await control('Notify when a chat finishes').click();
  await expect.element(sound).toHaveValue('Glass');
  // One preview, from the choice itself. Switching the notifications off and on plays nothing.
  expect(fake.callsOf('providers.previewNotificationSound')).toEqual([['Glass']]);
  expect(host.saved).toEqual({
    zoomLevel: 1,
    chatNotifications: true,
    chatNotificationSound: 'Glass',
  });
});

test('providers leave the usage panel one by one, and come back', async () => {
  const provider = (id: string, label: string) => ({ id, label, status: { connected: false } });
  // 'gone' is not among the listed providers, yet it must survive each change of the list.
  const { host } = await openSettings({ hiddenUsageProviders: ['gone'] }, 'usage', {
    'providers.list': [provider('anthropic', 'Claude'), provider('zai', 'GLM')],
  });
  await control('Show GLM in the usage panel').click();
  await control('Show Claude in the usage panel').click();
  // Hidden ids are appended in the order of the clicks: 'gone', then 'zai', then 'anthropic'.
  // Showing GLM again takes out 'zai' alone.
  expect(host.saved.hiddenUsageProviders).toEqual(['gone', 'zai', 'anthropic']);
  await control('Show GLM in the usage panel').click();
  expect(host.saved.hiddenUsageProviders).toEqual(['gone', 'anthropic']);
});

test('when notes cannot be moved, their setting stays, and the error is shown', async () => {
  // One source is already off, so the last check can tell whether later saves keep it.
  const memory = { sources: { agents: false } };
  const { fake, host } = await openSettings({ memory }, 'memory', {
    'memory.migrate': { success: false, error: 'The disk is full.' },
  });
  await control('Store in project').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.');
  await expect.element(control('Store in project')).not.toBeChecked();
  // The failed move must come before any save: the stored settings are the same as at the start.
  expect(host.saved).toEqual({ memory });

  fake.answer('memory.migrate', { success: true });
  await control('Store in project').click();
  await expect.element(control('Store in project')).toBeChecked();
  await control('Learn from chat').click();
  // Both saves changed a part of `memory`, and neither lost the part that was set before.
  expect(host.saved.memory).toEqual({
    storeInProject: true,
    sources: { agents: false, chat: false },
  });
});

test('the account is deleted only after its address was typed', async () => {
  const { fake } = await openSettings({}, 'account', {
    'auth.deleteAccount': { success: false, error: 'That is not the email of this account.' },
  });
  await page.getByRole('button', { name: 'Delete account…' }).click();
  // The text goes straight to the field that the button opened. The address is incomplete, so
  // Enter makes no call.
  await userEvent.keyboard('robin@tidebook{Enter}');
  expect(fake.callsOf('auth.deleteAccount')).toEqual([]);
  // Adds to what is already typed. The full text now differs from the address only by capitals and
  // a space at the end, which is accepted.
  await userEvent.keyboard('.EXAMPLE {Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('not the email');
  expect(fake.callsOf('auth.deleteAccount')).toHaveLength(1);
});

test('one action on the hosts runs at a time, and its error stays until the next', async () => {
  // Common fields of both hosts. Each entry below overrides what differs.
  const host = { kind: 'desktop', online: true, lastSeenAt: null, thisMachine: false };
  const { fake } = await openSettings({}, 'hosts', {
    'remote.getStatus': { enabled: false, visibility: 'private' },
    'remote.listHosts': {
      signedIn: true,
      hosts: [
        { ...host, hostId: 'a', name: 'Harbour', thisMachine: true },
        { ...host, hostId: 'b', name: 'Attic', kind: 'standalone', online: false },
      ],
      cloud: null,
    },
    'remote.enable': { success: false, error: 'The gateway does not answer.' },
  });
  // This is Attic: a standalone host that is offline and has no `lastSeenAt`.
  await expect.element(page.getByText('Server · not seen yet')).toBeVisible();
  await expect
    .element(page.getByRole('button', { name: 'Remove Harbour' }))
    .not.toBeInTheDocument();
  const remote = control('Remote access for this computer');
  await remote.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The gateway does not answer.');
  await expect.element(remote).not.toBeChecked();

  // Will hold the function that ends the removal. Until the call is made it does nothing.
  let remove: (answer: object) => void = () => undefined;
  // The promise stays open, so the test can look at the window while the action is still running.
  fake.answer('remote.forgetHost', () => new Promise((resolve) => (remove = resolve)));
  await page.getByRole('button', { name: 'Remove Attic' }).click();
  // Starting the next action clears the error of the one before, even though it has not ended yet.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Create' })).toBeDisabled();
  // `force` skips the check that the switch can be clicked, so the click is really tried during
  // the removal.
  await remote.click({ force: true });
  // Still only the first click, which was sent with the visibility from the status.
  expect(fake.callsOf('remote.enable')).toEqual([[{ visibility: 'private' }]]);
  remove({ success: true });
  await expect.element(page.getByRole('button', { name: 'Create' })).toBeEnabled();
});

test('a key that could not be read is not removed by a visit to its field', async () => {
  const { fake } = await openSettings({}, 'voice', {
    'secrets.load': () => Promise.reject(new Error('The file is locked.')),
    'secrets.save': true,
  });
  const key = page.getByLabelText('Gemini API key');
  await key.click();
  // Enter leaves the field, which triggers a save. Nothing was loaded or typed, so no field is
  // known and no call is made.
  await userEvent.keyboard('{Enter}');
  await key.fill(' new ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Saved')).toBeVisible();
  // The single call comes from the typed key, without its spaces. The earlier visit sent nothing.
  expect(fake.callsOf('secrets.save')).toEqual([[{ geminiApiKey: 'new' }]]);
});

test('the context of a project is corrected line by line, and text that was not saved stays', async () => {
  const entries = [
    { id: '1', kind: 'objective', text: 'Ship the tide table', source: 'user' },
    { id: '2', kind: 'rule', text: 'Use metres', source: 'assistant' },
  ];
  // `assistant.contextAdd` gets no answer here; the error at the end of the test depends on that.
  const { fake } = await openSettings({}, 'assistant', {
    'state.load': { openProjects: [{ projectPath: '/code/tidebook' }, { projectPath: '/code/b' }] },
    'assistant.context': (path: string) => ({
      file: '',
      entries: path === '/code/b' ? [] : entries,
    }),
    'assistant.contextEdit': { ok: true, detail: '' },
  });
  const rule = page.getByRole('textbox', { name: 'Change this rule' });
  // Blank text is not a correction: the field returns to the old text and nothing is sent.
  await rule.fill(' ');
  await userEvent.keyboard('{Enter}');
  await expect.element(rule).toHaveValue('Use metres');
  await rule.fill('Use feet ');
  await userEvent.keyboard('{Enter}');
  expect(fake.callsOf('assistant.contextEdit')).toEqual([['/code/tidebook', '2', 'Use feet']]);

  // Without `exact`, 'b' would also match longer names that contain it, such as tidebook.
  await page.getByRole('button', { name: 'b', exact: true }).click();
  await expect.element(page.getByText('Nothing yet for b.')).toBeVisible();
  const added = page.getByRole('textbox', { name: 'New entry' });
  await added.fill('Look at the harbour chart');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be reached');
  // The entry was not stored, so the text stays in the field for another try.
  await expect.element(added).toHaveValue('Look at the harbour chart');
  expect(fake.callsOf('assistant.contextAdd')).toEqual([
    ['/code/b', 'rule', 'Look at the harbour chart'],
  ]);
});

test('a chosen voice is saved and heard, and the default voice has a sample, too', async () => {
  const { fake, host } = await openSettings({ assistantVoiceName: 'Kore' }, 'voice', {
    'assistant.previewVoice': { success: true, audio: btoa('\0\0'.repeat(2400)) },
  });
  // A spy on the prototype sees every source node, whichever part of the page creates it, and
  // still lets it play.
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  await page.getByRole('combobox', { name: 'Assistant voice' }).selectOptions('Default');
  // Playback begins only after the answer has arrived and been decoded, so the test has to wait
  // for it.
  await vi.waitFor(() => expect(start).toHaveBeenCalledOnce());
  expect(host.saved.assistantVoiceName).toBe('');
  fake.answer('assistant.previewVoice', { success: false, error: 'The key is not valid.' });
  await page.getByRole('button', { name: 'Play' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The key is not valid.');
  // Choosing the default and pressing Play both ask for a sample of the same named voice.
  expect(fake.callsOf('assistant.previewVoice')).toEqual([['Zephyr'], ['Zephyr']]);
});
