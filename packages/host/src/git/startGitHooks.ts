/*
 * Lists, reads, writes, switches, deletes and runs the hooks of a repository. Requests for one
 * hook pass through withHook, which checks the name, builds the path in the hooks directory and
 * turns thrown errors into failures. Whatever changes or runs a hook also waits in the repository
 * queue, while listing and reading do not.
 */
import { chmod, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { done, failure, type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';
import { readTextFile, writeTextFile } from '../files/textFile';
import type { HostCore } from '../hostCore';
import { explainOutcome } from './gitFailure';
import { runProcess } from './gitProcess';
import { lookAt } from './lookAt';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';

/** git runs files of these names, and a repository may keep others beside them. */
const HOOKS: readonly string[] = [
  ...['applypatch-msg', 'pre-applypatch', 'post-applypatch'],
  ...['pre-commit', 'pre-merge-commit', 'prepare-commit-msg', 'commit-msg', 'post-commit'],
  ...['pre-rebase', 'post-checkout', 'post-merge', 'pre-push', 'post-rewrite', 'pre-auto-gc'],
  ...['pre-receive', 'update', 'post-receive', 'post-update', 'push-to-checkout'],
  ...['proc-receive', 'reference-transaction', 'post-index-change', 'sendemail-validate'],
];
/**
 * An hour. The same number goes to the process as its limit and to the explanation given when it
 * does not end normally.
 */
const RUN_SECONDS = 60 * 60;

async function isEnabled(file: string): Promise<boolean> {
  const { mode } = await stat(file);
  // Any execute bit counts: 0o755 & 0o111 is not zero, 0o644 & 0o111 is. Windows keeps no such
  // bits, so there a hook is enabled once its file exists.
  return process.platform === 'win32' || (mode & 0o111) !== 0;
}

export function startGitHooks({ router }: HostCore, queue: RepositoryQueue): Stop {
  /** Any failure becomes an answer in words about the hook. */
  async function withHook<T extends object>(
    { hooksDir }: Repository,
    name: string,
    act: (file: string) => Promise<GitResult<T>>,
  ): Promise<GitResult<T>> {
    // The name has to equal a listed one exactly, so '../config' is turned down before it becomes
    // part of a path.
    if (!HOOKS.includes(name)) return failure(`git knows no hook "${name}".`);
    const file = join(hooksDir, name);
    try {
      // The await matters: a promise returned without it would reject outside this try.
      return await act(file);
    } catch (error) {
      return failure(storageError(error, file).message);
    }
  }
  const change = (dirPath: string, name: string, act: (file: string) => Promise<void>) =>
    queue.change(dirPath, 'hook', (repository) =>
      withHook(repository, name, async (file): Promise<GitResult> => {
        await act(file);
        return done;
      }),
    );

  return stopAll([
    router.register(IPC.git.hooksList, (_, dirPath) =>
      lookAt(dirPath, async ({ hooksDir }) => {
        // A hooks directory that cannot be read, or does not exist, counts as one without hooks.
        const names = await readdir(hooksDir).catch((): string[] => []);
        const hooks = await Promise.all(
          HOOKS.filter((name) => names.includes(name)).map(async (name) => ({
            name,
            isEnabled: await isEnabled(join(hooksDir, name)).catch(() => false),
          })),
        );
        return { success: true, hooks };
      }),
    ),
    router.register(IPC.git.hooksGet, (_, dirPath, name) =>
      lookAt(dirPath, (repository) => withHook(repository, name, readTextFile)),
    ),
    router.register(IPC.git.hooksSet, (_, dirPath, name, content) =>
      change(dirPath, name, async (file) => {
        // The directory may not exist yet, and an existing one is no error with recursive.
        await mkdir(dirname(file), { recursive: true });
        await writeTextFile(file, content);
        // Saving also enables: a hook that was switched off before has its execute bits again
        // afterwards.
        await chmod(file, 0o755);
      }),
    ),
    router.register(IPC.git.hooksSetEnabled, (_, dirPath, name, enabled) =>
      change(dirPath, name, (file) => chmod(file, enabled ? 0o755 : 0o644)),
    ),
    router.register(IPC.git.hooksDelete, (_, dirPath, name) =>
      change(dirPath, name, (file) => rm(file)),
    ),
    router.register(IPC.git.hooksRun, (_, dirPath, name, args = []) =>
      queue.change(dirPath, 'hook', (repository, signal) =>
        withHook(repository, name, async (file) => {
          // A missing file throws here and is answered by withHook, before git is started.
          await stat(file);
          const command = ['hook', 'run', name, '--', ...args];
          const limits = { signal, seconds: RUN_SECONDS, outlivesUs: true };
          const outcome = await runProcess(repository.root, command, limits);
          // A hook that ran and failed is still an answer, with its output and exit code. Only
          // other ends, such as running out of time, become a failure.
          if (outcome.end !== 'done' && outcome.end !== 'failed') {
            return explainOutcome(outcome, dirPath, 'hook', RUN_SECONDS);
          }
          // Both streams are joined one after the other, so the order in which their lines were
          // printed is not kept.
          const output = `${outcome.stdout}${outcome.stderr}`;
          return { success: true, output, exitCode: outcome.code };
        }),
      ),
    ),
  ]);
}
