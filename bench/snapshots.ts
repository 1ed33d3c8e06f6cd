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
const execute = promisify(execFile);

/** Before each turn of an agent somebody waits for a snapshot, so it may not take much longer than a look at the folder. */
export async function measure(): Promise<Measurement[]> {
  const home = mkdtempSync(join(tmpdir(), 'brenvik-bench-snapshots-'));
  const folder = join(home, 'project');
  const git = (...args: string[]) => execute('git', args, { cwd: folder, maxBuffer: 1e9 });
  const fileOf = (index: number) => join(folder, `folder${index % FOLDERS}`, `file${index}.ts`);
  const snapshots = createSnapshots({ stateDir: join(home, 'state') });
  const take = async () => {
    const taken = await snapshots.take(folder);
    if (!taken.success) throw new Error(taken.error);
  };
  const timed = async (act: () => Promise<unknown>) => {
    const startedAt = performance.now();
    await act();
    return performance.now() - startedAt;
  };
  try {
    for (let index = 0; index < FILES; index += 1) {
      if (index < FOLDERS) mkdirSync(join(fileOf(index), '..'), { recursive: true });
      writeFileSync(fileOf(index), `export const value${index} = 0;\n${'// more\n'.repeat(9)}`);
    }
    await git('init', '--quiet');
    await git('add', '--all');
    await git('-c', 'user.name=Ada', '-c', 'user.email=a@b', 'commit', '--quiet', '-m', 'All');
    const firstMs = await timed(take);
    await take();
    const [bare, ours]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round += 1) {
      for (const index of [1, 2, 3]) writeFileSync(fileOf(round * 100 + index), `${round}\n`);
      bare.push(await timed(() => git('status', '--porcelain')));
      ours.push(await timed(take));
    }
    const [bareMs, ourMs] = [median(bare), median(ours)];
    return [
      {
        name: `snapshot of ${FILES} files`,
        ratio: ourMs / bareMs,
        limit: 2,
        detail: `${ourMs.toFixed(0)} ms, git status ${bareMs.toFixed(0)} ms, the first one ${firstMs.toFixed(0)} ms`,
      },
    ];
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
}
