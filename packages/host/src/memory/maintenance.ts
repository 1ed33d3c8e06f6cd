/*
 * Suggests how to tidy up the notes of a project, and carries a suggestion out when told to.
 * Suggestions have two sources: `run` lets a model read the notes and stores its proposals in
 * `cleanup.json`, while the rules of `suggestCleanup` are worked out anew at every look.
 * `suggestionsOf` joins both and drops what was dismissed or no longer fits the notes. `view`
 * hands that list out; `apply` and `dismiss` build it again to find an id in it, so an id holds
 * only as long as its suggestion stays the same.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { RequestContext } from '@brenvik/host-core';
import { suggestCleanup, type Vault } from '@brenvik/memory';
import {
  done,
  failure,
  type MaintenanceSuggestion,
  type MemoryMaintenance,
  type Result,
} from '@brenvik/shared-types';
import { readRecordFile, updateRecordFile } from '@brenvik/state';
import { throwAway } from '../files/throwAway';
import type { HostCore } from '../hostCore';
import { createTextWriter } from '../texts/createTextWriter';
import { createBlockReader } from './noteBlocks';
import { vaultsOf } from './vaults';

interface Stored {
  /**
   * The model's proposals from the last review that got an answer. Those of the rules are not
   * stored.
   */
  readonly found?: readonly MaintenanceSuggestion[];
  /** What the user wants to keep as it is. */
  readonly dismissed?: readonly string[];
  /**
   * Milliseconds since the epoch. A review that fails, or that finds no notes, leaves it as it
   * was.
   */
  readonly lastModelRun?: number;
}
const MOST_CHARS = 80_000;
/**
 * With this limit for each body, about fifty long notes fit into a prompt of 80,000 characters.
 */
const MOST_OF_NOTE = 1500;
const REVIEW_SECONDS = 600;
const FORM = `You review the notes that agents keep about a software project. Suggest only what clearly makes them better: merge notes that say the same, archive those that are outdated or too trivial, delete those that are wrong or do not belong to the project. Answer with blocks of this form alone, or with "Nothing." when all is well:
<suggest kind="merge" slugs="first-note, second-note" reason="One sentence for the user" title="Title of the merged note">
The whole merged note, with everything that counts in both.
</suggest>
"archive" and "delete" need no title, and an empty block.`;

/**
 * A missing field gives an empty list, and "a, ,b" gives "a" and "b".
 */
const listOf = (value = '') =>
  value
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean);
/** A suggestion is dismissed for its notes, however many others join them later. */
const marksOf = ({ kind, slugs }: Pick<MaintenanceSuggestion, 'kind' | 'slugs'>) =>
  kind === 'merge'
    ? [`merge ${[...slugs].sort().join(' ')}`]
    : slugs.map((slug) => `${kind} ${slug}`);
/**
 * Reason and text do not count, so the same proposal keeps its id when the model words it
 * differently. A merge of "b" and "a" has the mark "merge a b" in either order.
 */
const idOf = (suggestion: Pick<MaintenanceSuggestion, 'kind' | 'slugs'>) =>
  createHash('sha256').update(marksOf(suggestion).join('\n')).digest('hex').slice(0, 16);

/** Suggestions for tidying up a vault. Only the user carries them out. */
export function createMaintenance(core: HostCore) {
  const { stateDir } = core;
  const vaults = vaultsOf(core);
  const writer = createTextWriter(core);
  // The reviews under way, by project path. An entry blocks a second review of the project, tells
  // `view` that one is running, and lets `stop` abort it.
  const running = new Map<string, AbortController>();

  const fileOf = (vault: Vault) => join(vault.data, 'cleanup.json');
  const storedOf = (vault: Vault): Stored => readRecordFile(fileOf(vault)) ?? {};
  const store = (vault: Vault, change: (stored: Stored) => Stored) =>
    updateRecordFile(stateDir, fileOf(vault), (stored) => ({ ...change(stored ?? {}) }));

  /** Nobody suggests this again. */
  const keep = (vault: Vault, suggestion: Pick<MaintenanceSuggestion, 'kind' | 'slugs'>) =>
    store(vault, ({ dismissed = [], ...stored }) => ({
      ...stored,
      dismissed: [...new Set([...dismissed, ...marksOf(suggestion)])],
    }));

  function suggestionsOf(vault: Vault): readonly MaintenanceSuggestion[] {
    const { found = [], dismissed = [] } = storedOf(vault);
    const notes = vault.list();
    const ruled = suggestCleanup({
      ...{ notes, links: vault.links(), uses: vault.uses(), now: Date.now() },
      bodyOf: (slug) => vault.read(slug)?.body,
    });
    const present = new Set(notes.map(({ slug }) => slug));
    const unwanted = new Set(dismissed);
    const all = [...found, ...ruled.map((one) => ({ ...one, source: 'rule' }))];
    const open = all.flatMap((one) => {
      const isMerge = one.kind === 'merge';
      // Slugs of an archive or delete suggestion drop out one by one: when "archive b" is
      // dismissed, a suggestion for "a" and "b" stays open for "a". A merge is judged as a whole
      // below.
      const slugs = one.slugs.filter(
        (slug) => present.has(slug) && (isMerge || !unwanted.has(`${one.kind} ${slug}`)),
      );
      // A merged text holds what all of its notes said.
      const isStale =
        isMerge && (slugs.length < one.slugs.length || unwanted.has(marksOf(one)[0] ?? ''));
      // The id is made from the slugs that are left, since `settle` looks for it in a list that
      // was filtered in the same way.
      return slugs.length === 0 || isStale ? [] : [{ ...one, slugs, id: idOf({ ...one, slugs }) }];
    });
    // When model and rules suggest the same, the model's version stays: it comes first in `all`,
    // so after the reversal it is set last and overwrites the other. The second reversal restores
    // the direction of the list.
    return [...new Map(open.reverse().map((one) => [one.id, one])).values()].reverse();
  }

  async function view(projectPath: string): Promise<MemoryMaintenance> {
    const vault = await vaults.of(projectPath);
    const { lastModelRun } = storedOf(vault);
    return { suggestions: suggestionsOf(vault), lastModelRun, running: running.has(projectPath) };
  }

  async function review(
    context: RequestContext,
    vault: Vault,
    signal: AbortSignal,
  ): Promise<Result> {
    const notes = vault.list();
    // Without notes no model is asked, and the stored proposals stay.
    if (notes.length === 0) return done;
    const texts = notes.map(({ slug, title, type, updatedAt }) => {
      const body = (vault.read(slug)?.body ?? '').slice(0, MOST_OF_NOTE);
      return `<note slug="${slug}" type="${type}" changed="${updatedAt.slice(0, 10)}">\n# ${title}\n${body}\n</note>`;
    });
    const prompt = texts.join('\n').slice(0, MOST_CHARS);
    const order = { instructions: FORM, prompt, signal, seconds: REVIEW_SECONDS };
    const answer = await writer.write(context, 'memory', order);
    if (!answer.success) return answer;
    const known = new Set(notes.map(({ slug }) => slug));
    const found = createBlockReader('suggest')(answer.text).flatMap(({ fields, body }) => {
      const { kind, title, reason = '' } = fields;
      // The model may repeat slugs or invent some. From "a, a, x" only "a" is left if there is no
      // note "x": enough to archive, too little for a merge, which needs two notes, a title and a
      // text.
      const slugs = [...new Set(listOf(fields.slugs))].filter((slug) => known.has(slug));
      if (kind !== 'merge' && kind !== 'archive' && kind !== 'delete') return [];
      if (slugs.length === 0 || (kind === 'merge' && (slugs.length < 2 || !title || !body)))
        return [];
      const merged = kind === 'merge' && title ? { merged: { title, body } } : {};
      const suggestion = { kind, slugs, reason, source: 'model', ...merged } as const;
      return [{ ...suggestion, id: idOf(suggestion) }];
    });
    // Replaces the earlier proposals but carries the dismissed marks over, so a new review cannot
    // bring back what the user turned down.
    store(vault, (stored) => ({ ...stored, found, lastModelRun: Date.now() }));
    return done;
  }

  async function run(context: RequestContext, projectPath: string): Promise<Result> {
    if (running.has(projectPath)) return failure('The notes are being reviewed already.');
    const stopping = new AbortController();
    // Set before the first `await`, so that two calls in quick succession cannot both get past the
    // check above.
    running.set(projectPath, stopping);
    try {
      const vault = await vaults.of(projectPath);
      vaults.changed(projectPath);
      // The `await` matters: without it, `finally` would clear the entry while the model is still
      // writing.
      return await review(context, vault, stopping.signal);
    } finally {
      // Removed before the change is told, so that whoever asks `view` in response no longer sees
      // a running review.
      running.delete(projectPath);
      vaults.changed(projectPath);
    }
  }

  async function settle(
    projectPath: string,
    id: string,
    act: (vault: Vault, suggestion: MaintenanceSuggestion) => void | Promise<void>,
  ): Promise<Result> {
    const vault = await vaults.of(projectPath);
    // Looked up afresh instead of taking the caller's word for it. If a note has gone or a mark
    // was added meanwhile, the id is no longer found and nothing is done.
    const suggestion = suggestionsOf(vault).find((one) => one.id === id);
    if (!suggestion) return failure('The notes have changed since this was suggested.');
    await act(vault, suggestion);
    vaults.changed(projectPath);
    return done;
  }

  return {
    view,
    run,
    apply: (projectPath: string, id: string) =>
      settle(projectPath, id, async (vault, { kind, slugs, merged }) => {
        if (kind === 'merge' && merged) vault.merge(slugs, merged);
        else if (kind === 'archive') vault.archive(slugs);
        else if (kind === 'delete') {
          // The files are thrown away one after the other without the vault's doing, hence the
          // refresh once all are gone.
          for (const file of vault.files(slugs)) await throwAway(core, file);
          await vault.refresh();
        }
      }),
    // The stored proposal is not removed. `keep` adds its marks, and `suggestionsOf` filters it
    // out from then on.
    dismiss: (projectPath: string, id: string) => settle(projectPath, id, keep),
    keep,
    stop(): void {
      for (const review of running.values()) review.abort();
    },
  };
}
