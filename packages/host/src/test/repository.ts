import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';

/** A real repository, prepared with plain git. */
export function repository(path = temporaryFolder(), ...init: readonly string[]) {
  mkdirSync(path, { recursive: true });
  const git = (...args: readonly string[]) =>
    execFileSync('git', args, { cwd: path, encoding: 'utf8', stdio: 'pipe' }).trimEnd();
  function write(files: Readonly<Record<string, string>>) {
    for (const [name, text] of Object.entries(files)) {
      mkdirSync(dirname(join(path, name)), { recursive: true });
      writeFileSync(join(path, name), text);
    }
  }
  /** The files' new texts as one commit; the first name is its message. */
  function commit(files: Readonly<Record<string, string>>) {
    write(files);
    git('add', '--all');
    git('commit', '--quiet', '--message', Object.keys(files)[0] ?? 'Empty', '--allow-empty');
    return git('rev-parse', 'HEAD');
  }
  git('init', '--quiet', '--initial-branch=main', ...init);
  git('config', 'user.name', 'Ada');
  git('config', 'user.email', 'ada@example.com');
  return { path, git, write, commit };
}

/** Two working copies of one remote, which has a first commit. */
export function twoClones() {
  const folder = temporaryFolder();
  const remote = repository(join(folder, 'remote.git'), '--bare');
  const [mine, theirs] = ['mine', 'theirs'].map((name) => {
    const clone = repository(join(folder, name));
    clone.git('remote', 'add', 'origin', remote.path);
    return clone;
  }) as [ReturnType<typeof repository>, ReturnType<typeof repository>];
  theirs.commit({ 'plan.md': 'first\n' });
  theirs.git('push', '--quiet', '--set-upstream', 'origin', 'main');
  mine.git('fetch', '--quiet');
  mine.git('checkout', '--quiet', '-B', 'main', '--track', 'origin/main');
  return { remote, mine, theirs };
}
