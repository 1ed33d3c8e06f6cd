import { readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { isWithinFolder, type ProjectGrant } from '@brenvik/shared-types';
import { HIDDEN_FOLDERS } from '../agents/sandbox';
import { readPlainFile } from '../files/readPlainFile';
import { plainFileName, writeNewFile } from '../files/writeNewFile';
import { readProjectText } from './projectText';

/** Programs and settings of the system. A user's own folders below them, such as /var/www, may be given. */
const SYSTEM_FOLDERS = ['/bin', '/boot', '/dev', '/etc', '/lib', '/proc', '/run', '/sbin', '/sys']
  .concat(['/usr', '/System', '/Library', '/Applications', '/private/etc'])
  .concat(['C:\\Windows', 'C:\\Program Files', 'C:\\Program Files (x86)']);
const TOP_FOLDERS = [
  '/home',
  '/Users',
  '/var',
  '/opt',
  '/mnt',
  '/media',
  '/private',
  '/private/var',
];

interface Rooms {
  readonly stateDir: string;
  readonly grants: readonly ProjectGrant[];
}
type FolderCheck =
  { readonly ok: true; readonly path: string } | { readonly ok: false; readonly reason: string };

const refused = (reason: string): FolderCheck => ({ ok: false, reason });

/** Whether a room may be given a folder of the user's. The reason completes "… can't be given to a room:". */
export async function checkFolder(
  roomId: string,
  folder: string,
  { stateDir, grants }: Rooms,
): Promise<FolderCheck> {
  const path = await realpath(resolve(folder)).catch(() => undefined);
  if (!path) return refused('there is no such folder');
  if (!(await stat(path)).isDirectory()) return refused('it is not a folder');

  const home = await realpath(homedir()).catch(() => homedir());
  const state = await realpath(stateDir).catch(() => stateDir);
  if (path === dirname(path) || TOP_FOLDERS.includes(path)) {
    return refused('it holds much more than one folder of work');
  }
  if (isWithinFolder(home, path)) return refused('it holds everything in your home folder');
  if (SYSTEM_FOLDERS.some((system) => isWithinFolder(path, system))) {
    return refused('it belongs to the system');
  }
  if (isWithinFolder(path, state) || isWithinFolder(state, path)) {
    return refused('Brenvik keeps its own data there');
  }
  const secrets = HIDDEN_FOLDERS.map((name) => join(home, name));
  if (secrets.some((secret) => isWithinFolder(path, secret) || isWithinFolder(secret, path))) {
    return refused('keys and sign-ins are kept there');
  }
  const other = grants.find(
    (grant) =>
      grant.kind === 'space' &&
      grant.projectId !== roomId &&
      grant.path !== undefined &&
      isWithinFolder(path, grant.path),
  );
  return other ? refused(`it is the folder of "${other.name}"`) : { ok: true, path };
}

const README = /^readme(\.(md|markdown|mdx|txt|rst))?$/i;
const MOST_README = 1024 * 1024;
const MOST_CHARS = 160;
/** Where a README says what the project is. In a long one, marks that are never closed would be searched for minutes. */
const START_CHARS = 10_000;

/** The first sentences of a project's README, without marks, badges and headings. */
export function descriptionIn(readme: string): string | undefined {
  const paragraphs = readme
    .slice(0, START_CHARS)
    .replace(/^\uFEFF?---\n[\s\S]*?\n---\n/, '')
    .replace(/<!--[\s\S]*?-->|```[\s\S]*?(```|$)/g, '')
    .split(/\n\s*\n/);
  for (const paragraph of paragraphs) {
    const text = paragraph
      .replace(/^\s{0,3}(#{1,6} .*|[=\-*_ ]{3,})$/gm, '')
      .replace(/^.*\n[=-]{3,}$/gm, '')
      .replace(/!\[[^\]]*\]\([^)]*\)|!\[[^\]]*\]\[[^\]]*\]/g, '')
      .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/<[^>]+>|[*`]|^\s*>\s?/gm, '')
      .replace(/\s+/g, ' ')
      .trim();
    // A list of links or a row of badges says nothing about the project.
    if (/\p{L}.*\s.*\p{L}/u.test(text) && !/^([-+•]|\d+\.) /.test(text)) return shorten(text);
  }
  return undefined;
}

/** Ends after a whole sentence, else after a whole word. */
function shorten(text: string): string {
  if (text.length <= MOST_CHARS) return text;
  const start = text.slice(0, MOST_CHARS);
  const sentence = /^.*[.!?](?=\s)/.exec(start)?.[0];
  return sentence ?? `${start.slice(0, MOST_CHARS - 1).replace(/\s+\S*$/, '')}…`;
}

export async function readmeIn(folder: string): Promise<string | undefined> {
  const name = (await readdir(folder)).find((file) => README.test(file));
  return name ? readProjectText(folder, name, MOST_README) : undefined;
}

const MOST_ATTACHMENT = 512 * 1024 * 1024;

/** Copies a finished file to a folder of the user's. A file that is there stays, and the copy gets a number. */
export async function copyInto(folder: string, file: string): Promise<string> {
  const bytes = await readPlainFile(file, MOST_ATTACHMENT);
  return (await writeNewFile(folder, plainFileName(basename(file)), bytes)).path;
}
