import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { lstat, mkdir, readdir, readFile, readlink, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { fieldsOf, isPathInside, textOf } from '@brenvik/shared-types';
import { changeGit, runGit } from '../git/runGit';

/**
 * A project on its way to another computer: its commits as a bundle, and its files as they are now. The repository's own
 * settings and hooks stay behind, because git would run programs that they name.
 */
const [BUNDLE, FILES, ABOUT] = ['repository.bundle', 'files.tar', 'about.json'];
const execute = promisify(execFile);

interface About {
  /** The branch that is checked out. */
  readonly branch?: string;
  readonly remotes: Readonly<Record<string, string>>;
}

async function mustGit(folder: string, args: readonly string[]): Promise<string> {
  const answer = await runGit(folder, args);
  if (!answer.success) throw new Error(answer.error);
  return answer.stdout;
}
async function mustChange(folder: string, args: readonly string[]): Promise<void> {
  const answer = await changeGit(folder, args);
  if (!answer.success) throw new Error(answer.error);
}

/** Everything but what git ignores. Without a repository, everything but installed packages. */
async function filesOf(folder: string, hasGit: boolean): Promise<string[]> {
  if (!hasGit) {
    const names = await readdir(folder, { recursive: true });
    return names.filter((name) => !name.split(sep).includes('node_modules'));
  }
  const list = await mustGit(folder, ['ls-files', '-coz', '--exclude-standard']);
  return list.split('\0').filter((name) => name && existsSync(join(folder, name)));
}

async function aboutOf(folder: string): Promise<About> {
  const branch = await runGit(folder, ['symbolic-ref', '--short', '-q', 'HEAD']);
  const names = (await mustGit(folder, ['remote'])).split('\n').filter(Boolean);
  const remotes = names.map(async (name) => [
    name,
    (await mustGit(folder, ['remote', 'get-url', name])).trim(),
  ]);
  return {
    ...(branch.success && { branch: branch.stdout.trim() }),
    remotes: Object.fromEntries(await Promise.all(remotes)),
  };
}

async function tarFiles(folder: string, names: readonly string[], target: string): Promise<void> {
  const options = ['-cf', target, '-C', folder, '--null', '--no-recursion', '--files-from=-'];
  const tar = spawn('tar', options, { stdio: ['pipe', 'ignore', 'pipe'] });
  let problem = '';
  tar.stderr.on('data', (text) => {
    problem += text;
  });
  tar.stdin.end(names.map((name) => `${name}\0`).join(''));
  const [code] = await once(tar, 'close');
  // 1 means that a file has changed meanwhile.
  if (code !== 0 && code !== 1) throw new Error(`The files could not be packed: ${problem.trim()}`);
}

export async function packProject(folder: string, target: string): Promise<void> {
  const work = `${target}.work`;
  await mkdir(work, { recursive: true, mode: 0o700 });
  try {
    const hasGit = existsSync(join(folder, '.git'));
    const about: About = hasGit ? await aboutOf(folder) : { remotes: {} };
    const refs = hasGit ? await mustGit(folder, ['for-each-ref', '--count=1']) : '';
    if (refs) await mustGit(folder, ['bundle', 'create', '-q', join(work, BUNDLE), '--all']);
    await tarFiles(folder, await filesOf(folder, hasGit), join(work, FILES));
    await writeFile(join(work, ABOUT), JSON.stringify({ ...about, hasGit }));
    await execute('tar', ['-czf', target, '-C', work, '.']);
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

/** Makes the folder. What does not fit in there, or leads out of it, leaves nothing behind. */
export async function unpackProject(packed: string, folder: string): Promise<void> {
  const work = `${packed}.work`;
  await mkdir(work, { recursive: true, mode: 0o700 });
  try {
    // Only these three: an entry of another name stays in the archive.
    const wanted = [`./${ABOUT}`, `./${FILES}`];
    await execute('tar', ['-xzf', packed, '-C', work, ...wanted]);
    const about = fieldsOf(JSON.parse(await readFile(join(work, ABOUT), 'utf8')));
    await execute('tar', ['-xzf', packed, '-C', work, `./${BUNDLE}`]).catch(() => undefined);
    await mkdir(folder);
    await execute('tar', [
      ...['-xf', join(work, FILES), '-C', folder, '--no-same-owner'],
      // A project cannot bring a repository of its own making along.
      ...['--exclude=.git', '--exclude=*/.git'],
    ]);
    await refuseWaysOut(folder);
    if (about.hasGit === true) await restoreRepository(folder, join(work, BUNDLE), about);
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

async function refuseWaysOut(folder: string): Promise<void> {
  for (const name of await readdir(folder, { recursive: true })) {
    const path = join(folder, name);
    if (!(await lstat(path)).isSymbolicLink()) continue;
    const target = resolve(dirname(path), await readlink(path));
    if (!isPathInside(folder, target)) {
      throw new Error(`“${relative(folder, path)}” leads out of the project ${basename(folder)}.`);
    }
  }
}

async function restoreRepository(
  folder: string,
  bundle: string,
  { branch, remotes }: Readonly<Record<string, unknown>>,
): Promise<void> {
  await mustChange(folder, ['init', '-q']);
  const name = textOf(branch);
  if (name) await mustChange(folder, ['symbolic-ref', 'HEAD', `refs/heads/${name}`]);
  if (existsSync(bundle)) {
    const refs = ['+refs/*:refs/*'];
    await mustChange(folder, ['fetch', '-q', '--update-head-ok', '--', bundle, ...refs]);
    // The files are there already. What differs from the last commit shows as a change.
    if (name) await mustChange(folder, ['reset', '-q']);
  }
  for (const [remote, url] of Object.entries(fieldsOf(remotes))) {
    if (/^[\w.-]+$/.test(remote) && typeof url === 'string' && !url.startsWith('-')) {
      await mustChange(folder, ['remote', 'add', '--', remote, url]);
    }
  }
}
