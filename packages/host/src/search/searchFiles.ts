/*
 * Goes through the listed files of a folder one by one, matches them line by line and yields one
 * batch for each text file it could read, an empty one where nothing matched. The next file is
 * read only when the caller asks for more, so a caller that stops early saves the rest.
 */
import { listFiles } from '../files/listFiles';
import { readTextFile } from '../files/textFile';
import { fileFilter } from './fileFilter';
import { linePattern, matchesIn, patiently } from './linePattern';
import type { FoundLines, SearchRequest } from './searchRequest';

/** The search without ripgrep: slower, and with the patterns of this language. */
export async function* searchFiles({ folder, query, options, signal }: SearchRequest): FoundLines {
  const form = linePattern(query, options);
  if (!form.success) throw new Error(form.error);
  const takesPart = fileFilter(options);
  for (const { path, relativePath } of await listFiles(folder)) {
    if (signal.aborted) return;
    if (!takesPart(relativePath)) continue;
    const text = await readTextFile(path).catch(() => undefined);
    if (!text?.success) continue; // gone, closed to us, or no text
    // The "\r" must not stay on the line, or `$` in a pattern would miss the end of lines in files
    // with Windows line breaks.
    const lines = text.content.split(/\r?\n/);
    const found = patiently(() => lines.map((line) => matchesIn(line, form.pattern)));
    yield found.flatMap((matches, index) =>
      matches.length > 0
        ? [{ path: relativePath, line: index + 1, content: lines[index] ?? '', matches }]
        : [],
    );
  }
}
