/*
 * Compares the project search of the host with a bare ripgrep run over the same generated folder
 * of 30,000 files. Each word is first searched once to learn how many matches the host returns,
 * and ripgrep is then stopped after as many lines. The two take turns for 15 rounds, and the
 * medians are compared.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { HostCore } from '@brenvik/host';
import { startSearch } from '@brenvik/host/search/startSearch';
import { createHostBus } from '@brenvik/host-core';
import type { Requests } from '@brenvik/shared-types';
import type { Measurement } from './measure';
import { median } from './support/median';

const FILES = 30_000;
const ROUNDS = 15;
const LINES = `${'export const tide = readTide(station);\n'.repeat(20)}`;

type Answer = Awaited<ReturnType<Requests['search:searchInProject']>>;

function startHost(stateDir: string) {
  // The search gets a core with no more than a bus and a folder. That folder is the state
  // directory and also the project that is searched.
  const core = { ...createHostBus(), stateDir } as HostCore;
  const stop = startSearch(core);
  const page = { clientId: 'window:1', kind: 'window', userId: null } as const;
  const search = async (query: string) => {
    const answer = await core.router.invoke(page, 'search:searchInProject', [stateDir, query]);
    // A failed search must end the run, or its quick answer would count as a good time.
    if (!(answer as Answer).success) throw new Error(JSON.stringify(answer));
    return answer as Extract<Answer, { success: true }>;
  };
  return { search, stop };
}

/** ripgrep as in a terminal, ended after that many lines. */
function searchBare(cwd: string, query: string, mostLines: number): Promise<void> {
  const args = ['--no-config', '--line-number', '--ignore-case', '--fixed-strings', query, '.'];
  const child = spawn('rg', args, { cwd, stdio: ['ignore', 'pipe', 'ignore'] });
  let lines = 0;
  child.stdout.on('data', (output: Buffer) => {
    // Byte 10 is the line end, and ripgrep prints one line for each matching line.
    for (const byte of output) if (byte === 10) lines += 1;
    if (lines >= mostLines) child.kill();
  });
  // A killed process closes as well, so this resolves both after the limit and after a full run.
  return new Promise((ended) => child.once('close', () => ended()));
}

async function secondsOf(act: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await act();
  return (performance.now() - start) / 1000;
}

export async function measure(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-bench-'));
  for (let file = 0; file < FILES; file += 1) {
    // As 50 divides 600, this gives 600 folders with 50 files in each.
    const inside = join(folder, `packages/part${file % 50}/src/area${file % 600}`);
    mkdirSync(inside, { recursive: true });
    writeFileSync(
      join(inside, `file${file}.ts`),
      LINES + (file % 100 ? '' : 'const needle = 1;\n'),
    );
  }
  const { search, stop } = startHost(folder);
  try {
    const measured: Measurement[] = [];
    for (const [word, name] of [
      ['needle', `A rare word in ${FILES} files, against ripgrep`],
      ['tide', 'A word of every line, against ripgrep up to the same limit'],
    ] as const) {
      // This untimed search also reads the files once, so the first timed round does not start
      // cold.
      const { totalMatches } = await search(word);
      const [bare, ours]: [number[], number[]] = [[], []];
      for (let round = 0; round < ROUNDS; round += 1) {
        bare.push(await secondsOf(() => searchBare(folder, word, totalMatches)));
        ours.push(await secondsOf(() => search(word)));
      }
      measured.push({
        name,
        ratio: median(ours) / median(bare),
        limit: 1.2,
        detail: `${(median(ours) * 1000).toFixed(0)} ms for ${totalMatches} matches, ripgrep ${(median(bare) * 1000).toFixed(0)} ms`,
      });
    }
    return measured;
  } finally {
    // The search ends before its folder is removed.
    stop();
    rmSync(folder, { recursive: true, force: true });
  }
}
