import { currentShell } from './currentShell';

const OPENABLE = new Set(['http:', 'https:', 'mailto:']);

export const isOpenable = (address: string) =>
  URL.canParse(address) && OPENABLE.has(new URL(address).protocol);

/** Opens an address with the user's own program. Only web and mail addresses: other schemes could start any program. */
export async function openExternal(address: string): Promise<void> {
  if (isOpenable(address)) await currentShell().system.openExternal(new URL(address).href);
}
