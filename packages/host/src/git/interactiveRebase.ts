import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { failure, type RebaseTodo } from '@brenvik/shared-types';
import type { Repository } from './repository';
import {
  encodeMessage,
  inUtf8,
  readRawCommits,
  refuseUnderway,
  resolveCommit,
  storeCommits,
} from './rewriteCommits';
import { changeGit, type GitOutput, runGit } from './runGit';

const ACTIONS: readonly string[] = ['pick', 'reword', 'edit', 'squash', 'fixup', 'drop'];

const isTodo = (value: unknown): value is RebaseTodo => {
  // null and undefined become an empty object here, so they fail the check below instead of
  // throwing.
  const { hash, action, message = '' } = (value ?? {}) as Partial<RebaseTodo>;
  return (
    typeof hash === 'string' && typeof message === 'string' && ACTIONS.includes(String(action))
  );
};

/**
 * Replays the commits after `base` by a list. A new message goes in as a copy of the commit that has it: no editor is
 * asked, and it survives a conflict that takes days.
 */
export async function interactiveRebase(
  repository: Repository,
  base: string,
  todos: readonly unknown[],
): Promise<GitOutput> {
  const { root } = repository;
  const refused = await refuseUnderway(repository);
  if (refused) return refused;
  if (!todos.every(isTodo)) return failure('This is no list of commits to replay.');
  const start = await resolveCommit(repository, base);
  if (!start.success) return start;
  const hashes: string[] = [];
  for (const { hash } of todos) {
    const commit = await resolveCommit(repository, hash);
    if (!commit.success) return commit;
    hashes.push(commit.hash);
  }
  const listed = await runGit(root, ['rev-list', '--no-merges', `${start.hash}..HEAD`]);
  if (!listed.success) return listed;
  const expected = listed.stdout.split('\n').filter(Boolean);
  // Order is free, but the commits must match exactly. With equal lengths, a hash given twice
  // leaves another one missing, and that one is found here.
  if (expected.length !== hashes.length || expected.some((hash) => !hashes.includes(hash))) {
    return failure('The branch has other commits by now. Refresh the list, then try again.');
  }

  const raw = await readRawCommits(repository, hashes);
  if (!raw.success) return raw;
  const named = todos.flatMap(({ message }, index) => {
    const commit = raw.commits[index];
    return message?.trim() && commit ? [{ index, commit, message }] : [];
  });
  const copies = await storeCommits(
    repository,
    named.map(({ commit, message }) => ({
      head: inUtf8(commit.head),
      message: encodeMessage(message),
    })),
  );
  if (!copies.success) return copies;
  const lines = todos.map(({ action }, index) => {
    // An item without a new message is not in `named`: findIndex gives -1, the lookup gives
    // undefined, and the line keeps the original hash.
    const copy = copies.hashes[named.findIndex((one) => one.index === index)];
    if (!copy) return `${action === 'reword' ? 'pick' : action} ${hashes[index]}`;
    // `fixup -C` melds the commit and takes the copy's message for the result, where `squash`
    // would open an editor.
    if (action === 'squash' || action === 'fixup') return `fixup -C ${copy}`;
    return `${action === 'reword' ? 'pick' : action} ${copy}`;
  });

  const folder = await mkdtemp(join(tmpdir(), 'brenvik-rebase-'));
  try {
    const list = join(folder, 'todo');
    await writeFile(list, `${lines.join('\n')}\n`);
    // git hands its own list to this editor, which puts ours in its place.
    const env = { GIT_SEQUENCE_EDITOR: 'cp "$BRENVIK_TODO"', BRENVIK_TODO: list };
    // The await matters: without it, the folder would be removed while git still has to copy the
    // list.
    return await changeGit(root, ['rebase', '--interactive', start.hash], { env });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
