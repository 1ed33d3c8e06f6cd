import { currentShell } from './currentShell';

const OPENABLE = new Set(['http:', 'https:', 'mailto:']);

export const isOpenable = (address: string) =>
  URL.canParse(address) && OPENABLE.has(new URL(address).protocol);

/** Hands an address to the program the user has for it. Other schemes could start anything, so they open nothing. */
export async function openExternal(address: string): Promise<void> {
  if (isOpenable(address)) await currentShell().system.openExternal(new URL(address).href);
}
