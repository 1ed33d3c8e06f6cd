/*
 * Keeps one text file of short entries for each project under the state folder, and reads it again
 * on each call instead of caching it. Adding, editing and removing share one helper, which
 * rewrites the text, tells the `changed` listener when an entry was really written, and turns a
 * thrown error into a result with a reason. Editing and removing look up the id in the text being
 * rewritten, so an id from an earlier read may no longer match.
 */
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ContextKind, WorkingContext } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types';
import { resolveProject } from '@brenvik/state';
import {
  asNoteText,
  changeNoteFile,
  type Note,
  noteLine,
  notesIn,
  readNoteFile,
  withLine,
  withNewLine,
} from './noteFile';

export const CONTEXT_KINDS: readonly ContextKind[] = [
  'objective',
  'rule',
  'resource',
  'question',
  'note',
];
const FORM = { kinds: CONTEXT_KINDS, usual: 'note' } as const;
const ASSISTANT = 'assistant';

const INTRODUCTION = `<!--
Brenvik's assistant reads this file in every conversation about the project, and writes here, too. Change it as you like.
Each line is one entry, and can begin with its kind: objective, rule, resource, question or note.
-->
`;

type Author = 'user' | typeof ASSISTANT;
export type Told = { readonly ok: boolean; readonly detail: string };

const GONE = 'This entry has changed or is gone. Look again.';

/** The working context of each project, in one plain file. The file is all there is: nothing of it is kept elsewhere. */
export function openProjectNotes(stateDir: string, changed: (projectPath: string) => void) {
  const folder = join(stateDir, 'assistant-memory', 'projects');

  /** A project keeps its file when its folder is renamed. */
  function fileOf(projectPath: string): string {
    // The first eight characters of the resolved project id end the name, and the lookup below
    // compares only this ending. An id that begins with 1a2b3c4d gives `shop-1a2b3c4d.md`, which
    // is still found once the folder is called `store`, provided the id stays the same.
    const end = `-${resolveProject(stateDir, projectPath).slice(0, 8)}.md`;
    let names: string[] = [];
    try {
      names = readdirSync(folder);
    } catch {
      // No project has notes yet.
    }
    const name = names.find((one) => one.endsWith(end));
    // The folder's name counts only while no file exists. Other characters than letters, digits,
    // dots, underscores and hyphens become underscores, so `my app` begins as `my_app`.
    return join(
      folder,
      name ?? `${basename(projectPath).replace(/[^\p{L}\p{N}._-]/gu, '_')}${end}`,
    );
  }
  const entriesIn = (text: string) => notesIn(text, FORM);

  function change(
    projectPath: string,
    done: string,
    next: (text: string) => string | undefined,
  ): Told {
    // Set inside the callback, because `next` reports a missing entry by returning undefined, and
    // that must end as GONE and not as success.
    let isDone = false;
    try {
      changeNoteFile(fileOf(projectPath), (text) => {
        const written = next(text || INTRODUCTION);
        isDone = written !== undefined;
        return written;
      });
    } catch (error) {
      return { ok: false, detail: messageOf(error) };
    }
    if (!isDone) return { ok: false, detail: GONE };
    // Both failures have returned by now, so the listener hears only of entries that were written.
    changed(projectPath);
    return { ok: true, detail: done };
  }
  // The user's lines carry no mark. `context` takes every mark other than the assistant's for the
  // user's, so a line typed by hand counts as theirs.
  const markOf = (author: Author) => (author === ASSISTANT ? ASSISTANT : '');

  return {
    /** The file is made here, so that the user can begin to write in it. */
    context(projectPath: string): WorkingContext {
      const file = fileOf(projectPath);
      changeNoteFile(file, (text) => text || INTRODUCTION);
      const entries = entriesIn(readNoteFile(file).text).map(({ id, kind, text, mark }) => ({
        ...{ id, kind, text, source: mark === ASSISTANT ? ASSISTANT : 'user' },
      }));
      return { entries, file };
    },
    entries: (projectPath: string): readonly Note<ContextKind>[] =>
      entriesIn(readNoteFile(fileOf(projectPath)).text),
    add(projectPath: string, kind: ContextKind, given: string, author: Author): Told {
      const text = asNoteText(given);
      if (!text) return { ok: false, detail: 'There is nothing to add.' };
      // The type of `kind` does not exist at run time, so a wrong word is answered with the list
      // of kinds.
      if (!CONTEXT_KINDS.includes(kind)) {
        return { ok: false, detail: `The kinds are: ${CONTEXT_KINDS.join(', ')}.` };
      }
      const line = noteLine({ kind, text, mark: markOf(author) });
      return change(projectPath, 'Noted.', (file) => withNewLine(file, line));
    },
    edit(projectPath: string, id: string, given: string, author: Author): Told {
      const text = asNoteText(given);
      if (!text) {
        return { ok: false, detail: 'An entry cannot be emptied — remove it instead.' };
      }
      return change(projectPath, 'Changed.', (file) => {
        const entry = entriesIn(file).find((one) => one.id === id);
        // The entry keeps its kind but takes the mark of whoever edits it: an assistant's line
        // that the user rewords becomes the user's. Without a match, undefined passes through to
        // `change`.
        return entry && withLine(file, entry, noteLine({ ...entry, text, mark: markOf(author) }));
      });
    },
    remove: (projectPath: string, id: string): Told =>
      change(projectPath, 'Removed.', (file) => {
        const entry = entriesIn(file).find((one) => one.id === id);
        return entry && withLine(file, entry);
      }),
  };
}
export type ProjectNotes = ReturnType<typeof openProjectNotes>;
