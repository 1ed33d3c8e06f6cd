import { mkdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { movePath } from './movePath';
import { writeNewFile } from './writeNewFile';

/** On Linux the user's own trash, from which every file manager restores; elsewhere one of the same form. */
function trashFolder(stateDir: string): string {
  if (process.platform !== 'linux') return join(stateDir, 'Trash');
  return join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'Trash');
}

export async function moveToTrash(path: string, stateDir: string): Promise<void> {
  const trash = trashFolder(stateDir);
  const files = join(trash, 'files');
  const notes = join(trash, 'info');
  await mkdir(files, { recursive: true, mode: PRIVATE_FOLDER });
  await mkdir(notes, { recursive: true, mode: PRIVATE_FOLDER });

  const origin = path.split('/').map(encodeURIComponent).join('/');
  const localTime = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000);
  const deletedAt = localTime.toISOString().slice(0, 19);
  const text = `[Trash Info]\nPath=${origin}\nDeletionDate=${deletedAt}\n`;
  // The note is made first: two things of one name never get the same place.
  const { path: note, name } = await writeNewFile(notes, `${basename(path)}.trashinfo`, text);
  try {
    await movePath(path, join(files, name.slice(0, -'.trashinfo'.length)));
  } catch (error) {
    await rm(note, { force: true });
    throw error;
  }
}
