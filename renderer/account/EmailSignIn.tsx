/*
 * Holds a form that serves both for signing in and for a new account. One flag switches the name
 * field, the password rule, the labels and the way given to `loginWithEmail`. A submit checks the
 * fields first and calls the context only without a fault. The call is not awaited: the context
 * reports the waiting, which the button shows.
 */
import { useState } from 'react';
import { Button } from '../app/controls/Button';
import { TextField } from '../app/controls/TextField';
import { useAuthContext } from './AuthProvider';

/**
 * Applies to new accounts only, so a shorter password that already exists can still sign in.
 */
const SHORTEST_PASSWORD = 8;

/** The account at a server of one's own. Password managers know the fields by their names. */
export function EmailSignIn() {
  const { loginWithEmail, isLoginPending } = useAuthContext();
  const [isNew, setNew] = useState(false);
  const [name, setName] = useState('');
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [fault, setFault] = useState<{ email?: string; password?: string }>({});

  function send(): void {
    const isTooShort = isNew && password.length < SHORTEST_PASSWORD;
    // The address needs text on both sides of a single @ and no spaces, so `robin@server` passes
    // without a dot. For a new account, six characters or none bring the message about the length.
    // The password is checked and sent as typed, without trimming.
    const found = {
      email: /^[^\s@]+@[^\s@]+$/.test(email.trim()) ? undefined : 'Enter your e-mail address.',
      password: isTooShort
        ? `Choose a password of at least ${SHORTEST_PASSWORD} characters.`
        : password
          ? undefined
          : 'Enter your password.',
    };
    setFault(found);
    // The faults are set before this, so old messages vanish even when nothing is sent. A second
    // submit during a pending one ends here.
    if (found.email || found.password || isLoginPending) return;
    void loginWithEmail(
      email.trim(),
      password,
      isNew ? 'register' : 'login',
      name.trim() || undefined,
    );
  }

  return (
    <form
      className="sign-in-form"
      method="post"
      noValidate
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and leave the page.
        event.preventDefault();
        send();
      }}
    >
      {isNew && (
        <TextField
          label="Name"
          name="name"
          autoComplete="name"
          value={name}
          onChange={setName}
          hint="Optional"
        />
      )}
      <TextField
        label="E-mail"
        type="email"
        name="email"
        autoComplete="username"
        autoCapitalize="none"
        spellCheck={false}
        value={email}
        onChange={setEmail}
        error={fault.email}
      />
      <TextField
        label="Password"
        type="password"
        name="password"
        autoComplete={isNew ? 'new-password' : 'current-password'}
        value={password}
        onChange={setPassword}
        error={fault.password}
      />
      <Button kind="primary" type="submit" busy={isLoginPending && 'One moment…'}>
        {isNew ? 'Create account' : 'Sign in'}
      </Button>
      <Button
        kind="quiet"
        onClick={() => {
          // The typed values stay, but the messages go, because the other form has a different
          // password rule.
          setNew(!isNew);
          setFault({});
        }}
      >
        {isNew ? 'I have an account' : 'Create an account'}
      </Button>
    </form>
  );
}
