import { NOTE_LINK, type NoteType } from '@brenvik/shared-types';
import { type Document, isMap, parseDocument } from 'yaml';

interface NoteFields {
  readonly title: string;
  readonly type: NoteType;
  readonly tags: readonly string[];
  readonly sourceAgent: string;
  /** ISO 8601 in UTC. Missing in notes that were written by hand. */
  readonly updatedAt?: string;
  readonly supersededBy?: string;
}
export interface NoteText extends NoteFields {
  readonly body: string;
}

export const NOTE_TYPES = [
  'decision',
  'gotcha',
  'convention',
  'insight',
] as const satisfies readonly NoteType[];
export const noteTypeOf = (value: unknown): NoteType =>
  NOTE_TYPES.find((type) => type === value) ?? 'insight';

const FRONT_MATTER = /^---[ \t]*\n([\s\S]*?\n)?---[ \t]*(?:\n|$)/;

/** The parser calls itself for each level, and at thousands of them the whole process ends. */
const isTooDeep = (yaml: string) =>
  yaml.length > 50_000 ||
  (yaml.match(/[[{]/g)?.length ?? 0) > 500 ||
  /^[ \t]*(?:[-?:][ \t]+){20}/m.test(yaml);

interface Fields {
  /** With the comments and the order of a person's own fields. */
  readonly fields: Document;
  readonly record: Readonly<Record<string, unknown>>;
}

/** Undefined for what is no record, and for names that stand for nothing, as in "title: *Always* test". */
function fieldsOf(yaml: string): Fields | undefined {
  if (isTooDeep(yaml)) return undefined;
  const fields = parseDocument(yaml, { logLevel: 'error' });
  if (fields.errors.length > 0) return undefined;
  try {
    const record = fields.toJS();
    if (record === null) return { fields: parseDocument(''), record: {} };
    return isMap(fields.contents ?? undefined) ? { fields, record } : undefined;
  } catch {
    return undefined;
  }
}

/** A file that begins with a line "---" may also be plain text. Then all of it is the body. */
function partsOf(file: string): Fields & { readonly body: string } {
  const text = file.replace(/^\uFEFF/, '').replace(/\r\n/g, '\n');
  const found = FRONT_MATTER.exec(text);
  const known = found && fieldsOf(found[1] ?? '');
  if (!known) return { fields: parseDocument(''), record: {}, body: text.trim() };
  return { ...known, body: text.slice(found[0].length).trim() };
}

const wordsOf = (value: unknown) => {
  const list = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : [];
  return list.map((one) => String(one).trim()).filter(Boolean);
};
const textOf = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

/** Dates may have any form that people write. Lists sort them as text. */
function timeOf(value: unknown): string | undefined {
  const time = Date.parse(textOf(value) ?? '');
  return Number.isNaN(time) ? undefined : new Date(time).toISOString();
}

export function readNoteText(file: string, slug: string): NoteText {
  const { record, body } = partsOf(file);
  const heading = /^#+[ \t]+(.+?)[ \t#]*$/m.exec(body)?.[1];
  const name = slug.split('/').at(-1) ?? slug;
  return {
    title: textOf(record.title) ?? heading ?? name.replace(/[-_]+/g, ' '),
    type: noteTypeOf(record.type),
    tags: wordsOf(record.tags),
    sourceAgent: textOf(record.sourceAgent) ?? 'unknown',
    updatedAt: timeOf(record.updatedAt),
    supersededBy: textOf(record.supersededBy),
    body,
  };
}

/** Changes a note file and keeps what else a person has put into its front matter. */
export function changeNoteText(file: string, { body, ...changes }: Partial<NoteText>): string {
  const known = partsOf(file);
  for (const [name, value] of Object.entries(changes)) {
    const isEmpty = value === undefined || (Array.isArray(value) && value.length === 0);
    if (isEmpty) known.fields.delete(name);
    else known.fields.set(name, value);
  }
  const fields = known.fields.contents
    ? `---\n${known.fields.toString({ lineWidth: 0 })}---\n\n`
    : '';
  const text = `${fields}${(body ?? known.body).trim()}\n`;
  return file.includes('\r\n') ? text.replace(/\r?\n/g, '\r\n') : text;
}

/** What the wiki links of a text name. */
export const linksIn = (body: string): readonly string[] => [
  ...new Set([...body.matchAll(NOTE_LINK)].map(([, target = '']) => target.trim())),
];

export const renameLinks = (body: string, names: ReadonlySet<string>, to: string): string =>
  body.replace(NOTE_LINK, (link, target: string, heading = '', label = '') =>
    names.has(target.trim()) ? `[[${to}${heading}${label}]]` : link,
  );

/** Names of files outside the vault, hidden files and the archive are no notes. */
export const isSlug = (slug: string): boolean =>
  slug.length <= 200 &&
  !/[\\:*?"<>|]|\p{Cc}/u.test(slug) &&
  slug.split('/').every((part) => part.trim() !== '' && !part.startsWith('.')) &&
  slug.split('/')[0] !== 'archive';
