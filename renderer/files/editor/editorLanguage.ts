/** What the editor calls a language, and the extensions of its files. */
const EXTENSIONS = {
  typescript: 'ts tsx mts cts',
  javascript: 'js jsx mjs cjs',
  json: 'json jsonc',
  css: 'css',
  scss: 'scss',
  less: 'less',
  html: 'html vue',
  markdown: 'md markdown',
  yaml: 'yml yaml',
  shell: 'sh bash zsh',
  sql: 'sql',
  python: 'py',
  ruby: 'rb',
  go: 'go',
  rust: 'rs',
  java: 'java',
  kotlin: 'kt',
  swift: 'swift',
  c: 'c h',
  cpp: 'cpp hpp',
  ini: 'toml ini',
  xml: 'xml svg',
} as const;

export const EDITOR_LANGUAGES: ReadonlyMap<string, string> = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension) => [extension, language] as const),
  ),
);

/** By the name of the file alone; what is not known is plain text. */
export function editorLanguageFor(path: string): string {
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase();
  return EDITOR_LANGUAGES.get(extension) ?? 'plaintext';
}

/** What language servers call the languages that they know. */
const SERVED = new Map([
  ...['ts', 'mts', 'cts'].map((extension) => [extension, 'typescript'] as const),
  ...['js', 'mjs', 'cjs'].map((extension) => [extension, 'javascript'] as const),
  ['tsx', 'typescriptreact'],
  ['jsx', 'javascriptreact'],
  ['vue', 'vue'],
]);
/** For the project's language server; nothing for a file that none reads. */
export const languageOf = (path: string) => SERVED.get(path.slice(path.lastIndexOf('.') + 1));
