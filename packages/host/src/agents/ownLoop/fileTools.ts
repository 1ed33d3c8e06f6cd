/*
 * Gives the model tools to read, list, search, edit and write files. Each tool first turns the
 * given path into an absolute one through pathIn, which refuses places outside the allowed
 * folders. The two that change files then ask for permission through allowEdit before they touch
 * anything. Refusals are thrown as ToolError, in words that tell the model what to try next.
 * Results are bounded, and say so when something was left out.
 */
import { mkdir, stat } from 'node:fs/promises';
import { dirname, relative, resolve } from 'node:path';
import { listPaths } from '../../files/listFiles';
import { readTextFile, writeTextFile } from '../../files/textFile';
import { searchLines } from '../../search/searchLines';
import type { AgentOrder } from '../agentOrder';
import { isInFolder, mayAct } from '../mayAct';
import type { Message } from '../program/startProgram';
import { clipEdit } from '../traceEdit';
import { MOST_CHARS, positive, type Tool, ToolError, text } from './tool';

const MOST_LINES = 1000;
const LONGEST_LINE = 1000;
const MOST_MATCHES = 200;
const MOST_FILES = 500;

type Folders = Pick<AgentOrder, 'folder' | 'reads'>;

/**
 * A relative path starts at the project folder, an absolute one stands for itself, and no path
 * means the folder. The result has to lie in the folder or in one of the extra folders for
 * reading. Callers that change files pass no "reads", so those folders stay closed to them.
 */
async function pathIn({ folder, reads = [] }: Folders, input: Message): Promise<string> {
  const path = resolve(folder, typeof input.path === 'string' ? input.path : '.');
  for (const allowed of [folder, ...reads]) if (await isInFolder(allowed, path)) return path;
  throw new ToolError(`"${path}" lies outside of ${folder}. Use only files inside.`);
}

/**
 * Checks for a missing file and for a folder first, because each needs a different hint to the
 * model.
 */
async function contentOf(path: string): Promise<string> {
  const info = await stat(path).catch(() => undefined);
  if (!info) throw new ToolError(`There is no file "${path}". Use List to see what there is.`);
  if (info.isDirectory()) throw new ToolError(`"${path}" is a folder. Use List to see its files.`);
  const file = await readTextFile(path);
  if (!file.success) throw new ToolError(file.error);
  return file.content;
}

/**
 * Returns only if the edit is allowed. It throws otherwise, so callers need no check of their own
 * but must await it before they write.
 */
async function allowEdit(order: AgentOrder, tool: string, path: string): Promise<void> {
  const question = { tool, detail: path, signal: order.signal };
  const verdict = await mayAct(order, { kind: 'edit', paths: [path] }, question);
  if (!verdict.allowed) throw new ToolError(verdict.reason);
}

/**
 * Finds places that do not overlap: "aa" in "aaaa" gives 0 and 2. The part must not be empty,
 * since the search would then stay at the same position and not end.
 */
function positionsOf(content: string, part: string): number[] {
  const positions: number[] = [];
  for (let at = content.indexOf(part); at >= 0; at = content.indexOf(part, at + part.length)) {
    positions.push(at);
  }
  return positions;
}

const lineAt = (content: string, position: number) => content.slice(0, position).split('\n').length;

export const fileTools: Readonly<Record<string, Tool>> = {
  Read: {
    description: 'Reads a text file. Each line begins with its number and a tab.',
    input: {
      path: ['string', 'The file'],
      from: ['integer', 'The first line, 1 if not given'],
      lines: ['integer', `How many lines, ${MOST_LINES} if not given`],
    },
    required: ['path'],
    isOffered: () => true,
    async run(input, order) {
      const lines = (await contentOf(await pathIn(order, input))).split('\n');
      const from = positive(input.from, 1);
      // Lines are counted from 1 and the array from 0, so from 2 with 1 line takes only index 1.
      const part = lines.slice(from - 1, from - 1 + positive(input.lines, MOST_LINES));
      // Even an empty file has one empty line after the split, so this is reached only by a start
      // behind the end.
      if (part.length === 0) throw new ToolError(`The file has only ${lines.length} lines.`);
      let told = '';
      let next = from;
      for (const line of part) {
        // Checked before a line is added, so the text can pass the limit by one line. That line is
        // itself cut to 1000 characters.
        if (told.length > MOST_CHARS) break;
        told += `${next}\t${line.slice(0, LONGEST_LINE)}${line.length > LONGEST_LINE ? '…' : ''}\n`;
        next += 1;
      }
      // Here "next" is the first line that was not told. With 4 lines and next at 3, 4 - 3 + 1 = 2
      // are left. A break at the end of the file counts as one more, empty line.
      const rest = lines.length - next + 1;
      return { text: rest > 0 ? `${told}[${rest} more lines, from line ${next}]` : told };
    },
  },
  List: {
    description: 'Lists the files of a folder and of the folders inside, without ignored files.',
    input: { path: ['string', 'The folder, the whole project if not given'] },
    required: [],
    isOffered: () => true,
    async run(input, order) {
      const path = await pathIn(order, input);
      const info = await stat(path).catch(() => undefined);
      if (!info?.isDirectory()) throw new ToolError(`There is no folder "${path}".`);
      const files: string[] = [];
      let count = 0;
      for await (const paths of listPaths(path)) {
        // Once the list is full the slice is empty, but the counting goes on. With 620 files, 500
        // are listed and 120 are told as the rest.
        files.push(...paths.slice(0, MOST_FILES - files.length));
        count += paths.length;
      }
      // Taken before the note is pushed, which would otherwise count as a file.
      const rest = count - files.length;
      if (rest > 0) files.push(`[${rest} more. List a folder inside, or use Search.]`);
      return { text: files.join('\n') || 'The folder is empty.' };
    },
  },
  Search: {
    description: 'Searches the contents of files for a regular expression.',
    input: {
      pattern: ['string', 'The regular expression'],
      path: ['string', 'The folder, the whole project if not given'],
      files: ['string', 'Only in these files: "*.ts", "src/**"'],
    },
    required: ['pattern'],
    isOffered: () => true,
    async run(input, order) {
      const { folder, signal } = order;
      const options = {
        caseSensitive: true,
        wholeWord: false,
        useRegex: true,
        includePattern: typeof input.files === 'string' ? input.files : '',
        excludePattern: '',
      };
      const place = await pathIn(order, input);
      const info = await stat(place).catch(() => undefined);
      if (!info?.isDirectory()) throw new ToolError(`There is no folder "${place}".`);
      const request = { folder: place, query: text(input, 'pattern'), options, signal };
      const found: string[] = [];
      for await (const lines of searchLines(request)) {
        for (const { path, line, content } of lines) {
          // Hits are found relative to the searched folder but told relative to the project, so
          // that the model can hand the path to Read: "a.ts" found in "src" becomes "src/a.ts".
          found.push(`${relative(folder, resolve(place, path))}:${line}: ${content.slice(0, 300)}`);
        }
        // Looked at after a whole batch, so there can be more than 200 by now; the slice below
        // cuts them. Leaving the loop also closes the search.
        if (found.length >= MOST_MATCHES) break;
      }
      if (found.length === 0) return { text: 'Nothing was found.' };
      const told = found.slice(0, MOST_MATCHES).join('\n');
      const isCut = found.length > MOST_MATCHES;
      return { text: isCut ? `${told}\n[There are more. Search more exactly.]` : told };
    },
  },
  Edit: {
    description: 'Replaces a text in a file. The old text must occur exactly once.',
    input: {
      path: ['string', 'The file'],
      old: ['string', 'The old text, exactly as in the file, without line numbers'],
      new: ['string', 'The new text'],
      all: ['boolean', 'Replaces the old text wherever it occurs'],
    },
    required: ['path', 'old', 'new'],
    isOffered: ({ edit }) => edit,
    async run(input, order) {
      // Only the project folder counts here, not the extra folders for reading.
      const path = await pathIn({ folder: order.folder }, input);
      await allowEdit(order, 'Edit', path);
      const content = await contentOf(path);
      // Models write plain line breaks, also for files of Windows.
      const inFile = (part: string) =>
        content.includes('\r\n') ? part.replace(/\r?\n/g, '\r\n') : part;
      // In a file with \r\n, "first line\nsecond" is looked for as "first line\r\nsecond". The new
      // text is converted too, so the file does not end up with mixed line breaks.
      const before = inFile(text(input, 'old'));
      const after = inFile(text(input, 'new'));
      // Has to come before positionsOf, which would not end with an empty text.
      if (!before) throw new ToolError('"old" is empty. Use Write for a new file.');
      const positions = positionsOf(content, before);
      if (positions.length === 0) {
        throw new ToolError(
          'The old text is not in the file. Read the file again, and copy it exactly.',
        );
      }
      // Names at most 20 lines, so that a very common text does not flood the answer.
      if (positions.length > 1 && input.all !== true) {
        const lines = positions.slice(0, 20).map((position) => lineAt(content, position));
        throw new ToolError(
          `The old text begins in the lines ${lines.join(', ')}. Add the lines around the one you mean, or set "all".`,
        );
      }
      const [first = 0] = positions;
      // Joined by hand, not with replace(), because that would read signs like "$&" in the new
      // text as patterns.
      const changed =
        input.all === true
          ? content.split(before).join(after)
          : content.slice(0, first) + after + content.slice(first + before.length);
      await writeTextFile(path, changed);
      return { text: 'Changed.', edit: clipEdit({ path, before, after }) };
    },
  },
  Write: {
    description: 'Writes a whole file, new or not. Use Edit for small changes.',
    input: { path: ['string', 'The file'], content: ['string', 'Its whole content'] },
    required: ['path', 'content'],
    isOffered: ({ edit }) => edit,
    async run(input, order) {
      const path = await pathIn({ folder: order.folder }, input);
      const after = text(input, 'content');
      await allowEdit(order, 'Write', path);
      const known = await stat(path).catch(() => undefined);
      // The old content is needed to show the change. If a folder stands there, or the content
      // cannot be read, contentOf throws and nothing is overwritten.
      const before = known ? await contentOf(path) : '';
      // Creates missing parent folders, and does nothing if they exist. It comes after the
      // permission, so a refusal leaves no empty folders behind.
      await mkdir(dirname(path), { recursive: true });
      await writeTextFile(path, after);
      return { text: 'Written.', edit: clipEdit({ path, before, after }) };
    },
  },
};
