/*
 * Runs the provider, the notices and the sign-in screen together in a browser, with a fake in
 * place of the desktop process. Its answers are fixed except for the sign-in, which stays open
 * until a test answers or cancels it, so the waiting can be looked at without timers. The tests
 * check the screen and, where it matters, the calls that reached the bridge. Local storage is
 * emptied before each test, because dismissed notices are kept there.
 */
import type { AuthState, ClientNotices, SignInAnswer } from '@brenvik/shared-types';
import { StrictMode } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '../app/testing/fakeBridge';
import { AppNotices } from './AppNotices';
import { AuthProvider, useAuthContext } from './AuthProvider';
import { SignInScreen } from './SignInScreen';

const anna = {
  id: '1',
  email: 'anna@example.com',
  name: 'Anna',
  avatar: null,
  provider: 'google',
  role: 'user',
} as const;
const signedIn: AuthState = { user: anna, isAuthenticated: true };
const signedOut: AuthState = { user: null, isAuthenticated: false };
/**
 * With this answer `AppNotices` draws nothing, so the tests about signing in have the page to
 * themselves.
 */
const noNotices: ClientNotices = {
  maintenance: null,
  minVersion: null,
  updateRequired: false,
  announcements: [],
};

/** Stands in for the desktop process. A sign-in waits until the test answers it. */
function desktop({ first = signedOut, notices = noNotices } = {}) {
  // Does nothing until `auth.login` is called and puts the resolver of its promise here.
  let answerLogin: (answer: SignInAnswer) => void = () => {};
  const fake = installFakeBridge({
    'auth.getUser': first,
    'auth.refresh': { success: false, error: 'No auth token' },
    'auth.login': () =>
      new Promise<SignInAnswer>((resolve) => {
        answerLogin = resolve;
      }),
    'auth.cancelLogin': () => {
      // A cancel settles the open sign-in with an error before it reports its own success. The
      // screen must not show that error.
      answerLogin({ success: false, error: 'Authentication cancelled' });
      return { success: true };
    },
    'app.getNotices': notices,
    'update.check': { success: true },
    'update.download': { success: false, error: 'offline' },
  });
  // Wrapped in a function because the variable changes with each sign-in. Returned directly, it
  // would remain the empty function from the start.
  return { ...fake, answerLogin: (answer: SignInAnswer) => answerLogin(answer) };
}

function Page() {
  const { isLoading, isAuthenticated, user } = useAuthContext();
  // Nothing is drawn before the first answer, so a signed-in user does not see the sign-in screen
  // flash by.
  if (isLoading) return null;
  return isAuthenticated ? <h1>Hello {user?.name}</h1> : <SignInScreen />;
}
/**
 * StrictMode runs effects twice on mounting in development, so these tests also cover a provider
 * that is set up a second time.
 */
const openPage = () =>
  render(
    <StrictMode>
      <AuthProvider>
        <AppNotices />
        <Page />
      </AuthProvider>
    </StrictMode>,
  );

beforeEach(() => localStorage.clear());

test('without an account service, Enter alone opens the app', async () => {
  const { callsOf, answerLogin } = desktop({ first: { ...signedOut, staysOnComputer: true } });
  const page = await openPage();
  await expect.element(page.getByRole('button', { name: 'Work on this computer' })).toHaveFocus();
  await expect.element(page.getByRole('button', { name: 'Continue with Google' })).toBeVisible();

  // There was no click before, so Enter works only if the button took the focus by itself.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Opening…' })).toBeVisible();
  answerLogin({ success: true, user: anna, isNewUser: true });
  await expect.element(page.getByRole('heading', { name: 'Hello Anna' })).toBeVisible();
  // One question for the user is enough in spite of StrictMode. The greeting has to come from the
  // answer to the login, since `auth.getUser` would still say signed out.
  expect([callsOf('auth.getUser').length, callsOf('auth.login')]).toEqual([1, [['computer']]]);
});

test('a sign-in in the browser can be cancelled without an error, and started again', async () => {
  const { answerLogin } = desktop();
  const page = await openPage();
  await page.getByRole('button', { name: 'Continue with GitHub' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Opening GitHub...');
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // The cancel brings the choices back, and the focus goes to the way that was tried last.
  await expect.element(page.getByRole('button', { name: 'Continue with GitHub' })).toHaveFocus();
  // Read at once and without waiting, which works because the line above has already waited for
  // the new card.
  expect(page.getByRole('alert').elements()).toHaveLength(0);

  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Opening Google...');
  // Unlike a cancel, this failure has to reach the user, with an explanation after the error's own
  // text.
  answerLogin({ success: false, error: 'Network timeout' });
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent(/Network timeout: the account service did not answer/);
});

test('after a sign-out in another window, this one shows the sign-in screen', async () => {
  const { emit } = desktop({ first: signedIn });
  const page = await openPage();
  await expect.element(page.getByRole('heading', { name: 'Hello Anna' })).toBeVisible();
  // Only the pushed state can change the page here: the fixed answer of `auth.getUser` is still
  // Anna.
  emit('auth.onStateChanged', signedOut);
  await expect.element(page.getByRole('button', { name: 'Continue with Google' })).toBeVisible();
});

test('a notice stays until it is dismissed, and does not come back', async () => {
  const notices: ClientNotices = {
    maintenance: { message: 'Back at noon.' },
    minVersion: '2.0.0',
    updateRequired: true,
    announcements: [
      { id: 1, title: 'New harbour', dismissible: true },
      { id: 2, title: 'Old harbour closes', dismissible: false },
    ],
  };
  // Neither entry may hide anything. The 2 belongs to an announcement that cannot be dismissed,
  // and "1" is a string, which does not match the number 1.
  localStorage.setItem('brenvik.dismissedNotices', '[2, "1"]');
  const { callsOf } = desktop({ first: signedIn, notices });
  const page = await openPage();
  const banner = page.getByRole('region', { name: 'Brenvik notices' });
  await expect
    .element(banner.getByRole('alert'))
    .toHaveTextContent(
      'This version of Brenvik is no longer supported — 2.0.0 or newer is needed. Update to keep everything working.',
    );
  await expect.element(banner).toHaveTextContent('Back at noon.');
  await expect.element(banner).toHaveTextContent('Old harbour closes');

  // Finds a single button, because only announcement 1 can be dismissed.
  await banner.getByRole('button', { name: 'Dismiss' }).click();
  await expect.element(banner).not.toHaveTextContent('New harbour');
  // A new mount loses the state in memory, so only the stored list can keep the notice away. The
  // `banner` locator searches again at each use and finds the new region.
  await page.unmount();
  await openPage();
  await expect.element(banner).not.toHaveTextContent('New harbour');

  await banner.getByRole('button', { name: 'Update now' }).click();
  // The fake download answers without success, so the button comes back and the install is not
  // called.
  await expect.element(banner.getByRole('button', { name: 'Update now' })).toBeVisible();
  expect(callsOf('update.download')).toHaveLength(1);
  expect(callsOf('update.install')).toHaveLength(0);
});
