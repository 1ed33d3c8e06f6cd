import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, resolve } from 'node:path';
import type { FileDialog } from '../contract';
import type { PageDialogs } from '../page/dialogs';

const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

const byName = (one: string, other: string) => one.localeCompare(other);

/** Chooses files of this computer in a dialog that a page draws: it asks again for each folder looked into. */
export async function pickInPage(
  { ask, choose }: PageDialogs,
  { title, kind, many = false, buttonLabel, startAt = homedir(), filters = [] }: FileDialog,
): Promise<readonly string[]> {
  const startsInFolder = kind !== 'save' && (await isFolder(startAt));
  let folder = startsInFolder ? startAt : dirname(startAt);
  let problem = '';
  const name = kind === 'save' ? basename(startAt) : '';
  const extensions = filters.flatMap((filter) => filter.extensions.map((one) => `.${one}`));
  const isWanted = (file: string) =>
    extensions.length === 0 || extensions.includes(extname(file).toLowerCase());

  for (;;) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const shown = entries.filter((entry) => !entry.name.startsWith('.'));
    const folders = shown.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
    const files = shown.filter((entry) => entry.isFile()).map((entry) => entry.name);
    const answer = await choose({
      title,
      button: buttonLabel ?? (kind === 'save' ? 'Save' : 'Open'),
      kind,
      many,
      folder,
      folders: folders.toSorted(byName),
      files: kind === 'openFolder' ? [] : files.filter(isWanted).toSorted(byName),
      name,
      problem,
    });
    if (!answer) return [];
    problem = '';
    if ('go' in answer) {
      const next = resolve(folder, answer.go.replace(/^~(?=\/|$)/, homedir()));
      if (await isFolder(next)) folder = next;
      else problem = `There is no folder ${next}.`;
      continue;
    }
    const paths = answer.names.map((chosen) => resolve(folder, chosen));
    const exists = kind === 'save' && (await stat(paths[0] ?? '').catch(() => undefined));
    if (!exists) return paths;
    const question = {
      title,
      message: `${basename(paths[0] ?? '')} exists already. Replace it?`,
      buttons: ['Replace', 'Cancel'],
      cancel: 1,
    };
    if ((await ask(question)) === 0) return paths;
  }
}
