/*
 * Keeps a window's copy of the account state and passes sign-in, sign-out and refresh over the
 * bridge. The state comes from a first read, from change events, from a refresh on a timer or on
 * focus, and from the answers to sign-ins. A counter of attempts keeps an old answer from ending
 * the wait of a newer one.
 */
import {
  type AuthState,
  failure,
  messageOf,
  type SignInAnswer,
  type SignInWay,
} from '@brenvik/shared-types';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { bridge } from '../app/bridge';

const REFRESH_MS = 5 * 60 * 1000;
const SIGNED_OUT: AuthState = { user: null, isAuthenticated: false };
/** The error of a sign-in that the user cancelled. */
const CANCELLED = 'Authentication cancelled';

export type Account = ReturnType<typeof useAuth>;

/** The desktop process owns the account. This window has a copy, and asks for changes. */
export function useAuth() {
  const [state, setState] = useState(SIGNED_OUT);
  const [isLoading, setLoading] = useState(true);
  const [isLoginPending, setLoginPending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Kept in a ref so that an effect that runs again, as in React's strict mode, shares the first
  // question and does not ask twice.
  const firstRead = useRef<Promise<AuthState>>(undefined);
  const attempts = useRef(0);

  const refresh = useCallback(async () => {
    const answer = await bridge.auth?.refresh?.().catch(() => undefined);
    // A refresh that fails changes nothing, so a lost connection signs nobody out.
    if (!answer?.success) return;
    const { user } = answer;
    setState((known) => ({ ...known, user, isAuthenticated: true }));
  }, []);

  useEffect(() => {
    if (!bridge.auth?.getUser) {
      setLoading(false);
      return;
    }
    const visit = new AbortController();
    const { signal } = visit;
    firstRead.current ??= bridge.auth.getUser();
    firstRead.current
      .then((first) => !signal.aborted && setState(first))
      .catch(() => {}) // Counts as signed out, so the sign-in screen is shown.
      .finally(() => !signal.aborted && setLoading(false));
    const stop = bridge.auth.onStateChanged?.((next) => {
      setState(next);
      setError(null);
    });
    const timer = setInterval(refresh, REFRESH_MS);
    window.addEventListener('focus', refresh, { signal });
    return () => {
      visit.abort();
      clearInterval(timer);
      stop?.();
    };
  }, [refresh]);

  // The actions use only refs, setters and the bridge, so they can stay the same functions for the
  // life of the component.
  const actions = useMemo(() => {
    async function signIn(ask: () => Promise<SignInAnswer>, hidden?: string) {
      attempts.current += 1;
      const attempt = attempts.current;
      setLoginPending(true);
      setError(null);
      const answer = await ask().catch((thrown) => failure(messageOf(thrown)));
      // Stands before the check of the attempt, so a sign-in that went through counts even when a
      // newer attempt has begun.
      if (answer.success) {
        const { user } = answer;
        setState((known) => ({ ...known, user, isAuthenticated: true }));
      }
      // Cancelled. The next attempt may already run.
      if (attempt !== attempts.current) return;
      setLoginPending(false);
      if (!answer.success && answer.error !== hidden) setError(answer.error || 'Login failed');
    }
    return {
      login: (way: SignInWay) => signIn(() => bridge.auth.login(way), CANCELLED),
      loginWithEmail: (
        email: string,
        password: string,
        mode: 'login' | 'register',
        name?: string,
      ) => signIn(() => bridge.auth.loginWithEmail(email, password, mode, name)),
      async cancelLogin() {
        // Raised before the wait: if attempt 1 is pending, the counter becomes 2, and the late
        // answer of 1 can no longer show an error.
        attempts.current += 1;
        await bridge.auth.cancelLogin().catch(() => {});
        setLoginPending(false);
        setError(null);
      },
      async logout() {
        try {
          await bridge.auth.logout();
          // Reached only when the bridge call succeeded. After a failure the user stays signed in
          // and sees the error.
          setState((known) => ({ ...known, ...SIGNED_OUT }));
          setError(null);
        } catch (thrown) {
          setError(messageOf(thrown) || 'Logout failed');
        }
      },
    };
  }, []);

  return useMemo(
    () => ({ ...state, isLoading, isLoginPending, error, refresh, ...actions }),
    [state, isLoading, isLoginPending, error, refresh, actions],
  );
}
