/** The document without the fields between two lines "---" at its start. */
export const stripFrontMatter = (document: string) =>
  document.replace(/^\uFEFF?---\r?\n(?:.*\r?\n)*?---[ \t]*(?:\r?\n|$)\s*/, '');
