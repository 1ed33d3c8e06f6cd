import { relative, resolve, sep } from 'node:path';
import { readTextFile } from '../../files/textFile';
import type { AgentOrder, SuggestedChange } from '../agentOrder';
import { isInFolder } from '../mayAct';

/** A model would have no room left for its answer. */
const MOST_FILE_CHARS = 60_000;
const MOST_CHARS = 200_000;
/** Nobody reads longer ones before allowing them. */
const LONGEST_BLOCKS = 1_000_000;

/** How a model without tools asks for changes. */
const FORM = `To change files, end your answer with one block for each file, with nothing behind the last one. The user then decides about them.
<brenvik-write path="notes.md">
the whole new content of the file
</brenvik-write>
<brenvik-delete path="old.md"/>
To remove a single line, name it: <brenvik-delete path="notes.md" line="3"/>
Replace only files whose content is given here. Do not say that a change is made.`;

type KnownFiles = ReadonlyMap<string, string>;

/** The files that the user has selected, as the composer lists them. Agents with tools read them by themselves. */
export async function selectedFiles({ folder, messages }: AgentOrder): Promise<KnownFiles> {
  const asked = messages
    .filter(({ role }) => role === 'user')
    .flatMap(({ content }) => [...content.matchAll(/^- @(.+)$/gm)].map(([, path = '']) => path));
  const known = new Map<string, string>();
  let room = MOST_CHARS;
  // The newest message counts most.
  for (const path of new Set(asked.toReversed())) {
    const file = resolve(folder, path);
    if (!(await isInFolder(folder, file))) continue;
    const read = await readTextFile(file).catch(() => undefined);
    const content = read?.success ? read.content : '';
    if (!read?.success || content.length > Math.min(room, MOST_FILE_CHARS)) continue;
    room -= content.length;
    known.set(relative(folder, file).split(sep).join('/'), content);
  }
  return known;
}

export function systemTextWithoutTools(
  { folder, may, instructions, knowledge }: AgentOrder,
  known: KnownFiles,
): string {
  const files = [...known].map(([path, content]) => `<file path="${path}">\n${content}\n</file>`);
  return [
    `You help with the software project in the folder ${folder}. You have no tools: you know only the files that are given here, and run nothing. Answer briefly, in Markdown.`,
    may.edit ? FORM : 'You cannot change files.',
    instructions,
    knowledge,
    ...files,
  ]
    .filter(Boolean)
    .join('\n\n');
}

const BEGIN = /\s{0,9}(?:```\w{0,20}\s{0,4})?<brenvik-(?:write|delete) /;
/** The end of a piece with which a block could begin. */
const PERHAPS = /\s{0,9}(?:`{1,2}|(?:```\w{0,20}\s{0,4})?(?:<[a-z-]{0,16})?)$/;

/** Keeps the blocks out of the streamed reply. What turns out to be none is shown after all. */
export function createSuggestionReader(known: KnownFiles) {
  let held = '';
  let isOver = false;
  return {
    /** Answers what the user should see of a new piece. */
    add(piece: string): string {
      if (isOver) return piece;
      held += piece;
      isOver = held.length > LONGEST_BLOCKS;
      const at = isOver ? held.length : (held.match(BEGIN) ?? held.match(PERHAPS))?.index;
      const shown = held.slice(0, at);
      held = held.slice(shown.length);
      return shown;
    },
    /** A reply that was cut off changes nothing. */
    end(isWhole: boolean): { readonly text: string; readonly changes: readonly SuggestedChange[] } {
      const changes = isWhole ? readBlocks(held, known) : [];
      const text = changes.length > 0 ? '' : held;
      held = '';
      return { text, changes };
    },
  };
}

const DELETE = /^<brenvik-delete path="([^"\n]+)"(?: line="(\d+)")?\s*\/?>(?:<\/brenvik-delete>)?/;
const WRITE = /^<brenvik-write path="([^"\n]+)">\r?\n?/;
const WRITE_END = '</brenvik-write>';

/** Nothing when one of the blocks is broken: half of a change can be worse than none. */
function readBlocks(text: string, known: KnownFiles): readonly SuggestedChange[] {
  const changes: SuggestedChange[] = [];
  const [, inFence] = /^\s*```\w*\s([\s\S]*)```\s*$/.exec(text) ?? [];
  for (let rest = (inFence ?? text).trim(); rest; rest = rest.trimStart()) {
    const [deletion, deleted, line] = DELETE.exec(rest) ?? [];
    const [start, written] = WRITE.exec(rest) ?? [];
    if (deletion && deleted) {
      const path = plainPath(deleted);
      changes.push(line ? { path, line: Number(line), seen: known.get(path) } : { path });
      rest = rest.slice(deletion.length);
    } else if (start && written) {
      const path = plainPath(written);
      const end = endOfWrite(rest);
      if (end < 0) return [];
      const seen = known.get(path);
      changes.push({ path, content: likeBefore(rest.slice(start.length, end), seen), seen });
      rest = rest.slice(end + WRITE_END.length);
    } else return [];
  }
  return changes;
}

const plainPath = (path: string) => path.replace(/^(\.\/)+/, '');

/** The content itself may speak of such blocks, so only an end counts behind which another block or nothing comes. */
function endOfWrite(text: string): number {
  for (let at = text.indexOf(WRITE_END); at >= 0; at = text.indexOf(WRITE_END, at + 1)) {
    if (/^\s*(?:<brenvik-|$)/.test(text.slice(at + WRITE_END.length, at + 200))) return at;
  }
  return -1;
}

/** Models write plain line breaks and end each file with one. */
function likeBefore(content: string, before: string | undefined): string {
  if (before === undefined) return content;
  const ended = before.endsWith('\n') ? content : content.replace(/\n$/, '');
  return before.includes('\r\n') ? ended.replace(/\r?\n/g, '\r\n') : ended;
}
