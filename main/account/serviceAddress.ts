import { join } from 'node:path';
import { STATE_DIR } from '../stateDir';

/** The account service of the public builds belongs here; there is none yet. */
const BUILT_IN_ADDRESS = '';
const address = process.env.BRENVIK_API_URL || BUILT_IN_ADDRESS;

/** Without an address, this process answers the account routes itself. */
export const staysOnComputer = address === '';

let ownService: Promise<string> | undefined;

/** The base address; routes such as "/user/me" are appended to it. The first call may start the own service. */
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
