/*
 * Signs a user in without a browser redirect: `start` fetches a code to show, and `token` then
 * asks the provider again and again until the user has entered it, refused it or let it expire.
 * Both share `begun`, the sign-in under way, and `waiting`, whose signal ends its timers and
 * requests. `start` must succeed before `token` can do anything, and a new `start` cancels the
 * sign-in before it.
 */
import { setTimeout as wait } from 'node:timers/promises';
import {
  type DeviceCode,
  failure,
  fieldsOf,
  messageOf,
  type Result,
  type ScmProviderId,
} from '@brenvik/shared-types';
import { number, text } from './api';
import { PROVIDERS } from './scmAccounts';

const FLOWS = {
  github: { code: '/login/device/code', token: '/login/oauth/access_token', scope: 'repo' },
  gitlab: { code: '/oauth/authorize_device', token: '/oauth/token', scope: 'api' },
} as const;

/** Signing in by a code that the user types on the provider's page. */
export function createDeviceFlow(provider: ScmProviderId) {
  const { name, site } = PROVIDERS[provider];
  const flow = FLOWS[provider];
  // For `github` this reads GITHUB_CLIENT_ID, once, when the flow is created. Without it `start`
  // fails before any request.
  const clientId = process.env[`${provider.toUpperCase()}_CLIENT_ID`];
  let begun: { readonly code: string; readonly everyMs: number; readonly end: number } | undefined;
  // An aborted controller stays aborted, so `cancel` has to put a new one in its place, or the
  // next sign-in would end at once.
  let waiting = new AbortController();

  async function post(path: string, body: Record<string, string>) {
    const response = await fetch(`https://${site}${path}`, {
      method: 'POST',
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      body: JSON.stringify({ client_id: clientId, ...body }),
      signal: AbortSignal.any([waiting.signal, AbortSignal.timeout(30_000)]),
    });
    // The HTTP status is not looked at. A refusal is read from fields such as `error`, which
    // `token` needs to tell waiting from failing.
    return fieldsOf(await response.json());
  }
  function cancel() {
    waiting.abort();
    waiting = new AbortController();
    begun = undefined;
  }
  return {
    cancel,
    async start(): Promise<Result<DeviceCode>> {
      if (!clientId)
        return failure(`Signing in at ${name} with a code is not set up here. Paste a token.`);
      cancel();
      try {
        const answer = await post(flow.code, { scope: flow.scope });
        // A missing or zero lifetime counts as 900 seconds, and a missing interval below as 5
        // seconds, which is 5000 ms.
        const seconds = number(answer.expires_in) || 900;
        const verificationUri = text(answer.verification_uri);
        if (!answer.device_code || !verificationUri.startsWith('https://'))
          return failure(`${name} gave no code. ${text(answer.error_description)}`.trim());
        begun = {
          code: text(answer.device_code),
          everyMs: (number(answer.interval) || 5) * 1000,
          end: Date.now() + seconds * 1000,
        };
        return {
          success: true,
          userCode: text(answer.user_code),
          verificationUri,
          expiresInSeconds: seconds,
        };
      } catch (error) {
        return failure(`${name} could not be reached. ${messageOf(error)}`);
      }
    },
    /** Until the user has typed the code. */
    async token(): Promise<Result<{ readonly token: string }>> {
      // Code and signal are taken together before the first pause. A later `start` replaces both,
      // but this loop keeps its own pair and ends by its own signal.
      const now = begun;
      const { signal } = waiting;
      if (!now) return failure('No sign-in has begun.');
      let { everyMs } = now;
      while (Date.now() < now.end) {
        try {
          // The pause comes before the question, so the provider is not asked faster than it
          // allows. Cancelling makes the pause reject at once.
          await wait(everyMs, undefined, { signal });
          const answer = await post(flow.token, {
            device_code: now.code,
            grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
          });
          if (answer.access_token) return { success: true, token: text(answer.access_token) };
          // The longer pause stays for the later rounds: 5000 ms becomes 10000, then 15000 if the
          // provider complains again.
          if (answer.error === 'slow_down') everyMs += 5000;
          else if (answer.error !== 'authorization_pending')
            return failure(text(answer.error_description) || `${name} refused the sign-in.`);
        } catch (error) {
          // The 30 second limit of a request does not abort this signal, so a timeout is reported
          // as a lost connection and not as a cancellation.
          if (signal.aborted) return failure('The sign-in was cancelled.');
          return failure(`${name} could not be reached. ${messageOf(error)}`);
        }
      }
      return failure('The code has expired. Begin again.');
    },
  };
}
