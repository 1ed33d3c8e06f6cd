import {
  findMentions,
  type OfficeTicket,
  type ProjectGrant,
  type StaffAgent,
} from '@brenvik/shared-types';

/** What the user has written about some lines of a ticket's code. */
export interface ReviewComment {
  readonly id: string;
  readonly file: string;
  /** The indexes of the first and the last row. */
  readonly from: number;
  readonly to: number;
  /** "lines 12–15". */
  readonly lines: string;
  readonly code: string;
  readonly text: string;
  /** Who should act on it. */
  readonly assignee?: string;
}

export const newCommentId = () =>
  `c-${Date.now()}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

export const firstMentioned = (
  text: string,
  people: readonly StaffAgent[],
  grants: readonly ProjectGrant[],
): string | undefined => findMentions(text, people, grants).agents[0]?.id;

/** The comments that one person gets. */
export interface CommentGroup {
  readonly person: StaffAgent;
  readonly comments: readonly ReviewComment[];
}

export function groupComments(
  comments: readonly ReviewComment[],
  people: readonly StaffAgent[],
): { readonly groups: readonly CommentGroup[]; readonly forNobody: number } {
  const groups = new Map<string, ReviewComment[]>();
  for (const comment of comments) {
    const { assignee = '' } = comment;
    const group = groups.get(assignee);
    if (group) group.push(comment);
    else groups.set(assignee, [comment]);
  }
  const found = [...groups].flatMap(([id, own]) => {
    const person = people.find((agent) => agent.id === id);
    return person ? [{ person, comments: own }] : [];
  });
  const addressed = found.reduce((sum, group) => sum + group.comments.length, 0);
  return { groups: found, forNobody: comments.length - addressed };
}

/** Code with a fence of its own stays inside. */
function fenced(code: string): string {
  const longest = Math.max(2, ...(code.match(/`{3,}/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}diff\n${code}\n${fence}`;
}

export const listComments = (comments: readonly ReviewComment[]) =>
  comments
    .map(
      ({ file, lines, code, text }, index) =>
        `${index + 1}. ${file}${lines && `, ${lines}`}\n${fenced(code)}\n${text}`,
    )
    .join('\n\n');

export const reviewMessage = (
  { ref: { key, title } }: OfficeTicket,
  comments: readonly ReviewComment[],
) =>
  `Review comments on ${key} — ${title}. Do what each one asks, in that file and at those lines; nothing else.\n\n${listComments(comments)}`;

const MOST_TITLE_CHARS = 90;

/** What the user has written first, without those to whom it was said. */
export function firstWords([first]: readonly ReviewComment[]): string {
  const line = first?.text.split('\n', 1)[0] ?? '';
  return line.replace(/@\S+\s*/g, '').trim() || (first?.file ?? '');
}

export const reviewTitle = (key: string, comments: readonly ReviewComment[]) =>
  `Review ${key}: ${firstWords(comments)}`.slice(0, MOST_TITLE_CHARS);
