/** A piece of code, and the class that colours it. */
export type CodeRun = readonly [text: string, color?: string];

/** The same colours as in the editor. */
const COLORS: Readonly<Record<string, string>> = {
  comment: 'faint',
  quote: 'faint',
  doctag: 'faint',
  keyword: 'magenta',
  'template-tag': 'magenta',
  string: 'green',
  addition: 'green',
  regexp: 'cyan',
  char: 'cyan',
  attr: 'cyan',
  attribute: 'cyan',
  'selector-class': 'cyan',
  'selector-id': 'cyan',
  link: 'cyan',
  number: 'yellow',
  literal: 'yellow',
  symbol: 'yellow',
  type: 'blue',
  tag: 'blue',
  name: 'blue',
  section: 'blue',
  'selector-tag': 'blue',
  built_in: 'blue',
  deletion: 'red',
  meta: 'soft',
};
const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#x27;': "'",
};
const PART = /<span class="hljs-([\w-]+)[^>]*>|(<\/span>)|([^<]+)/g;

/** Turns the highlighter's markup into pieces of text, so that no markup reaches the page. */
export function readCodeRuns(markup: string): CodeRun[] {
  const runs: [text: string, color?: string][] = [];
  const open: (string | undefined)[] = [undefined];
  for (const [, kind, end, escaped] of markup.matchAll(PART)) {
    if (kind) open.push(kind === 'subst' ? undefined : (COLORS[kind] ?? open.at(-1)));
    if (end) open.pop();
    if (!escaped) continue;
    const text = escaped.replace(/&[#\w]+;/g, (entity) => ENTITIES[entity] ?? entity);
    const color = open.at(-1);
    const last = runs.at(-1);
    if (last && last[1] === color) last[0] += text;
    else runs.push([text, color]);
  }
  return runs;
}
