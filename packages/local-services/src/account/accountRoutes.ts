import { randomBytes } from 'node:crypto';
import { HANDOFF_CODE_PREFIX, HOST_CREDENTIAL_PREFIX } from '@brenvik/remote-protocol/credentials';
import type { AccountStore, Host, User } from './accountStore';
import { createPasses } from './passes';
import { hashPassword, isPassword } from './passwords';
import { readToken, type SessionClaims, signToken } from './sessionTokens';

export interface AccountRequest {
  readonly method: string;
  readonly path: string;
  readonly bearer: string;
  readonly body: Readonly<Record<string, unknown>>;
  /** The network address of the caller. */
  readonly from: string;
}

/** `message` is shown to the user, or is one of the codes that the desktop translates itself. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** On their own computer, users stay signed in until they sign out. */
const SESSION_MS = 365 * DAY_MS;
const HANDOFF_MS = 5 * 60 * 1000;
const HOUR_MS = 60 * 60 * 1000;
const EXPORTS_AN_HOUR = 5;
const WRONG_PASSWORDS = 10;
/** By one caller, for all accounts together. */
const MANY_WRONG_PASSWORDS = 50;
const WRONG_PASSWORDS_MS = 15 * 60 * 1000;
/** Each password check uses tens of megabytes and a whole core, so only a few run at once. */
const PASSWORDS_AT_ONCE = 4;
const EMAIL = /^[^\s@]+@[^\s@]+$/;
const HOST_ID = /^[a-z0-9][a-z0-9-]{0,63}$/;

/** Allows each key `limit` calls within `windowMs`. */
function createLimit(limit: number, windowMs: number) {
  const times = new Map<string, number[]>();
  const recent = (key: string) =>
    (times.get(key) ?? []).filter((time) => Date.now() - time < windowMs);
  return {
    isReached: (key: string) => recent(key).length >= limit,
    count: (key: string) => times.set(key, [...recent(key), Date.now()]),
  };
}

function text(body: AccountRequest['body'], field: string, { min = 1, max = 1000 } = {}): string {
  const value = body[field];
  if (typeof value !== 'string') throw new Refusal(400, `"${field}" must be a text.`);
  if (value.length < min || value.length > max) {
    throw new Refusal(400, `"${field}" must have ${min} to ${max} characters.`);
  }
  return value;
}

type Handler = (request: AccountRequest, parameter: string) => unknown;

/**
 * The routes of the account service by method and path. A path that ends in "/*" passes its last part to the handler.
 */
export function accountRoutes(
  store: AccountStore,
  mostAccounts = Number.POSITIVE_INFINITY,
): Readonly<Record<string, Handler>> {
  const wrongPasswords = createLimit(WRONG_PASSWORDS, WRONG_PASSWORDS_MS);
  const manyWrong = createLimit(MANY_WRONG_PASSWORDS, WRONG_PASSWORDS_MS);
  const exports = createLimit(EXPORTS_AN_HOUR, HOUR_MS);
  const handoffs = new Map<
    string,
    { readonly userId: string; readonly session: string; readonly until: number }
  >();
  const passes = createPasses();
  let passwordsUnderWay = 0;

  async function withPassword<T>(work: () => Promise<T>): Promise<T> {
    if (passwordsUnderWay >= PASSWORDS_AT_ONCE) {
      throw new Refusal(429, 'Too many sign-ins at once. Try again in a moment.');
    }
    passwordsUnderWay += 1;
    return work().finally(() => {
      passwordsUnderWay -= 1;
    });
  }

  const publicUser = ({ id, email, name }: User) => ({
    id,
    email,
    name,
    avatar: null,
    role: 'user',
  });

  function issue(user: User, session?: string): string {
    const expiresAt = Date.now() + SESSION_MS;
    const claims: SessionClaims = {
      userId: user.id,
      email: user.email,
      name: user.name,
      role: 'user',
      session: store.keepSession(user.id, expiresAt, session),
      exp: Math.floor(expiresAt / 1000),
    };
    return signToken(claims, store.signingKey);
  }

  const signInAnswer = (user: User, isNewUser: boolean, session?: string) => ({
    token: issue(user, session),
    user: publicUser(user),
    isNewUser,
  });

  function signedIn({ bearer }: AccountRequest): { user: User; session: string } {
    const claims = readToken(bearer, store.signingKey);
    const user = claims && store.hasSession(claims.session) && store.userById(claims.userId);
    if (!claims || !user) throw new Refusal(401, 'This sign-in has ended. Sign in again.');
    return { user, session: claims.session };
  }

  async function register({ body }: AccountRequest) {
    const email = text(body, 'email', { max: 254 }).trim();
    if (!EMAIL.test(email)) throw new Refusal(400, 'That is not an e-mail address.');
    const password = text(body, 'password', { min: 8 });
    const name = typeof body.name === 'string' ? body.name.trim().slice(0, 200) : '';
    if (store.countUsers() >= mostAccounts) {
      throw new Refusal(403, 'This server takes no new accounts.');
    }
    const hash = await withPassword(() => hashPassword(password));
    // Two may have asked at once.
    if (store.countUsers() >= mostAccounts) {
      throw new Refusal(403, 'This server takes no new accounts.');
    }
    const user = store.addUser(email, name || null, hash);
    if (!user) throw new Refusal(409, 'This e-mail has an account already. Sign in instead.');
    return signInAnswer(user, true);
  }

  async function login({ body, from }: AccountRequest) {
    const user = store.userByEmail(text(body, 'email', { max: 254 }).trim());
    const password = text(body, 'password');
    // Somebody who guesses elsewhere does not lock the owner out.
    const guesser = `${user?.id} ${from}`;
    if (wrongPasswords.isReached(guesser) || manyWrong.isReached(from)) {
      throw new Refusal(429, 'Too many wrong passwords. Try again in 15 minutes.');
    }
    // An unknown e-mail address takes as long as a known one, so the time does not tell who has an account.
    const isRight = await withPassword(() => isPassword(password, user?.password ?? ''));
    if (user && isRight) return signInAnswer(user, false);
    if (user) wrongPasswords.count(guesser);
    manyWrong.count(from);
    throw new Refusal(401, 'The e-mail or the password is wrong.');
  }

  const needsProvider: Handler = () => {
    throw new Refusal(501, 'The account service on this computer knows no other providers.');
  };

  function report(request: AccountRequest, kind: 'usage' | 'error') {
    const { user } = signedIn(request);
    const { events } = request.body;
    if (kind === 'usage' && !Array.isArray(events)) {
      throw new Refusal(400, '"events" must be a list.');
    }
    // An empty batch only reports that the app is running.
    if (!Array.isArray(events) || events.length > 0) store.addReport(user.id, kind, request.body);
    return { enabled: true };
  }

  /** The computer to which the credential belongs. */
  function computerOf({ bearer }: AccountRequest) {
    const host = store.hostOf(bearer);
    if (!host) throw new Refusal(401, 'Unknown credential.');
    return host;
  }

  function keepHost(request: AccountRequest) {
    const { user } = signedIn(request);
    const host: Host = {
      hostId: text(request.body, 'hostId'),
      name: text(request.body, 'name', { max: 200 }),
      kind: text(request.body, 'kind', { max: 40 }),
    };
    if (!HOST_ID.test(host.hostId)) throw new Refusal(400, 'That is not the id of a computer.');
    const token = HOST_CREDENTIAL_PREFIX + randomBytes(32).toString('base64url');
    store.keepHost(user.id, host, token);
    return { token };
  }

  return {
    'GET /auth/providers': () => ({ desktop: {} }),
    'POST /auth/email/register': register,
    'POST /auth/email/login': login,
    'POST /auth/google': needsProvider,
    'POST /auth/apple': needsProvider,
    'POST /auth/github': needsProvider,
    'POST /auth/refresh': (request) => {
      const { user, session } = signedIn(request);
      return { token: issue(user, session) };
    },
    'POST /auth/logout': (request) => {
      store.endSession(signedIn(request).session);
      return {};
    },

    'GET /user/me': (request) => ({
      user: publicUser(signedIn(request).user),
      client: {
        telemetry: { enabled: true },
        maintenance: null,
        minVersion: null,
        updateRequired: false,
        announcements: [],
      },
    }),
    'GET /user/me/export': (request) => {
      const { user } = signedIn(request);
      if (exports.isReached(user.id)) throw new Refusal(429, 'Asked too often.');
      exports.count(user.id);
      return {
        user: publicUser(user),
        hosts: store.hosts(user.id),
        usage: store.reports(user.id, 'usage'),
        errors: store.reports(user.id, 'error'),
      };
    },
    'DELETE /user/me': (request) => {
      const { user } = signedIn(request);
      const typed = text(request.body, 'confirm');
      if (typed.toLowerCase() !== user.email.toLowerCase()) {
        throw new Refusal(400, 'confirm_with_email');
      }
      store.removeUser(user.id);
      return {};
    },

    'GET /hosts': (request) => ({ hosts: store.hosts(signedIn(request).user.id) }),
    'POST /hosts': keepHost,
    'POST /hosts/revoke-self': ({ bearer }) => {
      if (store.revokeCredential(bearer) === 0) throw new Refusal(401, 'Unknown credential.');
      return {};
    },
    /** The gateway asks which computer a credential belongs to. */
    'GET /hosts/self': computerOf,
    'PUT /hosts/self/key': (request) => {
      const { userId, hostId } = computerOf(request);
      store.keepHostKey(userId, hostId, text(request.body, 'key', { max: 200 }));
      return {};
    },
    /** A computer asks whether the visitor with this pass belongs to its owner. */
    'POST /hosts/self/visitors': (request) => {
      const { userId, hostId } = computerOf(request);
      const visitor = passes.use(text(request.body, 'pass'));
      if (visitor?.userId !== userId || visitor.hostId !== hostId) {
        throw new Refusal(403, 'This pass is not for this computer, or it has run out.');
      }
      return { key: visitor.key, signIn: visitor.session };
    },
    /** The owner has disconnected a device. The computer knows its session only because it has been there. */
    'POST /hosts/self/visitors/end': (request) => {
      store.endSessionAndHandoffs(computerOf(request).userId, text(request.body, 'signIn'));
      return {};
    },

    /** With a computer and a key, the pass lets this one device in there, once. Without, it only names the account. */
    'POST /auth/passes': (request) => {
      const { user, session } = signedIn(request);
      const { hostId, key } = request.body;
      if (hostId === undefined) return { pass: passes.issue({ userId: user.id }) };
      const visit = {
        hostId: text(request.body, 'hostId'),
        key: text({ key }, 'key', { max: 200 }),
      };
      return {
        pass: passes.issue({ userId: user.id, session, ...visit }),
        hostKey: store.hostKey(user.id, visit.hostId) ?? null,
      };
    },
    /** The gateway asks whose pass this is. */
    'GET /auth/passes/self': ({ bearer }) => {
      const holder = passes.look(bearer);
      if (!holder) throw new Refusal(401, 'This pass has run out.');
      return { userId: holder.userId, hostId: holder.hostId ?? null };
    },
    'DELETE /hosts/*': (request, hostId) => {
      if (store.removeHost(signedIn(request).user.id, hostId) === 0) {
        throw new Refusal(404, 'There is no such computer.');
      }
      return {};
    },

    'POST /auth/handoff': (request) => {
      const { user, session } = signedIn(request);
      const code = HANDOFF_CODE_PREFIX + randomBytes(32).toString('hex');
      for (const [old, { until }] of handoffs) if (until < Date.now()) handoffs.delete(old);
      handoffs.set(code, { userId: user.id, session, until: Date.now() + HANDOFF_MS });
      return { code };
    },
    /** The web client exchanges the code for a session of its own. Each code works once. */
    'POST /auth/handoff/redeem': ({ body }) => {
      const code = text(body, 'code');
      const handoff = handoffs.get(code);
      handoffs.delete(code);
      const user = handoff && handoff.until > Date.now() && store.userById(handoff.userId);
      if (!user || !store.hasSession(handoff.session)) {
        throw new Refusal(401, 'This link has been used or has run out.');
      }
      return signInAnswer(
        user,
        false,
        `${handoff.session}.${randomBytes(9).toString('base64url')}`,
      );
    },

    'POST /telemetry/batch': (request) => report(request, 'usage'),
    'POST /telemetry/error': (request) => report(request, 'error'),
  };
}
