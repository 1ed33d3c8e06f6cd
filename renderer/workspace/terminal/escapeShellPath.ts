// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal would execute these
const CONTROL = /[\x00-\x08\x0a-\x1f\x7f-\x9f\u2028\u2029]/g;
const IS_WINDOWS = /^([a-z]:[\\/]|\\\\)/i;
const PLAIN_WINDOWS = /^[^\s'$`!*?()[\]{}<>|&;#~=^,@]*$/;
const PLAIN = /^[^"'\\\s$`!*?()[\]{}<>|&;#~=%^,]*$/;

function quoteWindows(path: string): string {
  if (/["%!\u2018-\u201e]/.test(path)) return '';
  if (PLAIN_WINDOWS.test(path)) return path;
  if (path.endsWith('\\')) return '';
  if (!/[$`]/.test(path)) return `"${path}"`;
  return /[&|<>^]/.test(path) ? '' : `'${path.replaceAll("'", "''")}'`;
}

/** Quotes a path so that the shell reads it as one word. Empty when that is not possible safely. */
export function escapeShellPath(path: string): string {
  const clean = path.replace(CONTROL, '');
  // The shell takes a tab for the Tab key, also between quotes, and would complete the text before it.
  if (clean.includes('\t')) return '';
  if (IS_WINDOWS.test(clean)) return quoteWindows(clean);
  if (PLAIN.test(clean)) return clean;
  if (/['\\]/.test(clean)) return clean.replace(/["'\\\s$`!*?()[\]{}<>|&;#~=%^,]/g, '\\$&');
  return `'${clean}'`;
}

/** Several paths as words of a command line, each followed by a blank. Nothing runs. */
export function shellWords(paths: readonly string[]): string {
  return paths
    .map(escapeShellPath)
    .filter(Boolean)
    .map((word) => `${word} `)
    .join('');
}
