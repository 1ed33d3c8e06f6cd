import type { newKeys } from '@brenvik/remote-protocol/sealing';
import { fieldsOf } from '@brenvik/shared-types';

const REQUEST_MS = 10_000;

export type Owner = ReturnType<typeof ownerAt>;

/**
 * Asks the account service who a device belongs to. The gateway is not trusted with this: whoever passes messages on
 * could otherwise let anybody in.
 */
export function ownerAt(
  accountUrl: string,
  credential: string,
  keys: Awaited<ReturnType<typeof newKeys>>,
) {
  const ask = (method: string, path: string, body: object) =>
    fetch(accountUrl.replace(/\/+$/, '') + path, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${credential}` },
      body: JSON.stringify(body),
      redirect: 'error',
      signal: AbortSignal.timeout(REQUEST_MS),
    });
  return {
    keys,
    /** Devices get this key from the account service, and then know that they have reached this computer. */
    async publishKey(key: string): Promise<void> {
      const { ok, status } = await ask('PUT', '/hosts/self/key', { key });
      // An older service has no place for it. Then no device can prove that it belongs to the owner.
      if (!ok && status !== 404) throw new Error(`The account service answered ${status}.`);
    },
    /**
     * Each pass opens the door once, and only for the key that it was made for. Answers the sign-in of the device, and
     * undefined for somebody else's.
     */
    async signInOf(pass: string, key: string): Promise<string | undefined> {
      const answer = await ask('POST', '/hosts/self/visitors', { pass });
      const visitor = answer.ok ? fieldsOf(await answer.json()) : {};
      return visitor.key === key ? String(visitor.signIn ?? '') : undefined;
    },
    /** For a device that was lost: whoever has it now is signed out. */
    async endSignIn(signIn: string): Promise<void> {
      const { ok, status } = await ask('POST', '/hosts/self/visitors/end', { signIn });
      if (!ok) throw new Error(`The account service answered ${status}.`);
    },
  };
}
