// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones that a terminal would obey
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

/** A path as the shell takes it for one word; empty when it cannot be written safely. */
export function escapeShellPath(path: string): string {
  const clean = path.replace(CONTROL, '');
  // A tab reaches the shell as the Tab key, also between quotes, and completes whatever stands there.
  if (clean.includes('\t')) return '';
  if (IS_WINDOWS.test(clean)) return quoteWindows(clean);
  if (PLAIN.test(clean)) return clean;
  if (/['\\]/.test(clean)) return clean.replace(/["'\\\s$`!*?()[\]{}<>|&;#~=%^,]/g, '\\$&');
  return `'${clean}'`;
}

/** Several paths as words of one command line, each followed by a blank; nothing is run. */
export function shellWords(paths: readonly string[]): string {
  return paths
    .map(escapeShellPath)
    .filter(Boolean)
    .map((word) => `${word} `)
    .join('');
}
