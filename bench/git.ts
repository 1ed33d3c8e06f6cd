/*
 * Builds a large repository in a temporary folder and asks the same questions twice: of git
 * directly, and of the host through its router. Each question names the git commands that answer
 * it and the host channel to compare them with. The two sides alternate, the shortest time of each
 * counts, and their ratio is the result. The repository must be complete before the first
 * question, and the questions are asked one after the other so that they do not slow each other
 * down.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { startGit } from '@brenvik/host/git/startGit';
import type { HostCore } from '@brenvik/host/hostCore';
import { createHostBus } from '@brenvik/host-core';
import type { Measurement } from './measure';

const FILES = 50_000;
const CHANGES = 10_000;
const ROUNDS = 15;
const LIMIT = 1.2;
const execute = promisify(execFile);

/** Eight lines in most files, and one long file that many commits have touched. */
async function makeRepository(folder: string) {
  // `execFile` rejects when the output outgrows `maxBuffer`, and the default is too small for the
  // status of 10,000 files.
  const git = (...args: string[]) => execute('git', args, { cwd: folder, maxBuffer: 1e9 });
  // File 2600 lies in `package0/folder100`. As 100 divides 2500, a folder number belongs to just
  // one package, which makes 2500 folders of 20 files.
  const pathOf = (index: number) => `package${index % 100}/folder${index % 2500}/file${index}.ts`;
  const text = (index: number, value: number) =>
    `export const value${index} = ${value};\n${'// one more line\n'.repeat(7)}`;
  await git('init', '--quiet');
  await git('config', 'user.name', 'Ada');
  await git('config', 'user.email', 'ada@example.com');
  for (let index = 0; index < FILES; index += 1) {
    // The first 2500 files already name all the folders, so later ones need no `mkdir`.
    if (index < 2500) mkdirSync(join(folder, pathOf(index), '..'), { recursive: true });
    writeFileSync(join(folder, pathOf(index)), text(index, 0));
  }
  const lines = Array.from({ length: 4000 }, (_, index) => `line ${index}`);
  for (let commit = 0; commit < 20; commit += 1) {
    for (let index = commit; index < lines.length; index += 97) lines[index] += ` ${commit}`;
    writeFileSync(join(folder, 'long.txt'), `${lines.join('\n')}\n`);
    await git('add', '--all');
    await git('commit', '--quiet', '--message', `Change ${commit}`);
  }
  // Every fifth file gets a new first line and stays uncommitted, which makes the 10,000 changes.
  // File 0 is among them, so the returned path has a diff to show.
  const step = FILES / CHANGES;
  for (let index = 0; index < FILES; index += step) {
    writeFileSync(join(folder, pathOf(index)), text(index, 1234));
  }
  return pathOf(0);
}

/** What the host adds to the time of git itself, which answers the same question just before and after. */
export async function measure(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-bench-git-'));
  const core: HostCore = { ...createHostBus(), stateDir: folder, desktop: {} as never };
  const stop = startGit(core);
  const page = { clientId: 'window:1', kind: 'window', userId: null } as const;
  try {
    const file = await makeRepository(folder);
    const compare = async (
      name: string,
      commands: string[][],
      channel: string,
      args: unknown[],
    ) => {
      const [bare, ours]: [number[], number[]] = [[], []];
      // Keeps git from taking optional locks, so that `git status` does not write a refreshed
      // index as a side effect.
      const env = { ...process.env, GIT_OPTIONAL_LOCKS: '0' };
      const run = async (times: number[], act: () => Promise<unknown>) => {
        const startedAt = performance.now();
        await act();
        times.push(performance.now() - startedAt);
      };
      // One round more than `ROUNDS`. A slow first round does no harm, since only the minimum is
      // used.
      for (let round = 0; round <= ROUNDS; round += 1) {
        // Several commands run at the same time, so the bare time is that of the slowest and not
        // their sum.
        await run(bare, () =>
          Promise.all(
            commands.map((args) => execute('git', args, { cwd: folder, env, maxBuffer: 1e9 })),
          ),
        );
        await run(ours, () => core.router.invoke(page, channel, [folder, ...args]));
      }
      // What else the computer does makes runs longer, never shorter.
      const [bareMs, ourMs] = [Math.min(...bare), Math.min(...ours)];
      const detail = `${ourMs.toFixed(0)} ms, git itself ${bareMs.toFixed(0)} ms`;
      return { name, ratio: ourMs / bareMs, limit: LIMIT, detail };
    };
    const status = ['status', '--porcelain=v2', '--branch', '-z', '--untracked-files=all'];
    const counts = [
      ['diff', '--numstat', 'HEAD'],
      ['ls-files', '--others', '--exclude-standard'],
    ];
    const diff = ['diff', '--', file];
    const blame = ['blame', '-p', 'long.txt'];
    return [
      await compare(`status of ${CHANGES} changes in ${FILES} files`, [status], 'git:status', []),
      await compare('diff of one file among them', [diff], 'git:diff', [file, false]),
      await compare('line counts of all changes', counts, 'git:diffStat', []),
      await compare('blame of 4000 lines', [blame], 'git:blame', ['long.txt']),
    ];
  } finally {
    // The host's git part is stopped before its folder goes.
    stop();
    rmSync(folder, { recursive: true, force: true });
  }
}
