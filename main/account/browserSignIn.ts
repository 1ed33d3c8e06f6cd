import { createHash, randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type SignInProvider, textOf } from '@brenvik/shared-types';
import { openExternal } from '../openExternal';
import { FAILURE_PAGE, SUCCESS_PAGE } from './browserPages';
import { tokenClaims } from './tokenClaims';

export interface BrowserAnswer {
  /**
   * For Apple this is the identity token if the form has one, otherwise the authorization code.
   */
  readonly code: string;
  /**
   * The exact address that the provider was given, because OAuth expects the same one when the
   * code is exchanged.
   */
  readonly redirectUri: string;
  readonly codeVerifier?: string;
}
/** What a request to the loopback address contains. Undefined if it does not belong to the sign-in. */
type Callback = { readonly code: string } | { readonly refusal: string } | undefined;

interface Flow {
  /** The path of the address that the provider sends the browser back to. */
  readonly callbackPath: string;
  readonly timeoutMs: number;
  readonly codeVerifier?: string;
  readonly authorizationUrl: (redirectUri: string) => string;
  readonly readCallback: (request: IncomingMessage, url: URL) => Callback | Promise<Callback>;
}

const FORM_BYTES = 64 * 1024;
const NO_BROWSER =
  'Brenvik could not open your browser. Choose a default browser in the system settings, then try again.';
const NOT_STARTED_HERE = { refusal: 'This sign-in was not started here' };

const randomHex = () => randomBytes(16).toString('hex');
/** Another address stands in for a provider in tests and behind a proxy. */
const host = (setting: string, usual: string) => process.env[setting] || usual;

function address(base: string, parameters: Readonly<Record<string, string>>): string {
  return `${base}?${new URLSearchParams(parameters)}`;
}

async function readForm(request: IncomingMessage): Promise<URLSearchParams> {
  let text = '';
  try {
    // Leaving the loop early would normally destroy the request and its socket, and then the
    // failure page could not be sent.
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      text += chunk;
      // A form that is too long counts as empty, so the Apple flow refuses it for its lack of a
      // token.
      if (text.length > FORM_BYTES) return new URLSearchParams();
    }
  } catch {
    return new URLSearchParams(); // the browser went away in the middle of it
  }
  return new URLSearchParams(text);
}

/**
 * Uses PKCE: the address carries only the SHA-256 hash of the verifier, and the verifier itself is
 * handed over later with the code. Its 32 random bytes become 43 base64url characters.
 */
function googleFlow(clientId: string): Flow {
  const state = randomHex();
  const codeVerifier = randomBytes(32).toString('base64url');
  return {
    callbackPath: '/callback',
    timeoutMs: 180_000,
    codeVerifier,
    authorizationUrl: (redirectUri) =>
      address(
        `${host('BRENVIK_GOOGLE_AUTH_HOST', 'https://accounts.google.com')}/o/oauth2/v2/auth`,
        {
          client_id: clientId,
          redirect_uri: redirectUri,
          response_type: 'code',
          scope: 'openid email profile',
          access_type: 'offline',
          state,
          code_challenge: createHash('sha256').update(codeVerifier).digest('base64url'),
          code_challenge_method: 'S256',
        },
      ),
    readCallback(_request, { pathname, searchParams }) {
      if (pathname !== '/callback') return undefined;
      const code = searchParams.get('code');
      if (!code) return { refusal: 'No authorization code received' };
      return searchParams.get('state') === state ? { code } : NOT_STARTED_HERE;
    },
  };
}

function appleFlow(clientId: string): Flow {
  const state = randomHex();
  const nonce = randomHex();
  return {
    callbackPath: '/callback',
    timeoutMs: 180_000,
    authorizationUrl: (redirectUri) =>
      address(`${host('BRENVIK_APPLE_AUTH_HOST', 'https://appleid.apple.com')}/auth/authorize`, {
        client_id: clientId,
        redirect_uri: redirectUri,
        response_type: 'code id_token',
        scope: 'name email',
        response_mode: 'form_post',
        nonce,
        state,
      }),
    // With `form_post` the answer is in the body of a POST, so only the path is taken from the
    // URL.
    async readCallback(request, { pathname }) {
      if (pathname !== '/callback') return undefined;
      const form = await readForm(request);
      const idToken = form.get('id_token');
      const code = idToken || form.get('code');
      if (!code || form.get('state') !== state) return { refusal: 'No token in callback' };
      // Another program could send the token of another sign-in, but that one has another nonce.
      const isOurs = !idToken || textOf(tokenClaims(idToken).nonce) === nonce;
      return isOurs ? { code } : NOT_STARTED_HERE;
    },
  };
}

function githubFlow(clientId: string): Flow {
  const state = randomHex();
  return {
    callbackPath: '',
    timeoutMs: 120_000,
    authorizationUrl: (redirectUri) =>
      address(`${host('BRENVIK_GITHUB_AUTH_HOST', 'https://github.com')}/login/oauth/authorize`, {
        client_id: clientId,
        redirect_uri: redirectUri,
        scope: 'user:email',
        state,
      }),
    // The callback path is empty, so the path is not checked and the code and state decide. A
    // request for /favicon.ico has neither, gets a refusal, and the wait goes on.
    readCallback(_request, { searchParams }) {
      const code = searchParams.get('code');
      const isOurs = code && searchParams.get('state') === state;
      return isOurs ? { code } : { refusal: 'Invalid callback' };
    },
  };
}

/**
 * These are functions and not finished flows, so that each sign-in draws its own random values.
 */
const FLOWS = { google: googleFlow, apple: appleFlow, github: githubFlow };

/**
 * Opens the provider's page and waits for its answer. Any program can reach the loopback address, so only an answer
 * with the `state` of this sign-in counts. Undefined if it was cancelled or took too long.
 */
export function signInWithBrowser(
  provider: SignInProvider,
  clientId: string,
  cancelled: AbortSignal,
): Promise<BrowserAnswer | undefined> {
  const { callbackPath, timeoutMs, codeVerifier, ...flow } = FLOWS[provider](clientId);
  const over = AbortSignal.any([cancelled, AbortSignal.timeout(timeoutMs)]);

  return new Promise((resolve, reject) => {
    let redirectUri = '';
    let isOver = false;
    const server = createServer(async (request, response) => {
      const url = URL.parse(request.url ?? '', 'http://127.0.0.1');
      // An address that cannot be parsed gives null, which is treated like a request that does not
      // belong here.
      const callback = url && (await flow.readCallback(request, url));
      // server.close() waits for open connections, so none may be kept alive after its answer.
      response.setHeader('connection', 'close');
      response.setHeader('content-type', 'text/html; charset=utf-8');
      if (!callback) {
        response.writeHead(204).end();
      } else if ('refusal' in callback || isOver) {
        // A valid code also ends up here if the sign-in was over before readCallback had read the
        // whole form.
        response.writeHead(400);
        response.end(FAILURE_PAGE('refusal' in callback ? callback.refusal : 'Invalid callback'));
      } else {
        response.writeHead(200).end(SUCCESS_PAGE);
        end({ code: callback.code, redirectUri, ...(codeVerifier && { codeVerifier }) });
      }
    });

    // The first call decides the result. Later ones, such as a time limit after a success, do
    // nothing.
    function end(answer?: BrowserAnswer) {
      if (isOver) return;
      isOver = true;
      over.removeEventListener('abort', cancel);
      server.close();
      resolve(answer);
    }
    const cancel = () => end();

    // A signal that is already aborted does not fire again. This happens if the user cancels while
    // the caller still looks up the client id.
    if (over.aborted) return cancel();
    over.addEventListener('abort', cancel);
    server.on('error', cancel);
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    server.listen(0, '127.0.0.1', () => {
      redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}${callbackPath}`;
      openExternal(flow.authorizationUrl(redirectUri)).catch((cause) => {
        // This must come before end(), which resolves the promise: only the first settlement
        // counts, and the error would be lost.
        reject(new Error(NO_BROWSER, { cause }));
        end();
      });
    });
  });
}
