/*
 * Lets a page act as a file dialog by sending it one folder listing after another. Each turn reads
 * the folder, waits for a choice, and then moves to another folder, returns full paths or, if the
 * user closes it, an empty list. The current folder and a message about the last problem carry
 * over between turns. Nothing is created or written here, so a path chosen for saving may not
 * exist yet.
 */
import type { Dirent, Stats } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import type { FileDialog, PageDialogs, ShellWindow } from '../contract';

const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/**
 * Numbers in names count by value, so "file2" comes before "file10".
 */
const byName = (one: string, other: string) =>
  one.localeCompare(other, undefined, { numeric: true });

/** The visible folders and files. A link counts as its target. */
async function contentOf(folder: string): Promise<{ folders: string[]; files: string[] }> {
  const entries = await readdir(folder, { withFileTypes: true });
  const shown = entries.filter(({ name }) => !name.startsWith('.'));
  // A broken link keeps its own entry, which is neither a folder nor a file, so it appears in
  // neither list. `kinds` stays in the order of `shown`, because `named` pairs them by index.
  const kinds = await Promise.all(
    shown.map(async (entry) =>
      entry.isSymbolicLink() ? await stat(join(folder, entry.name)).catch(() => entry) : entry,
    ),
  );
  const named = (isWanted: (kind: Dirent | Stats) => boolean) =>
    shown.flatMap(({ name }, index) => (isWanted(kinds[index] as Dirent) ? name : []));
  return {
    folders: named((kind) => kind.isDirectory()).sort(byName),
    files: named((kind) => kind.isFile()).sort(byName),
  };
}

/** Lets the user choose files in a dialog of the page, which gets a new listing for each folder. */
export async function pickInPage(
  { ask, choose }: PageDialogs,
  window: ShellWindow,
  { title, kind, many = false, buttonLabel, startAt = homedir(), filters = [] }: FileDialog,
): Promise<readonly string[]> {
  const isNamed = kind === 'save' || kind === 'newFolder';
  const startsInFolder = !isNamed && (await isFolder(startAt));
  // For `save` and `newFolder`, the last part of `startAt` is the suggested name: "/a/b.txt" lists
  // "/a" and suggests "b.txt". When opening, a path that is no folder also falls back to its
  // parent.
  let folder = startsInFolder ? resolve(startAt) : dirname(startAt);
  let problem = '';
  const name = isNamed ? basename(startAt) : '';
  const extensions = filters.flatMap((filter) => filter.extensions.map((one) => `.${one}`));
  const isWanted = (file: string) =>
    extensions.length === 0 || extensions.includes(extname(file).toLowerCase());

  for (;;) {
    // An unreadable folder is shown empty, so the user can still go elsewhere. `||=` keeps an
    // earlier message about a wrong path.
    const { folders, files } = await contentOf(folder).catch(() => {
      problem ||= 'Brenvik may not look into this folder.';
      return { folders: [], files: [] };
    });
    const answer = await choose(window, {
      title,
      button: buttonLabel ?? (kind === 'save' ? 'Save' : 'Open'),
      kind,
      many,
      folder,
      folders,
      files: kind === 'openFolder' || kind === 'newFolder' ? [] : files.filter(isWanted),
      name,
      problem,
    });
    if (!answer) return [];
    problem = '';
    if ('go' in answer) {
      // "~" and "~/notes" start at the home folder, but "~x" is an ordinary name. Relative paths,
      // also "..", start at the listed folder, and absolute ones replace it.
      const next = resolve(folder, answer.go.replace(/^~(?=\/|$)/, homedir()));
      if (await isFolder(next)) folder = next;
      else problem = `There is no folder ${next}.`;
      continue;
    }
    const paths = answer.names.map((chosen) => resolve(folder, chosen));
    // Only `save` checks for an existing path. A failed `stat` counts as free.
    const exists = kind === 'save' && (await stat(paths[0] ?? '').catch(() => undefined));
    if (!exists) return paths;
    const question = {
      title,
      message: `${basename(paths[0] ?? '')} exists already. Replace it?`,
      buttons: ['Replace', 'Cancel'],
      cancel: 1,
    };
    // Any answer but 0 goes round the loop again, with a fresh listing of the same folder.
    if ((await ask(window, question)) === 0) return paths;
  }
}
