import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { errorCodeOf, PRIVATE_FILE, PRIVATE_FOLDER, writeFileWholeSync } from '@brenvik/state';

/** One line of a file that the user and the assistant both write: "- rule: Water in the evening" */
export interface Note<Kind extends string = string> {
  /** It follows from the kind and the text, so it changes with them. */
  readonly id: string;
  readonly kind: Kind;
  readonly text: string;
  /** What stands in a comment behind the text. */
  readonly mark: string;
  /** The lines of the file that it takes up: from the first to the one behind the last. */
  readonly lines: readonly [from: number, to: number];
}
interface NoteForm<Kind extends string> {
  readonly kinds: readonly Kind[];
  /** The kind of a line that names none. */
  readonly usual: Kind;
}

const LONGEST_TEXT = 2000;
/** A file may change under our hands this often before we give up. */
const MOST_TRIES = 20;

const MARK = /\s*<!--(.*?)-->\s*$/;
const BULLET = /^\s{0,3}[-*+]\s+/;

/** Everything in the file is a note, but for headings and comments. A line that is not a list item goes on with the one before. */
export function notesIn<Kind extends string>(
  text: string,
  { kinds, usual }: NoteForm<Kind>,
): Note<Kind>[] {
  const found: { from: number; to: number; text: string }[] = [];
  let isComment = false;
  let isOpen = false;
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (isComment || /^\s*<!--/.test(line)) {
      isComment = !line.includes('-->');
      isOpen = false;
    } else if (!line.trim() || /^#{1,6}\s/.test(line)) isOpen = false;
    else if (isOpen && !BULLET.test(line)) {
      const last = found.at(-1);
      if (last) Object.assign(last, { to: index + 1, text: `${last.text} ${line.trim()}` });
    } else {
      found.push({ from: index, to: index + 1, text: line.replace(BULLET, '').trim() });
      isOpen = true;
    }
  }
  const known = new Map<string, number>();
  const names = new RegExp(`^(${kinds.join('|')})\\s*:\\s*(?=\\S)`, 'i');
  return found.map(({ from, to, text: whole }) => {
    const mark = MARK.exec(whole)?.[1]?.trim() ?? '';
    const words = whole.replace(MARK, '');
    const named = names.exec(words);
    const kind = kinds.find((one) => one === named?.[1]?.toLowerCase()) ?? usual;
    const said = words.slice(named?.[0].length ?? 0);
    const hash = createHash('sha256').update(`${kind}\n${said}`).digest('hex').slice(0, 8);
    const before = known.get(hash) ?? 0;
    known.set(hash, before + 1);
    const id = before > 0 ? `${hash}-${before}` : hash;
    return { id, kind, text: said, mark, lines: [from, to] };
  });
}

/** What is written fits on one line, and opens no comment. */
export const asNoteText = (text: string) =>
  text
    .replace(/<!--|-->/g, ' ')
    .replace(/[\s\p{C}]+/gu, ' ')
    .trim()
    .slice(0, LONGEST_TEXT);

export const noteLine = ({ kind, text, mark }: Pick<Note, 'kind' | 'text' | 'mark'>) =>
  `- ${kind}: ${text}${mark && ` <!-- ${mark} -->`}`;

/** Replaces the lines of a note. Without a new line, the note is removed. Everything else in the file stays as it is. */
export function withLine(text: string, { lines: [from, to] }: Note, line?: string): string {
  const all = text.split('\n');
  all.splice(from, to - from, ...(line === undefined ? [] : [line]));
  return all.join('\n');
}

export const withNewLine = (text: string, line: string) =>
  `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${line}\n`;

export function readNoteFile(path: string): { readonly text: string; readonly changedAt: number } {
  try {
    return { text: readFileSync(path, 'utf8'), changedAt: statSync(path).mtimeMs };
  } catch (error) {
    if (errorCodeOf(error) === 'ENOENT') return { text: '', changedAt: 0 };
    throw error;
  }
}

/** `change` is asked again when the user has saved the file meanwhile. Undefined leaves the file alone. */
export function changeNoteFile(path: string, change: (text: string) => string | undefined): void {
  mkdirSync(dirname(path), { recursive: true, mode: PRIVATE_FOLDER });
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    const { text } = readNoteFile(path);
    const next = change(text);
    if (next === undefined || next === text) return;
    const isSame = () => readNoteFile(path).text === text;
    if (writeFileWholeSync(path, next, PRIVATE_FILE, isSame)) return;
  }
  throw new Error(`Another program keeps changing ${path}.`);
}
