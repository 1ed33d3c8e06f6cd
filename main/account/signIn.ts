/*
 * Runs the three ways to sign in: by email, with the account of this computer, and through a
 * provider in the browser. Each gets an answer with a user and a token from the account service
 * and passes it to `finishLogin`, which stores the token before it sets the user. `attempt` wraps
 * them all and turns thrown errors into failure answers, so callers get a result to show. Browser
 * sign-ins share `current`, which lets `cancelLogin` or a newer sign-in stop the one that waits.
 */
import {
  type AccountUser,
  type Fields,
  failure,
  messageOf,
  type SignInAnswer,
  type SignInProvider,
} from '@brenvik/shared-types';
import { readUser, refreshUser, setCurrentUser } from './accountState';
import { apiFetch } from './apiFetch';
import { forgetUnopenable, saveAuthToken } from './authToken';
import { signInWithBrowser } from './browserSignIn';
import { clientId } from './clientIds';
import { signInToComputer } from './computerAccount';
import { staysOnComputer } from './serviceAddress';

const PROVIDERS: readonly string[] = ['google', 'apple', 'github'] satisfies SignInProvider[];
const isProvider = (way: string): way is SignInProvider => PROVIDERS.includes(way);
const CANCELLED = 'Authentication cancelled';

/** The sign-in in progress. A new one cancels it. */
let current: AbortController | undefined;

export function cancelLogin(): void {
  current?.abort();
  current = undefined;
}

/** Sends the password in the body of one request. It is not stored. */
function sendEmail(mode: string, email: string, password: string, name?: string): Promise<Fields> {
  return mode === 'register'
    ? apiFetch('/auth/email/register', { method: 'POST', body: { email, password, name } })
    : apiFetch('/auth/email/login', { method: 'POST', body: { email, password } });
}

function finishLogin(answer: Fields, provider: AccountUser['provider']): SignInAnswer {
  const user = readUser(answer.user, provider);
  if (!user || typeof answer.token !== 'string' || !answer.token) return failure('Login failed');
  // The token is saved first, so that a full disk leaves no user who seems signed in without a
  // stored token.
  if (!saveAuthToken(answer.token)) {
    return failure('The sign-in could not be saved on this computer. Is its disk full?');
  }
  setCurrentUser(user);
  // Not awaited: the sign-in is complete already and need not wait for another request.
  void refreshUser();
  return { success: true, user, isNewUser: answer.isNewUser === true };
}

async function attempt(signIn: () => Promise<SignInAnswer>): Promise<SignInAnswer> {
  forgetUnopenable();
  try {
    return await signIn();
  } catch (error) {
    return failure(messageOf(error) || 'Login failed');
  }
}

export async function loginWithEmail(
  email: string,
  password: string,
  mode: string,
  name?: string,
): Promise<SignInAnswer> {
  return attempt(async () => finishLogin(await sendEmail(mode, email, password, name), 'email'));
}

export async function login(way: string): Promise<SignInAnswer> {
  if (way === 'computer' && staysOnComputer) return attempt(loginOnComputer);
  // The way comes from a page as plain text, so an unknown one fails here before it can pick a
  // flow or a route.
  return isProvider(way) ? attempt(() => loginInBrowser(way)) : failure('Login failed');
}

async function loginOnComputer(): Promise<SignInAnswer> {
  const answer = await signInToComputer((mode, { email, password }, name) =>
    sendEmail(mode, email, password, name),
  );
  return finishLogin(answer, 'email');
}

const PROVIDER_NAMES = { google: 'Google', github: 'GitHub', apple: 'Apple' } as const;

async function loginInBrowser(provider: SignInProvider): Promise<SignInAnswer> {
  if (staysOnComputer) {
    return failure(
      `${PROVIDER_NAMES[provider]} needs an account service, and this app has none. Work on this computer instead.`,
    );
  }
  cancelLogin();
  // This run keeps its own controller, because a newer sign-in replaces `current` while this one
  // still waits.
  const sign = new AbortController();
  current = sign;
  const id = await clientId(provider);
  // Apple may go on with an empty id, since `clientId` never asks the service for that one.
  if (!id && provider !== 'apple') {
    return failure(
      'Could not reach Brenvik to start sign-in — check your connection and try again.',
    );
  }
  const callback = await signInWithBrowser(provider, id, sign.signal);
  if (!callback) return failure(CANCELLED);
  const { code, ...rest } = callback;
  // For GitHub the redirect address is left out. Google's body also has the code verifier, and
  // Apple's has the code and the redirect address.
  const body = provider === 'github' ? { code } : { code, ...rest };
  const answer = await apiFetch(`/auth/${provider}`, { method: 'POST', body });
  // The user may have cancelled while the service checked the code.
  return sign.signal.aborted ? failure(CANCELLED) : finishLogin(answer, provider);
}
