import { randomBytes } from 'node:crypto';
import { PASS_PREFIX } from '@brenvik/remote-protocol/credentials';

export interface Holder {
  readonly userId: string;
  /** The session of the device. */
  readonly session?: string;
  /** The computer that may be visited, and the key of the device. */
  readonly hostId?: string;
  readonly key?: string;
}

const VALID_MS = 2 * 60 * 1000;

/** Short-lived passes, which stand for the session token where others could read it. */
export function createPasses() {
  const holders = new Map<string, Holder & { readonly until: number }>();

  function look(pass: string): Holder | undefined {
    const holder = holders.get(pass);
    return holder && holder.until > Date.now() ? holder : undefined;
  }
  return {
    issue(holder: Holder): string {
      for (const [old, { until }] of holders) if (until < Date.now()) holders.delete(old);
      const pass = PASS_PREFIX + randomBytes(32).toString('base64url');
      holders.set(pass, { ...holder, until: Date.now() + VALID_MS });
      return pass;
    },
    look,
    /** The pass is worth nothing afterwards. */
    use(pass: string): Holder | undefined {
      const holder = look(pass);
      holders.delete(pass);
      return holder;
    },
  };
}
