import type { HostCore } from '../hostCore';
import { moveToTrash } from './trash';

/** Moves a file or a folder to the system's trash, or to one of our own when no window is open. */
export async function throwAway(
  { desktop, stateDir }: Pick<HostCore, 'desktop' | 'stateDir'>,
  path: string,
): Promise<void> {
  const trashed = await desktop.trashItem(path).catch(() => false);
  if (!trashed) await moveToTrash(path, stateDir);
}
