import { realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { failure, type GitFailure } from '@brenvik/shared-types';
import { readPlainFile } from '../files/readPlainFile';
import { explainOutcome } from './gitFailure';
import { runProcess, type Setting } from './gitProcess';

export interface Repository {
  /** The top folder of the working tree. */
  readonly root: string;
  /** Where the asked folder lies in it: "" or "packages/app/". */
  readonly prefix: string;
  /** HEAD, index and merge notes of this working tree. */
  readonly gitDir: string;
  /** Branches, objects and configuration, which all working trees share. */
  readonly commonDir: string;
  readonly hooksDir: string;
  /** The user's own list of what git ignores, when the configuration names one. */
  readonly excludesFile?: string;
  /** Stands for no object: 40 zeros, or 64. */
  readonly noHash: string;
  /** Takes back the programs that the repository's own configuration names. */
  readonly programsOff: readonly Setting[];
}
type Found = { readonly success: true; readonly repository: Repository };

interface Known {
  readonly found: Found;
  /** Paths and how they were when git was asked. */
  readonly stamps: ReadonlyMap<string, string>;
}

const known = new Map<string, Known>();
const KNOWN_AT_MOST = 200;
const CLOCK_MS = 20;
const LONGEST_PATH = 64 * 1024;

/** A folder's times change with every file in it; another folder of its name has another number. */
async function stampOf(path: string): Promise<string> {
  const found = await stat(path, { bigint: true }).catch(() => undefined);
  if (!found) return 'none';
  const { ino, size, mtimeNs, ctimeNs } = found;
  return found.isDirectory() ? `folder ${ino}` : [ino, size, mtimeNs, ctimeNs].join();
}

/** Whether a file was written since then, as far as the clock of the disk can tell. */
async function hasChangedSince(path: string, time: number): Promise<boolean> {
  const found = await stat(path).catch(() => undefined);
  return found?.isFile() === true && found.ctimeMs > time - CLOCK_MS;
}

/** What makes git start a program when it only looks, with the value that stands for the user's own choice. */
const PROGRAMS: readonly (readonly [key: RegExp, usual: string])[] = [
  [/^filter\..+\.(clean|smudge|process)$/s, ''],
  [/^filter\..+\.required$/s, 'false'],
  [/^lfs\.extension\..+\.(clean|smudge)$/s, ''],
  [/^gpg\.(openpgp\.)?program$/, 'gpg'],
  [/^gpg\.x509\.program$/, 'gpgsm'],
  [/^gpg\.ssh\.program$/, 'ssh-keygen'],
];

/** Reads `git config --list --show-scope -z`: whoever packed the repository wrote what is "local" in it. */
export function readSettings(output: string) {
  const users = new Map<string, string>();
  const own = new Set<string>();
  let hasIncludes = false;
  let hooksPath = '';
  let excludesPath = '';
  const fields = output.split('\0').values();
  for (const scope of fields) {
    const [key = '', ...value] = (fields.next().value ?? '').split('\n');
    const isUsers = scope === 'system' || scope === 'global';
    if (isUsers) users.set(key, value.join('\n'));
    else own.add(key);
    if (key === 'core.hookspath') hooksPath = value.join('\n');
    if (key === 'core.excludesfile') excludesPath = value.join('\n');
    hasIncludes ||= !isUsers && /^include(if)?\./.test(key);
  }
  const programsOff = [...own].flatMap((key): Setting[] => {
    const program = PROGRAMS.find(([names]) => names.test(key));
    return program ? [[key, users.get(key) ?? program[1]]] : [];
  });
  return { programsOff, hasIncludes, hooksPath, excludesPath };
}

/** The ".git" of a folder and of those above it, up to the top: one that appears there makes another repository. */
function dotGits(folder: string, root: string): string[] {
  const own = join(folder, '.git');
  return folder === root || dirname(folder) === folder
    ? [own]
    : [own, ...dotGits(dirname(folder), root)];
}

const looking = new Map<string, Promise<Found | GitFailure>>();

/**
 * Which repository a folder lies in. Whoever asks while the answer is looked for gets the same one, so that requests
 * go on in the order in which they came.
 */
export function findRepository(dirPath: string): Promise<Found | GitFailure> {
  const underway = looking.get(dirPath);
  if (underway) return underway;
  const look = lookFor(dirPath).finally(() => looking.delete(dirPath));
  looking.set(dirPath, look);
  return look;
}

/** git is asked once, until its files say that the answer may have changed. */
async function lookFor(dirPath: string): Promise<Found | GitFailure> {
  const last = known.get(dirPath);
  if (!last) return askGit(dirPath);
  const stamps = await Promise.all([...last.stamps.keys()].map(stampOf));
  if ([...last.stamps.values()].every((stamp, index) => stamp === stamps[index])) return last.found;
  known.delete(dirPath);
  return askGit(dirPath);
}

const HEARD: Setting = ['brenvik.heard', 'true'];

async function askGit(dirPath: string): Promise<Found | GitFailure> {
  const askedAt = Date.now();
  const folder = await realpath(dirPath).catch(() => dirPath);
  const [lying, settings] = await Promise.all([
    // The path comes last: it may hold line breaks.
    runProcess(folder, [
      'rev-parse',
      ...['--is-inside-work-tree', '--show-cdup', '--show-object-format', '--absolute-git-dir'],
    ]),
    runProcess(folder, ['config', '--list', '--show-scope', '-z'], { config: [HEARD] }),
  ]);
  if (lying.end !== 'done') return explainOutcome(lying, folder, 'rev-parse');
  if (settings.end !== 'done') return explainOutcome(settings, folder, 'config');
  const [isInside, up = '', format, ...path] = lying.stdout.toString().split('\n');
  // Before 2.31 git took no settings from the environment, and would run whatever a repository names.
  if (!settings.stdout.includes(HEARD[0])) return failure('Brenvik needs git 2.31 or newer.');
  if (isInside !== 'true') return failure('This folder holds no files of a repository.');

  const gitDir = path.join('\n').replace(/\n$/, '');
  const root = resolve(folder, up);
  const shared = await readPlainFile(join(gitDir, 'commondir'), LONGEST_PATH).catch(() => '.');
  const commonDir = resolve(gitDir, String(shared).trim());
  const { programsOff, hasIncludes, hooksPath, excludesPath } = readSettings(
    settings.stdout.toString(),
  );
  const pathOf = (path: string) => resolve(root, path.replace(/^~(?=\/)/, homedir()));
  const prefix = root === folder ? '' : `${relative(root, folder).split(sep).join('/')}/`;
  const found: Found = {
    success: true,
    repository: {
      ...{ root, prefix, gitDir, commonDir, programsOff },
      hooksDir: hooksPath ? pathOf(hooksPath) : join(commonDir, 'hooks'),
      ...(excludesPath && { excludesFile: pathOf(excludesPath) }),
      noHash: '0'.repeat(format === 'sha256' ? 64 : 40),
    },
  };
  if (hasIncludes) return found; // other files count, too
  const files = [
    dirPath, // a link may lead elsewhere
    ...dotGits(folder, root),
    gitDir,
    join(commonDir, 'config'),
    join(gitDir, 'config.worktree'),
  ];
  const stamps = await Promise.all(files.map(async (file) => [file, await stampOf(file)] as const));
  // git may have read the old settings just before they were replaced.
  const changes = await Promise.all(files.map((file) => hasChangedSince(file, askedAt)));
  if (changes.includes(true)) return found;
  if (known.size >= KNOWN_AT_MOST) known.clear();
  known.set(dirPath, { found, stamps: new Map(stamps) });
  return found;
}
