/*
 * Answers questions about a repository's past by running git and parsing what it prints. Commit
 * lists pass through `listGraph`, which reads NUL-separated fields, while file lists pass through
 * `readChangedFiles` and patches through `diffAnswer`. Names of commits and branches that come
 * from a caller go through `refuseOptions` before they reach git, except the search text, which is
 * either attached to its option or matched as a hash. A failed git run is mostly handed back as
 * the answer, and functions that start several runs at once return the first failure in a fixed
 * order.
 */
import type {
  Commit,
  CommitDetails,
  CommitFile,
  CommitSearch,
  FileDiff,
  GitResult,
  GraphCommit,
} from '@brenvik/shared-types';
import { failure } from '@brenvik/shared-types';
import { diffAnswer, PLAIN_DIFF, PLAINLY, SHOWN } from './readDiff';
import type { Repository } from './repository';
import { type GitOutput, refuseOptions, runGit } from './runGit';

/** No commit holds a NUL, whatever its author wrote. */
const FIELDS = ['%H', '%aI', '%an', '%ae', '%P', '%D', '%s'];
/**
 * With "-z" git ends each commit with a NUL too, so the output is one flat row of fields, seven to
 * a commit. Adding a field to the list also means adding it to the destructuring in `readCommits`,
 * in the same place.
 */
const FORMAT = `--format=${FIELDS.join('%x00')}`;
/** Of a merge, what it brought to its first parent. */
const AGAINST_FIRST = '--diff-merges=first-parent';

const MOST_COMMITS = 10_000;
/**
 * Without a count it is 100; 2.9 becomes 2, and 50000 becomes 10000. A negative count becomes 0,
 * because git takes a negative one as no limit.
 */
export const atMost = (count = 100) =>
  `--max-count=${Math.min(Math.max(Math.trunc(count), 0), MOST_COMMITS)}`;

function readCommits(output: string): GraphCommit[] {
  const values = output.split('\0');
  // The last NUL leaves an empty value behind: two commits give 15 values, and 15 / 7 rounds down
  // to 2. Empty output gives one value and so no commits.
  return Array.from({ length: Math.floor(values.length / FIELDS.length) }, (_, index) => {
    const [hash = '', date = '', author_name = '', author_email = '', parents, refs, message = ''] =
      values.slice(index * FIELDS.length, (index + 1) * FIELDS.length);
    // Splitting an empty text gives one empty string, which the filter drops, so a first commit
    // has no parents rather than a nameless one.
    return {
      ...{ hash, date, message, author_name, author_email },
      parents: parents?.split(' ').filter(Boolean) ?? [],
      refs: refs?.split(', ').filter(Boolean) ?? [],
    };
  });
}
const plain = ({ parents: _, refs: __, ...commit }: GraphCommit): Commit => commit;

/** Commits, newest first; before the first one there are none. */
export async function listGraph(
  { root }: Repository,
  args: readonly string[],
  paths: readonly string[] = [],
): Promise<GitResult<{ readonly commits: readonly GraphCommit[] }>> {
  const log = await runGit(root, ['log', '-z', FORMAT, ...args, '--', ...paths]);
  if (log.success) return { success: true, commits: readCommits(log.stdout) };
  // Git fails when the branch has no commit yet; these messages become an empty list, and other
  // errors are passed on.
  return /does not have any commits yet|bad default revision/.test(log.error)
    ? { success: true, commits: [] }
    : log;
}

export async function listCommits(
  repository: Repository,
  args: readonly string[],
  paths?: readonly string[],
): Promise<GitResult<{ readonly commits: readonly Commit[] }>> {
  const found = await listGraph(repository, args, paths);
  return found.success ? { success: true, commits: found.commits.map(plain) } : found;
}

/** What "--raw --numstat -z" lists: first each file's kind of change, then each one's lines. */
export function readChangedFiles(output: string): CommitFile[] {
  const files: { path: string; status: string; added: number; removed: number }[] = [];
  // The loop and the `next` calls below share one iterator, so names taken inside an entry are not
  // read again as entries of their own.
  const fields = output.split('\0').values();
  let counted = 0;
  for (const entry of fields) {
    const field = entry.replace(/^\n/, ''); // between a commit and its files
    if (field.startsWith(':')) {
      // The kind is the last word before the name, perhaps with a likeness: "R075" gives "R".
      const status = field.split(' ').at(-1)?.charAt(0) ?? '';
      const [first = ''] = [fields.next().value];
      // A rename or copy is followed by its old name and then its new one; the new one is kept.
      const path = /[RC]/.test(status) ? (fields.next().value ?? '') : first;
      files.push({ path, status, added: 0, removed: 0 });
      continue;
    }
    // For a renamed file the name is empty here. A binary file has "-" for both counts, which ends
    // up as 0.
    const [, added, removed, name] = /^(\d+|-)\t(\d+|-)\t(.*)$/s.exec(field) ?? [];
    if (added === undefined) continue;
    if (!name) {
      fields.next(); // both names of a renamed file follow
      fields.next();
    }
    // Both lists come in the same order, so the n-th line count belongs to the n-th file and no
    // names are compared.
    const file = files[counted];
    counted += 1;
    if (file) Object.assign(file, { added: Number(added) || 0, removed: Number(removed) || 0 });
  }
  return files;
}
/**
 * `readChangedFiles` needs "--raw", "--numstat" and "-z" together.
 */
export const CHANGED_FILES = ['--raw', '--numstat', '-z', '--abbrev=40', ...PLAINLY];

/**
 * Leads from an annotated tag to its commit, and makes git fail for a name that is no commit.
 */
const commitOf = (hash: string) => `${hash}^{commit}`;

export async function commitDetails(
  repository: Repository,
  hash: string,
): Promise<GitResult<{ readonly commit: CommitDetails }>> {
  const { root } = repository;
  const refused = refuseOptions(hash);
  if (refused) return refused;
  const show = (...args: readonly string[]) =>
    runGit(root, ['show', ...args, commitOf(hash), '--']);
  // The body is read on its own because it is not among the fields of `readCommits`. "--no-walk"
  // keeps the list to this commit without its ancestors.
  const [found, body, files] = await Promise.all([
    listGraph(repository, ['--no-walk', commitOf(hash)]),
    show('--no-patch', '--format=%b'),
    show('--format=', AGAINST_FIRST, ...CHANGED_FILES),
  ]);
  if (!found.success) return found;
  if (!body.success) return body;
  if (!files.success) return files;
  const [commit] = found.commits;
  // `listGraph` may succeed with an empty list, so success alone does not promise a commit.
  if (!commit) return failure('There is no such commit.');
  const details = { body: body.stdout.trim(), files: readChangedFiles(files.stdout) };
  return { success: true, commit: { ...commit, ...details } };
}

export async function commitDiff(
  { root }: Repository,
  hash: string,
  paths: readonly string[] = [],
): Promise<GitResult<FileDiff>> {
  const refused = refuseOptions(hash);
  if (refused) return refused;
  const args = ['show', '--format=', '--patch', AGAINST_FIRST, ...PLAIN_DIFF, commitOf(hash)];
  return diffAnswer(await runGit(root, [...args, '--', ...paths], SHOWN), paths[0]);
}

/**
 * Git follows renames for a single path only.
 */
export const fileHistory = (repository: Repository, path: string) =>
  listCommits(repository, ['--follow', atMost(1000)], [path]);

/** The file may have had another name then. */
export async function fileDiffAtCommit(
  repository: Repository,
  path: string,
  hash: string,
): Promise<GitResult<FileDiff>> {
  const refused = refuseOptions(hash);
  if (refused) return refused;
  const { root } = repository;
  // Prints each commit's hash and, after it, the name that the file had there.
  const follow = ['log', '--follow', '--format=%x00%H', '--name-only', '-z', '--', path];
  const [full, names] = await Promise.all([
    runGit(root, ['rev-parse', '--verify', commitOf(hash)]),
    runGit(root, follow),
  ]);
  if (!full.success) return full;
  const fields = names.success ? names.stdout.split('\0') : [];
  const index = fields.indexOf(full.stdout.trim());
  // The first field after the hash that is not blank is the name, perhaps behind a line break. In
  // a file renamed from old.txt to new.txt, a commit before the rename yields old.txt.
  const name = fields
    .slice(index + 1)
    .find((field) => field.trim() !== '')
    ?.replace(/^\n/, '');
  // A commit outside the file's history, or a failed listing, falls back to the name asked for.
  const then = index >= 0 && name ? name : path;
  // One commit alone, so that a rename in it counts as one.
  const args = [
    'log',
    '--follow',
    '--format=',
    '--patch',
    ...PLAIN_DIFF,
    `${full.stdout.trim()}^!`,
  ];
  return diffAnswer(await runGit(root, [...args, '--', then], SHOWN), path);
}

export async function searchCommits(
  repository: Repository,
  query: string,
  paths: readonly string[],
  { author, since, until, maxCount }: CommitSearch,
): Promise<GitResult<{ readonly commits: readonly Commit[] }>> {
  const text = query.trim();
  // HEAD is named as well, since a detached one may stand on no branch.
  const all = ['HEAD', '--branches', '--remotes', '--tags'];
  // The text is matched literally and without regard to case. An empty query adds no "--grep", so
  // the other filters alone decide. Attached with "=", a text that begins with a dash stays a
  // value.
  const found = await listCommits(
    repository,
    [
      ...all,
      ...['--regexp-ignore-case', '--fixed-strings', atMost(maxCount)],
      ...(text ? [`--grep=${text}`] : []),
      ...(author ? [`--author=${author}`] : []),
      ...(since ? [`--since=${since}`] : []),
      ...(until ? [`--until=${until}`] : []),
    ],
    paths,
  );
  // Four digits are the shortest hash git accepts, and 64 the length of a SHA-256 one. A word such
  // as "cafe" passes too; if no commit has that name, the matches by message stand alone.
  if (!found.success || !/^[0-9a-f]{4,64}$/i.test(text)) return found;
  const named = await listCommits(repository, ['--no-walk', commitOf(text)]);
  const [commit] = named.success ? named.commits : [];
  if (!commit) return found;
  // The commit named by its hash goes first and is taken out of the rest, so it is not listed
  // twice.
  const others = found.commits.filter(({ hash }) => hash !== commit.hash);
  return { success: true, commits: [commit, ...others] };
}

/** What one branch has and the other has not, and the files that differ since they parted. */
export async function compareBranches(repository: Repository, base: string, compared: string) {
  const refused = refuseOptions(base, compared);
  if (refused) return refused;
  // Two dots list commits that only the right side has, so swapping the names gives the other
  // direction. Three dots in a diff start from the common ancestor, which leaves out what only the
  // base changed.
  const [ahead, behind, files] = await Promise.all([
    listCommits(repository, [atMost(1000), `${base}..${compared}`]),
    listCommits(repository, [atMost(1000), `${compared}..${base}`]),
    runGit(repository.root, ['diff', ...CHANGED_FILES, `${base}...${compared}`, '--']),
  ]);
  if (!ahead.success) return ahead;
  if (!behind.success) return behind;
  if (!files.success) return files;
  return {
    success: true as const,
    ahead: ahead.commits,
    behind: behind.commits,
    files: readChangedFiles(files.stdout),
  };
}

export async function compareDiff(
  { root }: Repository,
  base: string,
  compared: string,
  paths: readonly string[],
): Promise<GitResult<FileDiff>> {
  const refused = refuseOptions(base, compared);
  if (refused) return refused;
  // Three dots as in `compareBranches`, so the patch covers the same changes as its file list.
  const args = ['diff', ...PLAIN_DIFF, `${base}...${compared}`, '--', ...paths];
  return diffAnswer(await runGit(root, args, SHOWN), paths[0]);
}

export async function readReflog({ root }: Repository, maxCount?: number) {
  const format = '--format=%H%x00%gd%x00%gs';
  const args = ['log', '--walk-reflogs', '-z', '--date=iso-strict', atMost(maxCount), format];
  const log = await runGit(root, [...args, 'HEAD', '--']);
  if (!log.success) return log;
  const values = log.stdout.split('\0');
  // Three values to an entry; the empty one after the last NUL is lost in the rounding.
  const entries = Array.from({ length: Math.floor(values.length / 3) }, (_, index) => {
    const [hash = '', at = '', message = ''] = values.slice(index * 3, index * 3 + 3);
    // With a date format set, git writes the time inside the braces where the number would stand.
    // The time is taken from there, and the selector is rebuilt from the position, newest first
    // from 0.
    const date = /@\{(.+)\}$/.exec(at)?.[1] ?? '';
    return { hash, selector: `HEAD@{${index}}`, message, date };
  });
  return { success: true as const, entries };
}

const SIGNATURES: Readonly<Record<string, string>> = {
  G: 'good',
  U: 'good, by an unknown signer',
  B: 'bad',
  X: 'good, but expired',
  Y: 'good, by an expired key',
  R: 'good, by a revoked key',
  E: 'not checked: the key is missing',
  N: 'none',
};

export async function verifySignature({ root }: Repository, hash: string) {
  const refused = refuseOptions(hash);
  if (refused) return refused;
  const args = ['log', '-1', '--format=%G?%x00%GS', commitOf(hash), '--'];
  const found = await runGit(root, args);
  if (!found.success) return found;
  // An unsigned commit gives "N" and an empty signer, which is answered as "none" and null. A
  // letter that is not in the table also counts as "none".
  const [letter = 'N', signer = ''] = found.stdout.trim().split('\0');
  return {
    success: true as const,
    signature: SIGNATURES[letter] ?? 'none',
    signer: signer || null,
  };
}

/** Whether a remote has it, as far as was heard from one. */
export async function isPushed({ root }: Repository, hash: string) {
  const refused = refuseOptions(hash);
  if (refused) return refused;
  // One remote branch that contains the commit is enough, so git stops at the first; empty output
  // means there is none.
  const args = ['for-each-ref', '--count=1', `--contains=${hash}`, 'refs/remotes'];
  const found: GitOutput = await runGit(root, args);
  return found.success ? { success: true as const, pushed: found.stdout !== '' } : found;
}
