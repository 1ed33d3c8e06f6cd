import { type ChangeGroup, fieldsOf, textOf } from '@brenvik/shared-types';

/** Files are named by their numbers, as models write long paths with mistakes. */
export const GROUPS_FORM =
  'Divide these changes into git commits, so that each commit is about one thing. Most often that is one to five commits. Answer only with JSON: [{"files": [1, 2], "message": "a first line of at most 72 characters", "body": "only where the reason is not plain"}]. Put the number of each file into one commit.';

/** Reads the groups out of a model's answer. Files that it forgot are the last group. Nothing when there is no list. */
export function readChangeGroups(
  answer: string,
  paths: readonly string[],
): readonly ChangeGroup[] | undefined {
  const told = parseList(answer);
  if (!told) return undefined;
  const left = new Set(paths);
  const groups = told.flatMap((entry): ChangeGroup[] => {
    const { files, message, body } = fieldsOf(entry);
    const named = (Array.isArray(files) ? files : []).map(
      (file) => paths[Number(file) - 1] ?? file,
    );
    const own = [...new Set(named)].filter((path): path is string => left.has(path));
    const text = textOf(message)?.trim();
    if (own.length === 0 || !text) return [];
    for (const path of own) left.delete(path);
    const more = textOf(body)?.trim();
    return [{ files: own, message: text, ...(more && { body: more }) }];
  });
  if (groups.length === 0) return undefined;
  return left.size > 0 ? [...groups, { files: [...left], message: 'Other changes' }] : groups;
}

/** Models write a sentence before the list, fence it, or put it into a record. */
function parseList(answer: string): readonly unknown[] | undefined {
  const list = answer.slice(answer.indexOf('['), answer.lastIndexOf(']') + 1);
  try {
    const told: unknown = JSON.parse(list);
    return Array.isArray(told) ? told : undefined;
  } catch {
    return undefined;
  }
}
