/*
 * Runs the providers pane in a real browser against a fake bridge and checks what a user sees and
 * what is sent. Each test opens the pane with a list of providers and canned answers, then changes
 * that list or emits events to play the desktop side. Calls that must stay open are answered by
 * hand, so the steps between a click and its result can be checked. The order of those steps
 * matters throughout: the new list is set before the answer or event that makes the pane read it.
 */
import type { ProviderInfo } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { publishSettings } from '../../app/settings';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { useProviders } from '../../app/useProviders';
import { ProvidersPane } from './ProvidersPane';

/**
 * The base of most fixtures: installed but not signed in. Tests spread it and replace status or
 * authMethod as a whole, so a replaced object must name every field it needs.
 */
const claude: ProviderInfo = {
  id: 'anthropic',
  label: 'Claude',
  beta: false,
  installable: true,
  authMethod: {
    kind: 'oauth-browser',
    installCommand: 'install claude',
    consoleUrl: 'https://keys.example/',
  },
  status: { connected: false, installed: true },
};
/**
 * Replacing authMethod drops the browser sign-in and its install command, which leaves a provider
 * that takes only a key.
 */
const glm: ProviderInfo = {
  ...claude,
  id: 'zai',
  label: 'GLM',
  authMethod: { kind: 'api-key-paste' },
};
const local: ProviderInfo = {
  ...{ id: 'local', label: 'Local models', beta: false },
  authMethod: { kind: 'local-endpoint' },
  status: { connected: false },
};

/**
 * useProviders is a hook and can only run inside a component, so this small one passes its result
 * on as props.
 */
const Pane = () => <ProvidersPane {...useProviders()} />;

async function openPane(list: readonly ProviderInfo[], answers: FakeAnswers = {}) {
  // The fake reads host.list at each call. A test can therefore assign a new list later and have
  // the next read return it.
  const host = { list };
  const fake = installFakeBridge({ 'providers.list': () => host.list, ...answers });
  // Published before the render, so that quotas are shown as what is left from the start.
  publishSettings({ usageDisplay: 'remaining' });
  await render(<Pane />);
  return { host, fake };
}
/**
 * An exact name keeps a provider from matching another one whose label contains it.
 */
const row = (name: string) => page.getByRole('region', { name, exact: true });
const press = (name: string, within = 'Claude') =>
  row(within).getByRole('button', { name, exact: true }).click();

/** A call that a test answers later. */
function waiting() {
  // Does nothing until call() has run, so an answer given too early is lost. Each new call
  // replaces the resolver, and answer() settles the latest one.
  let answer = (_value: object) => {};
  const call = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  // The wrapper looks the variable up when it is used. Returning answer itself would hand out the
  // empty first function for good.
  return { call, answer: (value: object) => answer(value) };
}

test('a user installs a program, signs in with the code of the page, and signs out again', async () => {
  const [install, connect] = [waiting(), waiting()];
  // The only difference from the base is that the program is not installed, which brings up the
  // Install step.
  const missing = { ...claude, status: { connected: false, installed: false } };
  const { host, fake } = await openPane([missing], {
    'providers.install': install.call,
    'providers.connect': connect.call,
    'providers.submitLoginCode': { success: true },
    'providers.disconnect': { success: false, error: 'The keychain is locked.' },
    'providers.quota': { windows: [{ id: 'session', label: '5h', utilization: 1.04 }] },
  });
  // The first press only explains what will be run; the second one starts it.
  await press('Install');
  await expect
    .element(row('Claude'))
    .toHaveTextContent('own installer: install claude. It installs');
  await press('Install');
  // Progress of another provider comes first and must not appear in this row, which has to show
  // the 40% of its own.
  fake.emit('providers.onInstallProgress', { providerId: 'zai', percent: 90 });
  fake.emit('providers.onInstallProgress', { providerId: 'anthropic', percent: 40, line: 'Half' });
  await expect.element(row('Claude')).toHaveTextContent('40%Half');

  // The list already says installed when the install call resolves. Nobody presses "Sign in" after
  // this: the row goes on to signing in by itself.
  host.list = [claude];
  install.answer({ success: true });
  const link = row('Claude').getByRole('link', { name: "Browser didn't open?" });
  await expect.element(row('Claude')).toHaveTextContent('Finish signing in');
  const prompt = { providerId: 'anthropic', acceptsCode: true };
  // This prompt brings up the field for the code, but its url must not become a link. The next
  // prompt has a url that may.
  fake.emit('providers.onLoginPrompt', { ...prompt, url: 'https://evil.example/' });
  await row('Claude').getByRole('textbox', { name: 'Claude sign-in code' }).fill(' a#b ');
  await expect.element(link).not.toBeInTheDocument();
  fake.emit('providers.onLoginPrompt', { ...prompt, url: 'https://claude.ai/oauth' });
  await expect.element(link).toBeVisible();
  // The key goes to whatever has the focus. It works only if the second prompt has left both the
  // field and its text in place.
  await userEvent.keyboard('{Enter}');
  // The blanks around the code are gone in what was sent.
  expect(fake.callsOf('providers.submitLoginCode')).toEqual([['anthropic', 'a#b']]);

  host.list = [{ ...claude, status: { connected: true, installed: true, plan: 'Pro' } }];
  connect.answer({ success: true });
  await expect.element(row('Claude')).toHaveTextContent('ClaudeProSigned in through its CLI');
  // A utilization of 1.04 is 104% used, which leaves 1 - 1.04, so -4%. The visible text stops at
  // 0%, and the title keeps the real numbers.
  await expect
    .element(row('Claude').getByText('0% left'))
    .toHaveAttribute('title', '104% used · -4% left');
  await press('Sign out');
  // The first press asks for confirmation and must not call the bridge; the second one does.
  expect(fake.callsOf('providers.disconnect')).toEqual([]);
  await press('Sign out');
  await expect.element(row('Claude').getByRole('alert')).toHaveTextContent('keychain is locked');
});

test('a cancelled sign-in shows no error, a failed one does', async () => {
  const connect = waiting();
  await openPane([claude], { 'providers.connect': connect.call });
  await press('Sign in');
  await press('Cancel');
  // Settles the call of the first sign-in after the user has cancelled it.
  connect.answer({ success: false, error: 'Cancelled.', errorKind: 'cancelled' });
  // Starts a second call, and the resolver from waiting() now belongs to that one.
  await press('Sign in');
  await expect.element(row('Claude').getByRole('alert')).not.toBeInTheDocument();
  connect.answer({ success: false, error: 'Invalid code' });
  await expect.element(row('Claude').getByRole('alert')).toHaveTextContent('Invalid code');
});

test('keys and servers are sent trimmed, and what was refused stays in the field', async () => {
  const { fake } = await openPane([claude, glm, local], {
    'providers.connect': { success: false, error: 'Refused' },
  });
  await expect.element(page.getByRole('status')).toHaveTextContent('Chats and agents need one');
  await row('Claude').getByText('Use an API key instead').click();
  const key = row('Claude').getByLabelText('Claude API key');
  // Three characters, a key with blanks inside and one of 513 characters all get the same message.
  for (const text of ['abc', 'with a blank', 'x'.repeat(513)]) {
    await key.fill(text);
    await userEvent.keyboard('{Enter}');
    await expect
      .element(row('Claude').getByRole('alert'))
      .toHaveTextContent('Enter a valid API key');
  }
  await key.fill(' 12345678 ');
  await userEvent.keyboard('{Enter}');
  // GLM has no row of its own until this click.
  await page.getByRole('button', { name: 'More providers' }).click();
  await row('GLM').getByLabelText('GLM API key').fill(' short ');
  await userEvent.keyboard('{Enter}');
  await row('Local models').getByRole('textbox').fill(' localhost:8080 ');
  await press('Add server', 'Local models');

  for (const name of ['Claude', 'GLM', 'Local models'])
    await expect.element(row(name).getByRole('alert')).toHaveTextContent('Refused');
  // The field keeps the blanks as typed, although the address was sent without them.
  await expect.element(row('Local models').getByRole('textbox')).toHaveValue(' localhost:8080 ');
  // Exactly three calls: the invalid keys from the loop never reached the bridge.
  expect(fake.callsOf('providers.connect')).toEqual([
    ['anthropic', { apiKey: '12345678' }],
    ['zai', { apiKey: 'short' }],
    ['local', { url: 'localhost:8080' }],
  ]);
});

test('a user who is signed in is not signed out by removing a key that is not there', async () => {
  const signedIn = { ...claude, status: { connected: true, installed: true } };
  const { host } = await openPane([signedIn]);
  await row('Claude').getByText('Use an API key instead').click();
  const remove = row('Claude').getByRole('button', { name: 'Remove' });
  // Waiting for "Connect" proves that the key form is open, so the missing "Remove" is not just a
  // form that has yet to appear.
  await expect.element(row('Claude').getByRole('button', { name: 'Connect' })).toBeVisible();
  await expect.element(remove).not.toBeInTheDocument();

  // With canSignOut set to false the same connected row offers "Remove" for the key and no longer
  // "Sign out".
  host.list = [{ ...signedIn, authMethod: { ...claude.authMethod, canSignOut: false } }];
  // The exact name matters, since "Refresh Claude models" contains this word too.
  await page.getByRole('button', { name: 'Refresh', exact: true }).click();
  await expect.element(remove).toBeVisible();
  await expect
    .element(row('Claude').getByRole('button', { name: 'Sign out' }))
    .not.toBeInTheDocument();
});

test('connected providers are first, rare ones are behind a click, and no row moves while it is used', async () => {
  const named = (id: string, label: string, connected: boolean): ProviderInfo => ({
    ...{ ...claude, id, label },
    status: { connected, installed: connected },
  });
  // Grok names xai as its alternative provider. The connected xAI entry gets no row; it makes Grok
  // count as connected.
  const [qwen, codex, grok] = [
    named('qwen', 'Qwen', false),
    named('openai', 'Codex', false),
    {
      ...named('grok', 'Grok', false),
      authMethod: { kind: 'oauth-browser', alternativeProviderId: 'xai' },
    },
  ];
  // Grok is connected with the key that its row offers.
  const { host, fake } = await openPane([qwen, local, codex, grok, named('xai', 'xAI', true)]);
  // Reads the labels in document order, so a row that moves changes the result.
  const names = () =>
    [...document.querySelectorAll('.card > section')].map((one) => one.getAttribute('aria-label'));
  // Polls because the list arrives after the render. Grok was last but one in the list and leads
  // here; Qwen waits behind the button.
  await expect.poll(names).toEqual(['Grok', 'Local models', 'Codex']);
  await page.getByRole('button', { name: 'More providers Qwen' }).click();
  expect(names()).toEqual(['Grok', 'Local models', 'Codex', 'Qwen']);

  // Qwen is now connected and xAI is gone, which would give another order if the rows were sorted
  // afresh.
  host.list = [named('qwen', 'Qwen', true), local, codex, grok];
  fake.emit('providers.onModelsChanged', 'qwen');
  // Waits until the new list is drawn. Without this the comparison of the order would also pass on
  // the old rows.
  await expect.element(row('Qwen').getByRole('button', { name: 'Sign out' })).toBeVisible();
  expect(names()).toEqual(['Grok', 'Local models', 'Codex', 'Qwen']);
});

test('whoever uses the keyboard stays in the row from step to step', async () => {
  const connect = waiting();
  const { host, fake } = await openPane([claude], { 'providers.connect': connect.call });
  await press('Sign in');
  fake.emit('providers.onLoginPrompt', { providerId: 'anthropic', url: '', acceptsCode: true });
  // Nothing has clicked the field, so the focus must have been moved there when the step appeared.
  await expect.element(row('Claude').getByRole('textbox')).toHaveFocus();
  host.list = [{ ...claude, status: { connected: true, installed: true } }];
  connect.answer({ success: true });
  // The field for the code disappears with the sign-in. The focus moves to a button of the same
  // row instead of falling back to the page.
  await expect
    .element(row('Claude').getByRole('button', { name: 'Refresh Claude models' }))
    .toHaveFocus();
  await press('Sign out');
  // The confirmation puts the focus on "Keep", so pressing Enter again does not sign the user out.
  await expect.element(row('Claude').getByRole('button', { name: 'Keep' })).toHaveFocus();
});

test('an error of a refresh is told in the row', async () => {
  const signedIn = { ...claude, status: { connected: true, installed: true } };
  // The call itself succeeds, but with an empty list, and the pane has to treat that as a failure.
  await openPane([signedIn], {
    'providers.refreshModels': [],
    'providers.quota': { windows: [] },
  });
  await press('Refresh Claude models');
  const text = "Couldn't refresh the model list: No models came back";
  await expect.element(row('Claude').getByRole('alert')).toHaveTextContent(text);
});
