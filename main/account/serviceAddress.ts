import { join } from 'node:path';
import { STATE_DIR } from '../stateDir';

/** The address of the public account service. There is none yet. */
const BUILT_IN_ADDRESS = '';
const address = process.env.BRENVIK_API_URL || BUILT_IN_ADDRESS;

/** Without an address, this process runs an account service of its own. */
export const staysOnComputer = address === '';

let ownService: Promise<string> | undefined;

/** The base address for routes such as "/user/me". The first call may start the account service of this process. */
export function apiUrl(): Promise<string> {
  if (!staysOnComputer) return Promise.resolve(address);
  ownService ??= startOwnService().catch((error) => {
    ownService = undefined;
    throw error;
  });
  return ownService;
}

async function startOwnService(): Promise<string> {
  const { startAccountService } = await import('@brenvik/local-services/account/accountService');
  const service = await startAccountService({ folder: join(STATE_DIR, 'account') });
  return service.address;
}
