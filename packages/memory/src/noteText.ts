import { NOTE_LINK, type NoteType } from '@brenvik/shared-types';
import { isMap, parseDocument } from 'yaml';

export interface NoteFields {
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

/** A file that begins with a line "---" may also be plain text. Then all of it is the body. */
function partsOf(file: string) {
  const text = file.replace(/^\uFEFF/, '').replace(/\r\n/g, '\n');
  const found = FRONT_MATTER.exec(text);
  const fields = parseDocument(found?.[1] ?? '');
  const isFrontMatter = found && fields.errors.length === 0 && isMap(fields.contents ?? undefined);
  if (!isFrontMatter) return { fields: parseDocument(''), body: text.trim() };
  return { fields, body: text.slice(found[0].length).trim() };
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
  const { fields, body } = partsOf(file);
  const record: Readonly<Record<string, unknown>> = fields.toJS() ?? {};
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
  const text = `---\n${known.fields.toString({ lineWidth: 0 })}---\n\n${(body ?? known.body).trim()}\n`;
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
