import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { InboxAttachment } from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import { createSnapshots } from '../../snapshots/createSnapshots';
import type { Changed } from '../../snapshots/snapshots';

/** Snapshots of a room's folder: what a run has made, and the way back. */
export function createRoomStates(core: Pick<HostCore, 'stateDir'>) {
  const snapshots = createSnapshots(core);

  async function take(folder: string): Promise<string> {
    const taken = await snapshots.take(folder);
    if (!taken.success) throw new Error(taken.error);
    return taken.tree;
  }
  async function changes(folder: string, from: string, to: string): Promise<Changed['files']> {
    const found = await snapshots.changes(folder, from, to);
    if (!found.success) throw new Error(found.error);
    return found.files;
  }
  return {
    take,
    /** What was changed since by somebody else stays. */
    async takeBack(folder: string, from: string, to: string): Promise<void> {
      const files = await changes(folder, from, to);
      const wanted = Object.fromEntries(files.map(({ path, before }) => [path, before]));
      const unless = Object.fromEntries(files.map(({ path, after }) => [path, after]));
      const restored = await snapshots.restore(folder, wanted, unless);
      if (!restored.success) throw new Error(restored.error);
    },
    /** The files that are new or changed, for the user to open. */
    async made(folder: string, from: string, to: string): Promise<readonly InboxAttachment[]> {
      const files = await changes(folder, from, to);
      const found = files
        .filter(({ after }) => after !== null)
        .map(async ({ path: name }) => {
          const path = join(folder, name);
          // A link could lead to a file that the room was not given.
          const file = await lstat(path).catch(() => undefined);
          return file?.isFile() ? [{ name, path, bytes: file.size }] : [];
        });
      return (await Promise.all(found)).flat();
    },
  };
}
export type RoomStates = ReturnType<typeof createRoomStates>;
