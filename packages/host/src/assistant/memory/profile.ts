import { join } from 'node:path';
import type { AssistantProfile } from '@brenvik/shared-types';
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

export const PROFILE_KINDS = ['preference', 'correction', 'fact'] as const;
export type ProfileKind = (typeof PROFILE_KINDS)[number];
const FORM = { kinds: PROFILE_KINDS, usual: 'preference' } as const;

const INTRODUCTION = `<!--
What Brenvik's assistant knows about you. It reads this file in every conversation. Change it as you like: each line is one
entry, and can begin with its kind: preference, correction or fact.
-->
`;

/** "2026-12-31, said 3 times" */
function factsOf({ mark }: Note, changedAt: number) {
  const at = Date.parse(/\d{4}-\d\d-\d\d/.exec(mark)?.[0] ?? '');
  const said = Number(/said (\d+)/.exec(mark)?.[1] ?? 1);
  return { at: Number.isNaN(at) ? changedAt : at, said };
}
function markOf(said: number): string {
  const day = new Date().toISOString().slice(0, 10);
  return said > 1 ? `${day}, said ${said} times` : day;
}
const sameWords = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** What the assistant has learned about the user, in a plain file. */
export function openProfile(stateDir: string) {
  const file = join(stateDir, 'assistant-memory', 'about-you.md');
  const notes = () => notesIn(readNoteFile(file).text, FORM);

  return {
    file,
    /** The file is made here, so that the user can begin to write in it. */
    entries(): AssistantProfile['entries'] {
      changeNoteFile(file, (text) => text || INTRODUCTION);
      const { text, changedAt } = readNoteFile(file);
      return notesIn(text, FORM).map((note) => ({
        ...{ text: note.text, kind: note.kind },
        ...factsOf(note, changedAt),
      }));
    },
    notes,
    knows: (text: string) => notes().some((note) => sameWords(note.text, asNoteText(text))),
    /** A line that is known already is counted. */
    add(kind: ProfileKind, given: string): void {
      const text = asNoteText(given);
      if (!text) throw new Error('There is nothing to remember.');
      changeNoteFile(file, (before) => {
        const known = notesIn(before, FORM).find((note) => sameWords(note.text, text));
        if (!known) {
          return withNewLine(before || INTRODUCTION, noteLine({ kind, text, mark: markOf(1) }));
        }
        const mark = markOf(factsOf(known, 0).said + 1);
        return withLine(before, known, noteLine({ ...known, mark }));
      });
    },
    /** With `isExact`, the line that equals the text. Otherwise every line that contains it. */
    forget(match: string, isExact: boolean): void {
      const isMeant = ({ text }: Note) => (isExact ? text === match : text.includes(match));
      if (!match) return;
      changeNoteFile(file, (before) =>
        notesIn(before, FORM)
          .filter(isMeant)
          // From the end, so that the numbers of the other lines stay right.
          .reduceRight((text, note) => withLine(text, note), before),
      );
    },
  };
}
export type Profile = ReturnType<typeof openProfile>;
