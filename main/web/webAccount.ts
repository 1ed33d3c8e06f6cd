/*
 * Keeps the sign-in of a browser: a token in localStorage, and in memory the user that belongs to
 * it. Requests go through `ask`, which sends the token and throws on a failed status; a 401 while
 * a token is held also signs out. Sign-ins by code or email end in `finish` and sign-outs in
 * `signOut`, and both report through `change`. Sign-in, refresh, export and deletion turn failed
 * requests into failure results, while the lists of computers and the passes let the error reach
 * the caller.
 */
import {
  type AccountComputer,
  type AccountExport,
  type AccountUser,
  type AuthState,
  done,
  failure,
  fieldsOf,
  messageOf,
  type Result,
  type SignInAnswer,
  textOf,
} from '@brenvik/shared-types';

const TOKEN = 'brenvik-token';
const REQUEST_MS = 15_000;

const SIGNED_OUT: AuthState = { user: null, isAuthenticated: false };

/**
 * Id and email must be strings, else there is no user at all. Name and avatar may be missing, and
 * a missing role becomes "user".
 */
function userOf(value: unknown): AccountUser | undefined {
  const { id, email, name, avatar, role } = fieldsOf(value);
  if (typeof id !== 'string' || typeof email !== 'string') return undefined;
  const known = { id, email, name: textOf(name), avatar: textOf(avatar) };
  return { ...known, provider: 'email', role: textOf(role) ?? 'user' };
}

/** The account of this browser, at the service that has also sent this page. */
export function createWebAccount(
  onChanged: (state: AuthState) => void,
  /** The service knows this sign-in no more. `onChanged` follows. */
  onRefused: () => unknown,
) {
  // A stored token does not yet make a user: until `refresh` has succeeded, `state` says signed
  // out although `isSignedIn` is true.
  let token = localStorage.getItem(TOKEN) ?? '';
  let state = SIGNED_OUT;

  async function ask(method: string, path: string, body?: object) {
    const answer = await fetch(path, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      ...(body && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(REQUEST_MS),
    });
    const parsed = fieldsOf(await answer.json().catch(() => undefined));
    // Without a token a 401 is just a failed attempt, and there is nothing to sign out of.
    // `onRefused` has to come first, because `signOut` calls `onChanged`, on which the web client
    // reloads the page, and the reason must be stored by then. The error is still thrown below.
    if (answer.status === 401 && token) {
      onRefused();
      signOut();
    }
    if (!answer.ok) throw new Error(textOf(parsed.error) ?? `HTTP ${answer.status}`);
    return parsed;
  }

  function change(next: AuthState): void {
    state = next;
    onChanged(next);
  }
  // The token is gone before `change` runs, so a listener that asks `isSignedIn` hears no.
  function signOut(): void {
    token = '';
    localStorage.removeItem(TOKEN);
    change(SIGNED_OUT);
  }
  function finish(answer: Record<string, unknown>): SignInAnswer {
    const user = userOf(answer.user);
    // Checked before anything is stored, so an incomplete answer leaves the present sign-in as it
    // was.
    if (!user || typeof answer.token !== 'string') return failure('Login failed');
    token = answer.token;
    // Token first, then `change`: the listener may at once send requests that need it.
    localStorage.setItem(TOKEN, token);
    change({ user, isAuthenticated: true });
    return { success: true, user, isNewUser: answer.isNewUser === true };
  }
  const attempt = (path: string, body: object): Promise<SignInAnswer> =>
    ask('POST', path, body).then(finish, (error) => failure(messageOf(error)));

  async function refresh() {
    if (!token) return failure('No auth token');
    try {
      const user = userOf((await ask('GET', '/user/me')).user);
      if (!user) return failure('Failed to fetch user');
      // Set without `onChanged`, since the caller gets the user as the answer.
      state = { user, isAuthenticated: true };
      return { success: true as const, user };
    } catch (error) {
      return failure(messageOf(error));
    }
  }

  // Another tab of this browser has signed out.
  addEventListener('storage', ({ key, newValue }) => {
    // Browsers send this event only to the other tabs. Removing a key that is already gone sends
    // none, so tabs do not set each other off.
    if (key === TOKEN && !newValue && token) signOut();
  });

  return {
    isSignedIn: () => token !== '',
    refresh,
    /** Waits for the service, so that a page does not show a user who has signed out elsewhere. */
    async getUser(): Promise<AuthState> {
      // Its result is not needed: success has set the state, a 401 has reset it, and any other
      // failure leaves it as it was.
      await refresh();
      return state;
    },
    redeem: (code: string) => attempt('/auth/handoff/redeem', { code }),
    loginWithEmail: (email: string, password: string, mode: string, name?: string) =>
      attempt(`/auth/email/${mode === 'register' ? 'register' : 'login'}`, {
        email,
        password,
        name,
      }),
    async exportData(): Promise<AccountExport> {
      try {
        const data = JSON.stringify(await ask('GET', '/user/me/export'), undefined, 2);
        const address = URL.createObjectURL(new Blob([data], { type: 'application/json' }));
        const name = 'brenvik-account.json';
        Object.assign(document.createElement('a'), { href: address, download: name }).click();
        // The download may still read the address after the click has returned, so it is released
        // only 15 seconds later.
        setTimeout(() => URL.revokeObjectURL(address), REQUEST_MS);
        return { success: true, path: `${name}, in your downloads` };
      } catch {
        return failure('Could not get your data — try again in an hour.');
      }
    },
    async deleteAccount(typed: string): Promise<Result> {
      try {
        await ask('DELETE', '/user/me', { confirm: typed.trim() });
      } catch (error) {
        const isOther = messageOf(error) === 'confirm_with_email';
        return failure(
          isOther
            ? 'That is not the email of this account.'
            : 'Could not delete the account — try again.',
        );
      }
      // Reached only once the service has confirmed; after a failure the user stays signed in.
      signOut();
      return done;
    },
    async logout() {
      // Has to precede `signOut`, which empties the token that this request carries. A failure is
      // ignored, so the browser signs out even without a connection.
      await ask('POST', '/auth/logout').catch(() => undefined);
      signOut();
      return { success: true as const };
    },
    /** All computers of the account, those that are online first. */
    async computers(): Promise<AccountComputer[]> {
      const lists = await Promise.all([ask('GET', '/my-hosts'), ask('GET', '/hosts')]);
      const [online = [], known = []] = lists.map(({ hosts }) =>
        Array.isArray(hosts) ? (hosts as AccountComputer[]) : [],
      );
      const isOnline = new Set(online.map(({ hostId }) => hostId));
      // With b online and a and b known, the result is b, a. For a computer in both lists the
      // entry from the online list is kept.
      return [...online, ...known.filter(({ hostId }) => !isOnline.has(hostId))];
    },
    async passFor(hostId: string, key: string) {
      const { pass, hostKey } = await ask('POST', '/auth/passes', { hostId, key });
      return { pass: String(pass), hostKey: textOf(hostKey) };
    },
    /** Only names the account. */
    passForPreview: async () => String((await ask('POST', '/auth/passes', {})).pass),
  };
}
export type WebAccount = ReturnType<typeof createWebAccount>;
