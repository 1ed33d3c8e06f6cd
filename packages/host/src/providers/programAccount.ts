import type { ModelInfo } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';

const RECORD = 'programAccounts';
/** The program is started for it, which can take seconds. */
export const ACCOUNT_FRESH_MS = 10 * 60_000;
const JUST_READ_MS = 20_000;

export interface ProgramAccount {
  readonly isSignedIn: boolean;
  readonly models: readonly ModelInfo[];
  /** The program did not answer. */
  readonly isSilent?: true;
}
type Stored = Readonly<Record<string, ProgramAccount & { readonly readAt: number }>>;

/** What a slow program tells about its account. The last answer is given at once, and read again behind it. */
export function createProgramAccount(
  stateDir: string,
  id: string,
  ask: () => Promise<ProgramAccount>,
) {
  let reading: Promise<ProgramAccount> | undefined;
  const stored = () => loadRecord<Stored>(stateDir, RECORD)?.[id];
  function store(account: ProgramAccount): ProgramAccount {
    updateRecord<Stored>(stateDir, RECORD, (all) => ({
      ...all,
      [id]: { ...account, readAt: Date.now() },
    }));
    return account;
  }
  function read(): Promise<ProgramAccount> {
    reading ??= ask()
      // A busy computer is no reason to show an account as signed out.
      .catch(() => stored() ?? { isSignedIn: false, models: [], isSilent: true as const })
      .then(store)
      .finally(() => {
        reading = undefined;
      });
    return reading;
  }
  return {
    read,
    /** Reads it again, unless that was just done. */
    async fresh(): Promise<ProgramAccount> {
      const account = stored();
      return account && Date.now() - account.readAt < JUST_READ_MS ? account : read();
    },
    async known(): Promise<ProgramAccount> {
      const account = stored();
      if (!account) return read();
      if (Date.now() - account.readAt > ACCOUNT_FRESH_MS) void read();
      return account;
    },
    /** After a sign-in or a sign-out. */
    forget(): void {
      updateRecord<Stored>(stateDir, RECORD, (all) => {
        const { [id]: _forgotten, ...others } = all ?? {};
        return others;
      });
    },
  };
}
