/*
 * Binds the note files, a search index and a log of uses into one object. A change takes the lock,
 * works out the new text from the file as it is, writes it, and then updates the index. Single
 * notes are read from their files, but lists, searches and links come from the index, so changes
 * by other programs appear there only after a refresh. The index can be filled again from the
 * files, while the log cannot. Both databases stay open until close.
 */
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import {
  type MemoryActivity,
  type Note,
  type NoteInput,
  type NoteSummary,
  slugOf,
} from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { withFileLock, writeFileWholeSync } from '@brenvik/state';
import { openAccessLog } from './accessLog';
import { joinLines } from './joinLines';
import { ARCHIVE, changedNotes, listSlugs, noteFile, readNoteFile, slugsBehind } from './noteFiles';
import { openNoteIndex } from './noteIndex';
import { changeNoteText, isSlug, noteTypeOf, readNoteText, renameLinks } from './noteText';
import type { VaultFolders } from './vaultFolders';

/**
 * The notes of one project. The files are the truth: any program may change them. All processes of ours that write
 * them hold the same lock.
 */
export function openVault({ notes, data }: VaultFolders) {
  const index = openNoteIndex(join(data, 'index.db'));
  const log = openAccessLog(join(data, 'access.db'));
  // The latest refresh, to which the next one is chained.
  let refreshed: Promise<boolean> = Promise.resolve(false);

  const locked = <T>(act: () => T): T => withFileLock(join(data, 'vault'), act);
  // A name must be in the index or pass isSlug before it becomes a path. Otherwise "../outside"
  // would lead out of the folder. Undefined also stands for a note that cannot be read.
  const textOf = (slug: string) =>
    index.summary(slug) || isSlug(slug) ? readNoteFile(noteFile(notes, slug)) : undefined;
  const archiveFile = (slug: string) => noteFile(join(notes, ARCHIVE), slug);

  async function lookAgain(files?: Iterable<string>): Promise<boolean> {
    const known = index.stamps();
    const some = files && slugsBehind(notes, files);
    const slugs = some ?? (await listSlugs(notes));
    const present = new Set(slugs);
    // Only a full listing can tell that a note is gone. When just some files are looked at, the
    // absence of all others means nothing.
    const gone = some ? [] : [...known.keys()].filter((slug) => !present.has(slug));
    if (gone.length > 0) index.change(() => gone.forEach(index.remove));
    let isChanged = gone.length > 0;
    for await (const changed of changedNotes(notes, slugs, known)) {
      index.change(() => {
        for (const { slug, stamp, changedAt, text } of changed) {
          // Undefined text means that there is no note to read here, so its entry goes as well.
          if (text === undefined) index.remove(slug);
          else index.put(slug, stamp, dated(text, slug, changedAt));
        }
      });
      isChanged = true;
    }
    return isChanged;
  }
  /**
   * Takes over what other programs have changed, in these files or in all. Answers whether there was anything.
   */
  function refresh(files?: Iterable<string>): Promise<boolean> {
    // Refreshes run one after the other, so two never work from the same old stamps. A failed one
    // does not stop the next, but its own caller still gets the error.
    refreshed = refreshed.catch(() => false).then(() => lookAgain(files));
    return refreshed;
  }

  /** An index entry without a stamp is read again with the next refresh. */
  function put(slug: string, text: string): void {
    index.change(() => index.put(slug, '', dated(text, slug, new Date().toISOString())));
  }
  /** Repeats the change when another program has written the file meanwhile. */
  function change(slug: string, changed: (text: string) => string): void {
    const path = noteFile(notes, slug);
    mkdirSync(dirname(path), { recursive: true });
    for (;;) {
      const found = readNoteFile(path);
      // A missing file counts as empty text. The callback may run several times, so it must work
      // only from the text it is given.
      const text = changed(found ?? '');
      // The lock does not stop an editor or another foreign program. The file is therefore
      // compared with what was read, and if it differs the loop starts again from the newer text
      // instead of overwriting it.
      if (writeFileWholeSync(path, text, undefined, () => readNoteFile(path) === found)) {
        put(slug, text);
        return;
      }
    }
  }
  // With "beans" and "beans-2" taken, the answer is "beans-3". Callers hold the lock, so that no
  // other process of ours takes the name before it is used.
  function freeSlug(name: string, isTaken: (slug: string) => boolean): string {
    let slug = name;
    for (let count = 2; isTaken(slug); count += 1) slug = `${name}-${count}`;
    return slug;
  }
  // Asks the disk and not the index, which may not know a new file yet.
  const isTaken = (slug: string) => existsSync(noteFile(notes, slug));

  /** Without an agent, the user writes. */
  function write(input: NoteInput, agent?: string): string {
    // Secrets are taken out of what agents write. The user's own text stays as it is.
    const clean = (text: string) => (agent === undefined ? text : scrub(text).text);
    const title = clean(input.title).replace(/\s+/g, ' ').trim();
    const slug = locked(() => {
      const name = input.slug ?? freeSlug(slugOf(title), isTaken);
      // A name that the index already holds is accepted even if isSlug would refuse it, so
      // existing notes can still be changed.
      if (!index.summary(name) && !isSlug(name)) throw new Error(`"${name}" cannot name a note.`);
      change(name, (file) => {
        const current = file ? readNoteText(file, name) : undefined;
        const written = clean(input.body).replace(/\r\n/g, '\n').trim();
        // "unknown" is only what the reader fills in for a missing name, so it must not win over
        // the agent that writes now. A real name stays: a note by claude that codex changes
        // remains claude's, unless the input names another source.
        const known = current?.sourceAgent === 'unknown' ? undefined : current?.sourceAgent;
        // Fields that are not named here keep their place in the front matter. Without tags in the
        // input the old ones stay, while an empty list deletes them. An existing body is joined
        // with the new one, so lines that others added since basedOn are kept.
        return changeNoteText(file, {
          title: title || current?.title || name,
          type: noteTypeOf(input.type),
          ...(input.tags && { tags: input.tags.map((tag) => clean(String(tag))) }),
          sourceAgent: input.sourceAgent ?? known ?? agent ?? 'unknown',
          updatedAt: new Date().toISOString(),
          body: current ? joinLines(input.basedOn?.trim(), current.body, written) : written,
        });
      });
      return name;
    });
    if (agent !== undefined) log.add([{ agent, kind: 'wrote', noteSlug: slug }]);
    return slug;
  }

  function read(slug: string): Note | null {
    const text = textOf(slug);
    if (text === undefined) return null;
    const { body, updatedAt, ...fields } = readNoteText(text, slug);
    // The note's own time comes first, then the one in the index, and the present only for a file
    // that has neither.
    const changedAt = updatedAt ?? index.summary(slug)?.updatedAt ?? new Date().toISOString();
    const frontmatter = { ...fields, updatedAt: changedAt };
    return { slug, filePath: noteFile(notes, slug), body, frontmatter };
  }

  function archive(slugs: readonly string[]): void {
    locked(() => {
      for (const slug of slugs) {
        // A note that is already gone is passed over, so the others are still archived.
        if (textOf(slug) === undefined) continue;
        // The archive may hold an older note of this name, which the move would otherwise
        // overwrite.
        const name = freeSlug(slug, (one) => existsSync(archiveFile(one)));
        move(noteFile(notes, slug), archiveFile(name));
        index.change(() => index.remove(slug));
      }
    });
  }
  async function archived(): Promise<{ readonly slug: string; readonly title: string }[]> {
    const found: { readonly slug: string; readonly title: string }[] = [];
    const folder = join(notes, ARCHIVE);
    // The empty map means that no stamp is known, so all files of the archive are read. The index
    // does not hold them.
    for await (const some of changedNotes(folder, await listSlugs(folder), new Map())) {
      for (const { slug, text } of some) {
        if (text !== undefined) found.push({ slug, title: readNoteText(text, slug).title });
      }
    }
    return found;
  }
  function move(from: string, to: string): void {
    mkdirSync(dirname(to), { recursive: true });
    renameSync(from, to);
  }

  return {
    /** The folder for what belongs to the vault and is no note. */
    data,
    refresh,
    write,
    read,
    archive,
    archived,
    list: index.list,
    graph: index.graph,
    links: index.links,
    search: (query: string, limit = 20): NoteSummary[] => index.search(query, limit),
    /** Marks a note as replaced. */
    supersede(old: string, by: string): void {
      locked(() => {
        // Both are checked before anything is written, so no note points to a replacement that
        // does not exist.
        for (const slug of [old, by]) {
          if (textOf(slug) === undefined) throw new Error(`There is no note "${slug}".`);
        }
        change(old, (file) => changeNoteText(file, { supersededBy: by }));
      });
    },
    /** Brings a note back from the archive, beside a newer one of its name. Answers its name. */
    restore(slug: string): string {
      return locked(() => {
        // The index knows nothing of the archive, so here the name must pass isSlug.
        const text = isSlug(slug) ? readNoteFile(archiveFile(slug)) : undefined;
        if (text === undefined) throw new Error(`There is no archived note "${slug}".`);
        const name = freeSlug(slug, isTaken);
        move(archiveFile(slug), noteFile(notes, name));
        // The move does not alter the text, so what was read before it can go into the index.
        put(name, text);
        return name;
      });
    },
    /** Puts one note in the place of several. The old ones go to the archive, and links to them lead to the new one. */
    merge(slugs: readonly string[], merged: { readonly title: string; readonly body: string }) {
      // The first slug keeps its file and name, and the order of the list decides which one that
      // is.
      const [kept, ...others] = slugs;
      if (kept === undefined || slugs.some((slug) => textOf(slug) === undefined)) {
        throw new Error('One of these notes is no longer there.');
      }
      // archive takes the lock itself, so it runs before the lock below is taken.
      archive(others);
      locked(() => {
        const names = new Set(others);
        const updatedAt = new Date().toISOString();
        const before = textOf(kept) ?? '';
        const lines = new Set(merged.body.split('\n'));
        // A copy of the kept note goes to the archive only if the merged body lacks one of its
        // lines. With "A" and "B" before and "B", "A", "C" after, nothing is lost and no copy is
        // made.
        if (
          readNoteText(before, kept)
            .body.split('\n')
            .some((line) => !lines.has(line))
        ) {
          const copy = archiveFile(freeSlug(kept, (one) => existsSync(archiveFile(one))));
          mkdirSync(dirname(copy), { recursive: true });
          writeFileWholeSync(copy, before);
        }
        // Title, body and time are replaced. Other fields of the kept note, such as its tags,
        // stay.
        change(kept, (file) => changeNoteText(file, { ...merged, updatedAt }));
        // Collected before the loop, because each change below also updates the index.
        const linking = new Set(index.linking(names));
        for (const slug of linking) {
          // Only the body is given, so a renamed link does not make the note look newly updated.
          change(slug, (file) =>
            changeNoteText(file, { body: renameLinks(readNoteText(file, slug).body, names, kept) }),
          );
        }
      });
    },
    /** The files of these notes, for the trash. */
    files: (slugs: readonly string[]) =>
      slugs.flatMap((slug) => (textOf(slug) === undefined ? [] : [noteFile(notes, slug)])),
    /** Deletes every note and what was learned from them. Other files in the folder stay. */
    async reset(): Promise<void> {
      // Notes that other programs have added must be in the index first, as the deletion goes by
      // its list.
      await refresh();
      const old = await archived();
      locked(() => {
        // Deletes by name and not by folder, which is what spares foreign files. With force, a
        // file that is already gone is no error.
        for (const { slug } of index.list()) rmSync(noteFile(notes, slug), { force: true });
        for (const { slug } of old) rmSync(archiveFile(slug), { force: true });
      });
      log.clear();
      // The files are gone now, so this full look removes their entries from the index.
      await refresh();
    },
    log: (uses: readonly Omit<MemoryActivity, 'at'>[]) => log.add(uses),
    activity: log.list,
    uses: log.uses,
    close(): void {
      index.close();
      log.close();
    },
  };
}
export type Vault = ReturnType<typeof openVault>;

/** Notes that were written by hand have no time of their own. */
const dated = (text: string, slug: string, changedAt: string) => {
  const note = readNoteText(text, slug);
  return { ...note, updatedAt: note.updatedAt ?? changedAt };
};
