/*
 * Times snapshots of a folder of 50,000 small files against `git status`, and the taking back of
 * 10,000 changed files against `git checkout`. All of it happens in a temporary folder that holds
 * a git repository and the state of the snapshots, and that is removed even when a step throws.
 * The steps build on each other: the files are committed before anything is timed, each round
 * changes some files first, and the restore works from the differences between two snapshots. Both
 * results are ratios of times, so they depend less on the speed of the computer.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { createSnapshots } from '@brenvik/host/snapshots/createSnapshots';
import type { Measurement } from './measure';
import { median } from './support/median';

const FILES = 50_000;
const FOLDERS = 2500;
const ROUNDS = 15;
const RESTORED = 10_000;
const execute = promisify(execFile);

/**
 * Before each turn of an agent somebody waits for a snapshot, so it may not take much longer than a look at the folder.
 * Taking its changes back checks each file before and after, which git does not.
 */
export async function measure(): Promise<Measurement[]> {
  const home = mkdtempSync(join(tmpdir(), 'brenvik-bench-snapshots-'));
  const folder = join(home, 'project');
  const git = (...args: string[]) => execute('git', args, { cwd: folder, maxBuffer: 1e9 });
  // The remainder spreads the files evenly, 20 to a folder: file 2501 lies in `folder1`, beside
  // file 1.
  const fileOf = (index: number) => join(folder, `folder${index % FOLDERS}`, `file${index}.ts`);
  const snapshots = createSnapshots({ stateDir: join(home, 'state') });
  const take = async () => {
    const taken = await snapshots.take(folder);
    if (!taken.success) throw new Error(taken.error);
    return taken.tree;
  };
  const timed = async (act: () => Promise<unknown>) => {
    const startedAt = performance.now();
    await act();
    return performance.now() - startedAt;
  };
  try {
    for (let index = 0; index < FILES; index += 1) {
      // The first 2500 files fall into 2500 different folders, so each folder exists before its
      // first file is written.
      if (index < FOLDERS) mkdirSync(join(fileOf(index), '..'), { recursive: true });
      writeFileSync(fileOf(index), `export const value${index} = 0;\n${'// more\n'.repeat(9)}`);
    }
    await git('init', '--quiet');
    // Otherwise git packs the commit in the background while the first rounds are measured.
    await git('config', 'gc.auto', '0');
    await git('add', '--all');
    await git('-c', 'user.name=Ada', '-c', 'user.email=a@b', 'commit', '--quiet', '-m', 'All');
    const firstMs = await timed(take);
    await take();
    const [bare, ours]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round += 1) {
      // Round 2 writes files 201, 202 and 203. Earlier changes stay uncommitted, so the last `git
      // status` finds 45 changed files.
      for (const index of [1, 2, 3]) writeFileSync(fileOf(round * 100 + index), `${round}\n`);
      bare.push(await timed(() => git('status', '--porcelain')));
      ours.push(await timed(take));
    }
    const [bareMs, ourMs] = [median(bare), median(ours)];

    const before = await take();
    const change = () => {
      for (let index = 0; index < RESTORED; index += 1) writeFileSync(fileOf(index), 'changed\n');
    };
    change();
    // The arguments are evaluated in order, but the files must be changed before this line, since
    // the second snapshot is taken here.
    const changed = await snapshots.changes(folder, before, await take());
    if (!changed.success) throw new Error(changed.error);
    // Maps each changed path to its content entry on one side: `before` is what to go back to,
    // `after` what the folder should hold now.
    const side = (name: 'before' | 'after') =>
      Object.fromEntries(changed.files.map((file) => [file.path, file[name]]));
    const restoreMs = await timed(async () => {
      const answer = await snapshots.restore(folder, side('before'), side('after'));
      if (!answer.success || answer.restored.length !== RESTORED) throw new Error('Not restored.');
    });
    // The restore has undone the change, so it is made again to give git 10,000 files to write as
    // well.
    change();
    const checkoutMs = await timed(() => git('checkout', '--', '.'));
    return [
      {
        name: `snapshot of ${FILES} files`,
        ratio: ourMs / bareMs,
        limit: 2,
        detail: `${ourMs.toFixed(0)} ms, git status ${bareMs.toFixed(0)} ms, the first one ${firstMs.toFixed(0)} ms`,
      },
      {
        name: `${RESTORED} files taken back`,
        ratio: restoreMs / checkoutMs,
        limit: 5,
        detail: `${restoreMs.toFixed(0)} ms, git checkout ${checkoutMs.toFixed(0)} ms`,
      },
    ];
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
}
