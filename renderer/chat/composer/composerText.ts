import type { FileStatus } from '@brenvik/shared-types';

interface SlashCommand {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly insertText: string;
}
const command = (id: string, description: string, insertText = `/${id}`): SlashCommand => ({
  id,
  label: `/${id}`,
  description,
  insertText,
});

/** The commands that the composer offers after a "/". */
const SLASH_COMMANDS: readonly SlashCommand[] = [
  command('plan', 'Create a read-only plan before making changes'),
  command('review', 'Review the current uncommitted changes', 'Review my open changes'),
  command('explain', 'Explain this codebase and its architecture', 'Explain this codebase'),
  command('changes', 'Summarize recent project changes', 'What changed recently?'),
  command('entry', 'Find where execution starts', 'Find the entry point'),
  command('compact', 'Fold earlier turns into a summary now'),
  command('model', 'Choose the model for this chat'),
  command('export', 'Copy this chat as Markdown'),
  command('clear', 'Start a new chat'),
];

export function matchingSlashCommands(word: string): readonly SlashCommand[] {
  const wanted = word.toLowerCase();
  return SLASH_COMMANDS.filter(
    ({ id, description }) => id.includes(wanted) || description.toLowerCase().includes(wanted),
  );
}

export type ChatCommand = 'clear' | 'compact' | 'model' | 'export';
const CHAT_COMMANDS: Readonly<Partial<Record<string, ChatCommand>>> = {
  clear: 'clear',
  new: 'clear',
  compact: 'compact',
  model: 'model',
  export: 'export',
};

/** The command that the chat runs itself when the draft is only this word. */
export function parseSlashCommand(draft: string): ChatCommand | undefined {
  const word = /^\s*\/([a-z]+)\s*$/i.exec(draft)?.[1]?.toLowerCase();
  return word && Object.hasOwn(CHAT_COMMANDS, word) ? CHAT_COMMANDS[word] : undefined;
}

/**
 * The message without its /plan command. The command is the first word, or the last one after a blank. Undefined when
 * there is none.
 */
export function stripPlanCommand(draft: string): string | undefined {
  const first = /^\s*\/plan(?=\s|$)/i.exec(draft)?.[0];
  // A draft may be very long, and this runs with every key.
  const last = /[ \t]\/plan[ \t]*$/i.exec(draft.slice(-64))?.[0];
  if (first === undefined && last === undefined) return undefined;
  const text =
    first === undefined ? draft.slice(0, -(last ?? '').length) : draft.slice(first.length);
  return text.replace(/[ \t]*\n\s*\n/g, '\n').trim();
}

/** Suggestions in an empty chat. A click sends the title as a message. */
export const STARTER_PROMPTS = [
  { title: 'Explain this codebase', subtitle: 'architecture overview' },
  { title: 'What changed recently?', subtitle: 'recent commits' },
  { title: 'Find the entry point', subtitle: 'where execution starts' },
  { title: 'Review my open changes', subtitle: 'working tree' },
] as const;

interface TextRange {
  readonly start: number;
  readonly end: number;
}
export interface EditedText {
  readonly value: string;
  readonly caret: number;
}

export function insertCompletion(
  value: string,
  { start, end }: TextRange,
  text: string,
  addBlank = true,
): EditedText {
  const rest = value.slice(end);
  const inserted = addBlank && !/^\s/.test(rest) ? `${text} ` : text;
  return { value: value.slice(0, start) + inserted + rest, caret: start + inserted.length };
}

export function removeCompletion(value: string, { start, end }: TextRange): EditedText {
  const left = value.slice(0, start).trimEnd();
  const right = value.slice(end).trimStart();
  // The next word can follow at once.
  const joined = left && `${left} `;
  return { value: joined + right, caret: joined.length };
}

/** Spoken words take the place of the selection, apart from the words around it. */
export function insertSpoken(value: string, { start, end }: TextRange, words: string): EditedText {
  const left = value.slice(0, start);
  const right = value.slice(end);
  const before = /\S$/.test(left) ? ' ' : '';
  const after = /^\S/.test(right) ? ' ' : '';
  const inserted = `${left}${before}${words}`;
  return { value: `${inserted}${after}${right}`, caret: inserted.length };
}

/** The search for files after an "@": in the project, or in its open changes ("@diff:tides"). */
export function parseFileQuery(text: string): { source: 'project' | 'diff'; query: string } {
  const query = text.replace(/^\//, '');
  const diff = /^diff(?:$|[:/](.*))$/s.exec(query);
  return diff ? { source: 'diff', query: diff[1] ?? '' } : { source: 'project', query };
}

const STATUS_WORDS: Readonly<Partial<Record<string, string>>> = {
  '?': 'untracked',
  A: 'added',
  D: 'deleted',
  R: 'renamed',
  M: 'modified',
  U: 'conflicted',
};
export function gitStatusWord({
  index,
  working_dir: working,
}: Pick<FileStatus, 'index' | 'working_dir'>): string {
  return STATUS_WORDS[working.trim() || index] ?? 'changed';
}

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'defaultPrevented' | 'isComposing' | 'metaKey' | 'ctrlKey' | 'altKey'
>;
/** Whether a key anywhere in a chat begins a text, which then goes to the composer. */
export const startsTyping = (event: KeyPress) =>
  !event.defaultPrevented &&
  !event.isComposing &&
  !event.metaKey &&
  !event.ctrlKey &&
  !event.altKey &&
  /^[\p{L}@/]$/u.test(event.key);

/** How far a list has to scroll until the row is visible. */
export function scrollIntoViewDelta(
  viewTop: number,
  viewBottom: number,
  rowTop: number,
  rowBottom: number,
  margin = 5,
): number {
  if (rowTop < viewTop) return rowTop - viewTop - margin;
  return rowBottom > viewBottom ? rowBottom - viewBottom + margin : 0;
}
