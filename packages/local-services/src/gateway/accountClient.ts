import { HOST_CREDENTIAL_PREFIX, PASS_PREFIX } from '@brenvik/remote-protocol/credentials';
import { type Fields, fieldsOf } from '@brenvik/shared-types';

const REQUEST_MS = 10_000;

export interface Holder {
  readonly userId: string;
  /** The computer that the credential belongs to, or that the pass leads to. */
  readonly hostId?: string;
}
export type AccountClient = ReturnType<typeof createAccountClient>;

/** Asks the account service whose credential something is. */
export function createAccountClient(accountUrl: string) {
  async function ask(path: string, bearer: string): Promise<Fields | undefined> {
    const answer = await fetch(accountUrl.replace(/\/+$/, '') + path, {
      headers: { authorization: `Bearer ${bearer}` },
      redirect: 'error',
      signal: AbortSignal.timeout(REQUEST_MS),
    });
    if (answer.ok) return fieldsOf(await answer.json());
    // Only these say that the credential is worth nothing.
    if ([401, 403, 404].includes(answer.status)) return undefined;
    throw new Error(`The account service answered ${answer.status}.`);
  }
  const holderOf = ({ userId, hostId }: Fields): Holder | undefined =>
    typeof userId === 'string'
      ? { userId, ...(typeof hostId === 'string' && { hostId }) }
      : undefined;

  /** Undefined when nobody holds it any more. Fails when the account service does not answer. */
  return async function whose(bearer: string): Promise<Holder | undefined> {
    if (!/^[\w.-]{16,4000}$/.test(bearer)) return undefined;
    if (bearer.startsWith(HOST_CREDENTIAL_PREFIX)) {
      return holderOf((await ask('/hosts/self', bearer)) ?? {});
    }
    if (bearer.startsWith(PASS_PREFIX)) {
      return holderOf((await ask('/auth/passes/self', bearer)) ?? {});
    }
    const { user } = (await ask('/user/me', bearer)) ?? {};
    return holderOf({ userId: fieldsOf(user).id });
  };
}
