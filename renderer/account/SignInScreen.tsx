/*
 * Shows one of three cards while nobody is signed in: the e-mail form, a waiting card with a
 * cancel button, or the buttons for the ways to sign in. The context tells what is possible and
 * whether a sign-in is pending. The screen itself remembers just the way chosen last, which picks
 * the text of the waiting card and the button that takes the focus when the choices return. An
 * error stands below the card once nothing is pending.
 */
import type { SignInWay } from '@brenvik/shared-types';
import { createLucideIcon } from 'lucide-react';
import { useState } from 'react';
import { bridge } from '../app/bridge';
import { Button, type ButtonProps } from '../app/controls/Button';
import { Icon } from '../app/controls/Icon';
import { Spinner } from '../app/controls/Spinner';
import { useWebConnection } from '../app/webConnection';
import { useAuthContext } from './AuthProvider';
import { EmailSignIn } from './EmailSignIn';
import { signInProblem } from './signInProblem';
import { WelcomeScreen } from './WelcomeScreen';

/**
 * A component, where the GitHub button gives the name of an icon. `Button` takes either.
 */
const GoogleLetter = createLucideIcon('google-letter', [
  ['path', { key: 'letter', d: 'M20 12h-8M20 12a8 8 0 1 1-2.6-5.9' }],
]);

/** When the card changes, its first button takes the focus. */
const takeFocus = (button: HTMLButtonElement | null) => button?.focus();
/** Enter works at once, but the first button shows no focus ring yet. */
const takeFocusQuietly = (button: HTMLButtonElement | null) =>
  button?.focus({ focusVisible: false });

/** Shown in the whole window while nobody is signed in. */
export function SignInScreen() {
  const { staysOnComputer, signsInByEmail, isLoginPending, error, login, cancelLogin } =
    useAuthContext();
  const connection = useWebConnection()?.state;
  // Stays set after a cancel or a failure, so the focus returns to the button of that attempt.
  // Undefined means that nothing was chosen yet.
  const [way, setWay] = useState<SignInWay>();
  // The web client has no sign-in with a provider.
  const hasForm = signsInByEmail || !bridge.auth?.login;

  // The way is stored together with the start of the login, so the waiting card can name it. The
  // ref is a function from outside the component: React calls it when the button mounts or the ref
  // changes, not on every render, so it does not keep pulling the focus back.
  const signsInWith = (chosen: SignInWay): ButtonProps => ({
    onClick: () => {
      setWay(chosen);
      void login(chosen);
    },
    ref: way === chosen ? takeFocus : undefined,
  });

  // The order of the cases counts. The form stays even while a sign-in is pending, and shows that
  // in its own button. The way 'computer' also stays on its card: its button turns busy and the
  // other two are disabled. That button's own `ref` comes after the spread, so the quiet focus
  // replaces the usual one.
  return (
    <WelcomeScreen label="Sign in">
      {hasForm ? (
        <>
          <p>
            {connection?.kind === 'ended'
              ? 'This browser was signed out from elsewhere. Sign in again to reach your computers.'
              : 'Sign in to Brenvik to reach your computers and projects.'}
          </p>
          <EmailSignIn />
        </>
      ) : isLoginPending && way !== 'computer' ? (
        <>
          <div role="status" className="sign-in-waiting">
            <p>
              <Spinner />
              Opening {way === 'google' ? 'Google' : 'GitHub'}...
            </p>
            <p className="soft">Complete sign-in in your browser</p>
          </div>
          <Button ref={takeFocus} onClick={cancelLogin}>
            Cancel
          </Button>
        </>
      ) : (
        <>
          {staysOnComputer && (
            <>
              <p>No account is needed. Your projects and settings stay on this computer.</p>
              <Button
                kind="primary"
                busy={isLoginPending && 'Opening…'}
                {...signsInWith('computer')}
                ref={!way || way === 'computer' ? takeFocusQuietly : undefined}
              >
                Work on this computer
              </Button>
            </>
          )}
          <p>Sign in to Brenvik to reach your computers and projects.</p>
          <Button icon={GoogleLetter} disabled={isLoginPending} {...signsInWith('google')}>
            Continue with Google
          </Button>
          <Button icon="branch" disabled={isLoginPending} {...signsInWith('github')}>
            Continue with GitHub
          </Button>
        </>
      )}
      {error && !isLoginPending && (
        <p role="alert" className="sign-in-error tone" data-tone="danger">
          <Icon name="alert" />
          {signInProblem(error)}
        </p>
      )}
    </WelcomeScreen>
  );
}
