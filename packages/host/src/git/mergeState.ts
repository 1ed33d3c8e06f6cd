import { join } from 'node:path';
import type { ConflictedFile, MergeState } from '@brenvik/shared-types';
import { openPlainFile, readPlainFile } from '../files/readPlainFile';
import { runGit } from './runGit';

/** Which of base (1), ours (2) and theirs (3) exist, as the two letters of git's short status. */
const LETTERS: Readonly<Record<string, string>> = {
  '123': 'UU',
  '23': 'AA',
  '1': 'DD',
  '12': 'UD',
  '13': 'DU',
  '2': 'AU',
  '3': 'UA',
};

const LARGEST_NOTE = 1024 * 1024;

async function looksBinary(path: string): Promise<boolean> {
  const file = await openPlainFile(path).catch(() => undefined);
  if (!file) return false; // one side deleted it, or it is a folder: another repository inside this one
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(8000), 0, 8000, 0);
    return buffer.subarray(0, bytesRead).includes(0); // what git goes by, too
  } finally {
    await file.close();
  }
}

async function conflictsIn(dirPath: string): Promise<ConflictedFile[]> {
  const listed = await runGit(dirPath, ['ls-files', '--unmerged', '-z']);
  const stages = new Map<string, string>();
  for (const entry of listed.success ? listed.stdout.split('\0') : []) {
    const [, stage, path] = /^\d+ \S+ ([123])\t(.+)$/s.exec(entry) ?? [];
    if (stage && path) stages.set(path, (stages.get(path) ?? '') + stage);
  }
  return Promise.all(
    [...stages].map(async ([path, found]) => {
      const letters = LETTERS[found] ?? 'UU';
      const isBinary = await looksBinary(join(dirPath, path));
      return { path, isBinary, index: letters.charAt(0), working: letters.charAt(1) };
    }),
  );
}

/** Asked every few seconds for each open repository: git's own notes are files, and mostly there are none. */
export async function readMergeState(dirPath: string): Promise<MergeState | undefined> {
  const [gitDir, conflictedFiles] = await Promise.all([
    runGit(dirPath, ['rev-parse', '--absolute-git-dir']),
    conflictsIn(dirPath),
  ]);
  if (!gitDir.success) return undefined;
  const folder = gitDir.stdout.replace(/\n$/, '');
  const note = (name: string) =>
    readPlainFile(join(folder, name), LARGEST_NOTE).then(
      (text) => text.toString().trim(),
      () => undefined,
    );
  const branchName = (ref: string | undefined) => ref?.replace(/^ref: |refs\/heads\//g, '') ?? null;

  async function commitAt(hash: string | undefined) {
    if (!hash) return null;
    const found = await runGit(dirPath, ['log', '-1', '--format=%s', hash, '--']);
    return { hash, message: found.success ? found.stdout.trim() : '' };
  }
  async function nameOf(hash: string | undefined) {
    if (!hash) return null;
    const format = '--format=%(refname:short)';
    const named = await runGit(dirPath, [
      'for-each-ref',
      format,
      `--points-at=${hash}`,
      'refs/heads',
      'refs/remotes',
    ]);
    return (named.success && named.stdout.split('\n')[0]) || hash.slice(0, 8);
  }

  for (const [place, step, total] of [
    ['rebase-merge', 'msgnum', 'end'],
    ['rebase-apply', 'next', 'last'],
  ] as const) {
    const onto = await note(`${place}/onto`);
    if (!onto) continue;
    const branch = branchName(await note(`${place}/head-name`));
    return {
      state: 'rebasing',
      currentBranch: branch,
      mergingBranch: branch,
      ontoBranch: await nameOf(onto),
      sourceCommit: await commitAt(await note('REBASE_HEAD')),
      rebaseStep: Number(await note(`${place}/${step}`)) || null,
      rebaseTotalSteps: Number(await note(`${place}/${total}`)) || null,
      conflictedFiles,
    };
  }
  const head = await note('HEAD');
  const currentBranch = head?.startsWith('ref: ') ? branchName(head) : null;
  const merged = await note('MERGE_HEAD');
  if (merged) {
    const named = /^Merge (?:remote-tracking )?branch '([^']+)'/.exec(
      (await note('MERGE_MSG')) ?? '',
    );
    return {
      state: 'merging',
      currentBranch,
      mergingBranch: named?.[1] ?? (await nameOf(merged.split('\n')[0])),
      sourceCommit: await commitAt(merged.split('\n')[0]),
      conflictedFiles,
    };
  }
  const picked = await note('CHERRY_PICK_HEAD');
  if (picked) {
    const sourceCommit = await commitAt(picked);
    return { state: 'cherry-picking', currentBranch, sourceCommit, conflictedFiles };
  }
  return { state: 'none', currentBranch, conflictedFiles };
}
