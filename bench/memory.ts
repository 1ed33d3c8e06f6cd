/*
 * Fills a vault with 10,000 generated notes and times two things: searches with different queries,
 * and how soon a note rewritten on disk turns up in a search. All notes are written and `refresh`
 * has finished before the first search. Both results take the worst case: the slowest query and
 * the latest find. The vaults are stopped before the home folder is removed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createHostBus } from '@brenvik/host-core';
import { vaultsOf } from '../packages/host/src/memory/vaults';
import { type Home, temporaryHome } from '../tests/support/runningApp';
import type { Measurement } from './measure';
import { median } from './support/median';

const NOTES = 10_000;
const TIMES = 21;
const SEARCH_MS = 20;
const FOUND_MS = 1000;
/**
 * Word 1 is `63zing`: 7919 in base 36, then the ending. Different places give different words.
 */
const WORDS = Array.from({ length: 3000 }, (_, at) => `${(at * 7919).toString(36)}ing`);
/** The first two are in every note. */
const QUERIES = ['the garden', 'g', `${WORDS[1]} ${WORDS[9]}`, `garden ${WORDS[2000]}`, 'note 77'];

/** As in a language, few words are common and most are rare. */
function textOf(note: number): string {
  // The note number is the seed, so a note has the same text in each run. It starts at 1, because
  // a seed of zero would stay zero.
  let seed = note + 1;
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  // The product of two random numbers is mostly small: about a third of the picks fall among the
  // first 300 of the 3000 words.
  const words = Array.from({ length: 150 }, () => WORDS[Math.floor(random() * random() * 3000)]);
  return `---\ntitle: Note ${note}\ntype: insight\n---\n\nIn the garden, ${words.join(' ')} [[note-${note + 1}]].\n`;
}

async function look(home: Home): Promise<Measurement[]> {
  const project = join(home.folder, 'garden');
  mkdirSync(project);
  const vaults = vaultsOf({ ...createHostBus(), stateDir: home.env.BRENVIK_STATE_DIR ?? '' });
  const vault = await vaults.of(project);
  const notes = join(vault.data, 'notes');
  for (let note = 0; note < NOTES; note += 1) {
    writeFileSync(join(notes, `note-${note}.md`), textOf(note));
  }
  await vault.refresh();
  await pause(3000); // the watcher tells of all of them

  const searches = QUERIES.map((query) => {
    const times = Array.from({ length: TIMES }, () => {
      const startedAt = performance.now();
      // `search` answers synchronously, so the time can be taken without waiting for a promise.
      vault.search(query);
      return performance.now() - startedAt;
    });
    return median(times);
  });
  const found: number[] = [];
  for (let round = 0; round < 5; round += 1) {
    const word = `fresh${round}`;
    const startedAt = performance.now();
    // The new word occurs in no other note, so a first hit means that this change has arrived.
    writeFileSync(join(notes, `note-${round}.md`), word);
    // The pause lets the event loop run, without which no change could be noticed. It adds up to
    // about 5 ms to the time.
    while (vault.search(word).length === 0) await pause(5);
    found.push(performance.now() - startedAt);
  }
  vaults.stop();
  await pause(500);
  const slowest = Math.max(...searches);
  const latest = Math.max(...found);
  return [
    {
      name: `a search in ${NOTES} notes, against ${SEARCH_MS} ms`,
      ratio: slowest / SEARCH_MS,
      limit: 1,
      detail: `${slowest.toFixed(1)} ms`,
    },
    {
      name: 'a note that another program has changed is found, against a second',
      ratio: latest / FOUND_MS,
      limit: 1,
      detail: `${latest.toFixed(0)} ms`,
    },
  ];
}

export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  try {
    return await look(home);
  } finally {
    await home.remove();
  }
}
