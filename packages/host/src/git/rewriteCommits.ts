import { createHash } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { classifyGitError, failure, type GitResult } from '@brenvik/shared-types';
import type { Repository } from './repository';
import { changeGit, readGitBytes, refuseOptions, runGit } from './runGit';
import { readUnderway } from './underway';

/** A commit as git stores it: a head of lines, an empty line, the message. */
export interface RawCommit {
  readonly hash: string;
  readonly head: string;
  readonly message: string;
}
type Change = (commit: RawCommit) => Partial<Pick<RawCommit, 'head' | 'message'>>;

const MOST_COMMITS = 20_000;

export async function readRawCommits(
  { root }: Repository,
  hashes: readonly string[],
): Promise<GitResult<{ readonly commits: readonly RawCommit[] }>> {
  const input = hashes.map((hash) => `${hash}\n`).join('');
  const output = await readGitBytes(root, ['cat-file', '--batch'], { input });
  if (!output.success) return output;
  const commits: RawCommit[] = [];
  for (let at = 0; at < output.bytes.length; ) {
    const end = output.bytes.indexOf(10, at);
    const [hash = '', type, size] = output.bytes.toString('latin1', at, end).split(' ');
    if (type !== 'commit') return failure(`"${hash}" is no commit.`);
    // Byte for byte: an old commit may be in another encoding.
    const text = output.bytes.toString('latin1', end + 1, end + 1 + Number(size));
    const gap = text.indexOf('\n\n');
    commits.push({ hash, head: text.slice(0, gap), message: text.slice(gap + 2) });
    at = end + Number(size) + 2;
  }
  return { success: true, commits };
}

/** A signature holds for the old text only. */
const unsigned = (head: string) => head.replace(/\ngpgsig(-sha256)? .*(\n .*)*/g, '');

/** The message in a commit's own encoding, which is UTF-8 unless its head names another. */
export const encodeMessage = (text: string) => Buffer.from(`${text.trim()}\n`).toString('latin1');
export const inUtf8 = (head: string) => head.replace(/\nencoding .*/g, '');

/** Makes commits, and answers their names in the same order. */
export async function storeCommits(
  { root, noHash }: Repository,
  commits: readonly Omit<RawCommit, 'hash'>[],
): Promise<GitResult<{ readonly hashes: readonly string[] }>> {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-commits-'));
  try {
    const files = await Promise.all(
      commits.map(async ({ head, message }, index) => {
        const file = join(folder, String(index));
        await writeFile(file, `${head}\n\n${message}`, 'latin1');
        return file;
      }),
    );
    const args = ['hash-object', '-t', 'commit', '-w', '--no-filters', '--stdin-paths'];
    const stored = await changeGit(root, args, {
      input: files.map((file) => `${file}\n`).join(''),
    });
    if (!stored.success) return stored;
    const hashes = stored.stdout.split('\n').filter((hash) => hash.length === noHash.length);
    return { success: true, hashes };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** What git will call a commit. */
function nameOf({ noHash }: Repository, { head, message }: Omit<RawCommit, 'hash'>): string {
  const text = Buffer.from(`${head}\n\n${message}`, 'latin1');
  return createHash(noHash.length === 40 ? 'sha1' : 'sha256')
    .update(`commit ${text.length}\0`)
    .update(text)
    .digest('hex');
}

/** Moves the checked out branch to another commit of the same files, unless somebody else has moved it. */
export function moveHead({ root }: Repository, reason: string, to: string, from: string) {
  return changeGit(root, ['update-ref', '-m', reason, 'HEAD', to, from]);
}

export async function resolveCommit(
  { root }: Repository,
  name: string,
): Promise<GitResult<{ readonly hash: string }>> {
  const refused = refuseOptions(name);
  if (refused) return refused;
  const found = await runGit(root, ['rev-parse', '--verify', '--quiet', `${name}^{commit}`]);
  if (found.success) return { success: true, hash: found.stdout.trim() };
  return failure(`There is no commit "${name}".`, { errorCode: 'BRANCH_NOT_FOUND' as const });
}

/** History is rewritten between two operations, never in the middle of one. */
export async function refuseUnderway(repository: Repository) {
  const underway = await readUnderway(repository);
  if (!underway) return undefined;
  if (underway === 'merge') return classifyGitError('MERGE_HEAD exists');
  return classifyGitError(underway === 'rebase' ? 'rebase in progress' : 'CHERRY_PICK_HEAD exists');
}

/**
 * Changes the words of a commit, and with them the names of all that follow it up to HEAD. No file is touched, merges
 * stay merges, and until the branch moves in the last step everything is as before.
 */
export async function rewriteCommit(
  repository: Repository,
  name: string,
  change: Change,
): Promise<GitResult> {
  const { root } = repository;
  const refused = await refuseUnderway(repository);
  if (refused) return refused;
  const [target, head] = await Promise.all([
    resolveCommit(repository, name),
    resolveCommit(repository, 'HEAD'),
  ]);
  if (!target.success) return target;
  if (!head.success) return head;
  const range = [`${target.hash}..${head.hash}`];
  const args = ['rev-list', '--reverse', '--topo-order', '--ancestry-path', ...range];
  const later = await runGit(root, args);
  if (!later.success) return later;
  const hashes = [target.hash, ...later.stdout.split('\n').filter(Boolean)];
  if (hashes.at(-1) !== head.hash) return failure('This commit is not part of the current branch.');
  if (hashes.length > MOST_COMMITS) return failure('Too many commits follow this one.');

  const found = await readRawCommits(repository, hashes);
  if (!found.success) return found;
  const renamed = new Map<string, string>();
  const commits = found.commits.map((commit) => {
    const changed = { ...commit, ...(commit.hash === target.hash && change(commit)) };
    const next = {
      message: changed.message,
      head: unsigned(changed.head).replace(/^parent (.+)$/gm, (line, parent) =>
        renamed.has(parent) ? `parent ${renamed.get(parent)}` : line,
      ),
    };
    renamed.set(commit.hash, nameOf(repository, next));
    return next;
  });
  const stored = await storeCommits(repository, commits);
  if (!stored.success) return stored;
  return moveHead(repository, 'rewrite', stored.hashes.at(-1) ?? '', head.hash);
}
