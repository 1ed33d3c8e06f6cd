/*
 * Collects every 40-digit hash that the stored state and company records mention, then visits the
 * stores and drops snapshot references that are both unnamed and older than 30 days. Dropping a
 * reference frees no space by itself: objects go only in the repack and prune at the end. So the
 * references below refs/kept are brought up to date first, or content that is still named could go
 * with the rest.
 */
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { BASE } from './base';
import { knownStore, type Store, storesIn } from './store';
import { companyRecords, lookThroughState } from './storedNames';

const DAY_MS = 24 * 60 * 60 * 1000;
/** A running turn, or a page that has not saved yet, names a snapshot nowhere on the disk. */
const KEPT_MS = 30 * DAY_MS;
const MANY_PACKS = 20;

/** Removes old snapshots that nothing stored names any more. */
export async function cleanStores(stateDir: string): Promise<void> {
  const named = new Set<string>();
  const see = (text: string) => {
    // The lookarounds refuse a piece of a longer hash: 64 hex digits give no match, while
    // "100644:" before 40 digits still gives the hash.
    for (const [hash] of text.matchAll(/(?<![0-9a-f])[0-9a-f]{40}(?![0-9a-f])/g)) named.add(hash);
  };
  await lookThroughState(stateDir, [], see);
  for (const text of companyRecords(stateDir)) see(text);
  const parent = storesIn(stateDir);
  for (const name of await readdir(parent).catch(() => [])) {
    const path = join(parent, name);
    if (/^\w{32}$/.test(name)) {
      const known = await knownStore(path);
      if (known.success) await known.store.inTurn(() => cleanStore(known.store, named));
    } else if ((await ageOf(path)) > DAY_MS) await rm(path, { recursive: true, force: true }); // half made
  }
}

async function cleanStore(store: Store, named: ReadonlySet<string>): Promise<void> {
  const { gitDir } = store;
  const taken = join(gitDir, 'refs/taken');
  let isSmaller = false;
  for (const tree of await readdir(taken)) {
    if (named.has(tree) || (await ageOf(join(taken, tree))) < KEPT_MS) continue;
    await rm(join(taken, tree), { force: true });
    isSmaller = true;
  }
  const bases: string[] = [];
  for (const name of await readdir(gitDir)) {
    const [, tree] = BASE.exec(name) ?? [];
    const isLeftOver = /^(working-|fast_import_crash_)|\.lock$/.test(name);
    // What is neither a base nor a left-over gets an infinite limit, so git's own files stay.
    const longest = tree ? KEPT_MS : isLeftOver ? DAY_MS : Number.POSITIVE_INFINITY;
    if ((await ageOf(join(gitDir, name))) > longest) {
      await rm(join(gitDir, name), { recursive: true, force: true });
    } else if (tree) bases.push(tree);
  }

  // A chat may name the content of a file alone.
  const input = [...named].map((hash) => `${hash}\n`).join('');
  const asked = await store.git(['cat-file', '--batch-check'], { input });
  // Without an answer the list of present objects would be empty, and keepOnly would drop
  // references that are still needed.
  if (!asked.success) return;
  // Hashes that the store lacks come back as "missing" and are skipped, since a reference to an
  // absent object makes repacking fail.
  const present = asked.bytes.toString().matchAll(/^(\w{40}) (?:blob|tree) /gm);
  await keepOnly(join(gitDir, 'refs/kept'), [
    ...bases,
    ...[...present].map(([, hash]) => hash ?? ''),
  ]);

  const packs = await readdir(join(gitDir, 'objects/pack'));
  // A pack has at least two files, .pack and .idx, hence the doubling: repacking starts above 40
  // names.
  if (isSmaller || packs.length > MANY_PACKS * 2) await repack(store);
}

/** git takes these for references, and keeps what they name. */
async function keepOnly(folder: string, hashes: readonly string[]): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const hash of hashes) await writeFile(join(folder, hash), `${hash}\n`);
  const wanted = new Set(hashes);
  for (const name of await readdir(folder)) {
    if (!wanted.has(name)) await rm(join(folder, name), { force: true });
  }
}

async function repack(store: Store): Promise<void> {
  const stop = new AbortController();
  // Taking a snapshot aborts whatever is registered here, so it need not wait for a long repack.
  store.cleaning.add(stop);
  const { signal } = stop;
  const packed = await store.git(['repack', '-a', '-d', '--quiet', '--window=0'], { signal });
  // The day of grace spares new objects that no reference names yet.
  if (packed.success) await store.git(['prune', '--expire=1.day.ago'], { signal });
  store.cleaning.delete(stop);
}

const ageOf = async (path: string): Promise<number> => {
  const found = await stat(path).catch(() => undefined);
  // A path that cannot be examined counts as brand new, so no age limit removes it.
  return found ? Date.now() - found.mtimeMs : 0;
};
