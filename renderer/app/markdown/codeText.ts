const LONG_LINES = 22;
const LONG_CHARS = 2400;
const LANGUAGE_CHARS = 24;

/** The language that the first line of a code block names: "TypeScript title=x" is "typescript". */
export const codeLanguageOf = (info = ''): string =>
  /^[a-z\d+#._-]*/.exec(info.trim().toLowerCase())?.[0].slice(0, LANGUAGE_CHARS) ?? '';

const FILE = /\s(?:(?:title|file|filename|path)=)?["']?([\w@.~/-]*\.\w+)["']?(?=\s|:\d|$)/;

/** The file that the first line of a code block names behind the language: "ts src/tides.ts", "ts title=tides.ts". */
export const codeFileOf = (info = ''): string | undefined => FILE.exec(info)?.[1];

export function countCodeLines(code: string): number {
  const text = code.replace(/\n+$/, '');
  if (!code) return 0;
  let lines = 1;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines += 1;
  return lines;
}

/** A long block is first shown in part. */
export const isLongCode = (code: string) =>
  code.length > LONG_CHARS || countCodeLines(code) > LONG_LINES;
