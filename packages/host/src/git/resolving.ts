/*
 * Shows one conflicted file of a repository and settles it, by edited text, by one side's version,
 * or by keeping or deleting the file. Every exported function looks the path up among the current
 * conflicts before it reads or changes the file, and gives back the failure if it is no longer
 * there. The conflict found there carries the sides, which are git's index stages, and these
 * decide what can be shown or taken. A conflict ends when the index gets one plain entry for the
 * path or loses it, so the working file is written first and the index last.
 */
import { lstat, realpath } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { failure, type GitRequests, type GitResult } from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';
import { pictureTypeOf } from '../files/pictureType';
import { readTextFile, writeTextFile } from '../files/textFile';
import { type Conflict, isSubmodule, readConflicts } from './conflicts';
import { writeIndex } from './indexEntries';
import type { Repository } from './repository';
import { changeGit, readGitBytes } from './runGit';

type Answer<C extends keyof GitRequests> = Awaited<ReturnType<GitRequests[C]>>;

/**
 * Counted in bytes of the blob, 31,457,280 of them; as base64 the answer grows by a third, to
 * about 40 MiB.
 */
const LARGEST_PICTURE = 30 * 1024 * 1024;

/** Another window may have settled the file meanwhile; its answer must not be overwritten. */
async function conflictAt(
  repository: Repository,
  path: string,
): Promise<GitResult<{ readonly conflict: Conflict }>> {
  const conflict = (await readConflicts(repository)).find((one) => one.path === path);
  if (conflict) return { success: true, conflict };
  return failure(`"${path}" is not in conflict any more.`);
}

/**
 * git numbers the sides: 1 is the common ancestor, 2 ours, 3 theirs. A side that lacks the file
 * has no entry, which gives undefined.
 */
const sideOf = ({ sides }: Conflict, stage: number) => sides.find((side) => side.stage === stage);
const noSide = (path: string) => failure(`"${path}" does not exist on this side.`);

/** The file with git's markers in it, each of seven characters, as editors look for them. */
export async function conflictContent(
  repository: Repository,
  path: string,
): Promise<Answer<'git:getConflictContent'>> {
  const found = await conflictAt(repository, path);
  if (!found.success) return found;
  const { isBinary, markerSize } = found.conflict;
  if (isBinary) return { success: true, content: { mergedContent: '', isBinary } };
  const file = join(repository.root, path);
  const text = await readTextFile(file).catch((error) =>
    failure(storageError(error, file).message),
  );
  if (!text.success) {
    // One side deleted it, and there is nothing to edit.
    const isGone = !(await lstat(file).catch(() => undefined));
    // Only a name that lstat cannot find becomes empty text. It does not follow links, so a link
    // that leads nowhere still counts as there, and the failed read is reported.
    return isGone ? { success: true, content: { mergedContent: '', isBinary } } : text;
  }
  // With a size of 10 this matches a sign and nine more of the same at the start of a line. The
  // lookahead wants a space or the line's end next, so a run of eleven stays as it is, and what
  // follows the marker is kept.
  const marker = new RegExp(`^([<|=>])\\1{${markerSize - 1}}(?=[ \\r\\n]|$)`, 'gm');
  const mergedContent =
    markerSize === 7 ? text.content : text.content.replace(marker, (_, sign) => sign.repeat(7));
  return { success: true, content: { mergedContent, isBinary } };
}

/** The name must lead to a file in the working tree itself, and not through a link to somewhere else. */
async function refuseLinks(root: string, path: string) {
  const folder = dirname(join(root, path));
  // A linked folder anywhere on the way makes the real path differ, so the root must itself be
  // free of links. A missing folder or file passes.
  const real = await realpath(folder).catch(() => folder);
  const found = await lstat(join(root, path)).catch(() => undefined);
  return real === folder && !found?.isSymbolicLink()
    ? undefined
    : failure(`"${path}" is a link. Pick one of its sides.`);
}

export async function markResolved(
  repository: Repository,
  path: string,
  text: string,
): Promise<GitResult> {
  const found = await conflictAt(repository, path);
  if (!found.success) return found;
  const file = join(repository.root, path);
  const refused = await refuseLinks(repository.root, path);
  if (refused) return refused;
  try {
    // If staging fails after this, the new text stays in the file.
    await writeTextFile(file, text);
  } catch (error) {
    return failure(storageError(error, file).message);
  }
  return stageResolved(repository, path);
}

/**
 * The entry from the working file replaces all stages of the path. Names go through stdin and end
 * with a zero byte, so dashes, quotes and line breaks in them mean nothing special.
 */
const stageResolved = ({ root }: Repository, path: string): Promise<GitResult> =>
  changeGit(root, ['update-index', '--add', '--remove', '-z', '--stdin'], { input: `${path}\0` });

/** One side's version takes the place of the file, and ends the conflict. */
export async function takeSide(
  repository: Repository,
  path: string,
  side: 'ours' | 'theirs',
): Promise<GitResult> {
  // Types do not hold at run time, and any other word would be taken for "theirs" below.
  if (side !== 'ours' && side !== 'theirs') return failure('A side is "ours" or "theirs".');
  const found = await conflictAt(repository, path);
  if (!found.success) return found;
  const stage = side === 'ours' ? 2 : 3;
  const entry = sideOf(found.conflict, stage);
  if (!entry) return noSide(path);
  // A submodule's entry names a commit, not a blob, so there is no file to write and only the
  // index changes.
  if (!isSubmodule(entry)) {
    const args = ['checkout-index', '--force', `--stage=${stage}`, '-z', '--stdin'];
    const written = await changeGit(repository.root, args, { input: `${path}\0` });
    if (!written.success) return written;
  }
  return writeIndex(repository, [entry]);
}

/** For a file that only some of the sides have. */
export async function keepOrDelete(
  repository: Repository,
  path: string,
  keep: boolean,
): Promise<GitResult> {
  const found = await conflictAt(repository, path);
  if (!found.success) return found;
  if (!keep) return changeGit(repository.root, ['rm', '--quiet', '--force', '--', path]);
  // Without this check `--remove` would stage the deletion of a missing file, the opposite of
  // keeping it.
  const isThere = await lstat(join(repository.root, path)).catch(() => undefined);
  if (!isThere) return failure(`There is no file "${path}" to keep.`);
  return stageResolved(repository, path);
}

export async function conflictSide(
  repository: Repository,
  path: string,
  stage: number,
): Promise<Answer<'git:getConflictBlobDataUrl'>> {
  const found = await conflictAt(repository, path);
  if (!found.success) return found;
  const entry = sideOf(found.conflict, stage);
  if (!entry) return noSide(path);
  if (isSubmodule(entry)) return failure(`The submodule at commit ${entry.hash.slice(0, 7)}.`);
  const blob = await readGitBytes(repository.root, ['cat-file', 'blob', entry.hash]);
  if (!blob.success) return blob;
  if (blob.bytes.length > LARGEST_PICTURE) return failure('This side is too large to be shown.');
  // The type is told from the bytes and not from the name; unknown bytes are still answered, as
  // plain binary data.
  const mimeType = pictureTypeOf(blob.bytes) ?? 'application/octet-stream';
  const dataUrl = `data:${mimeType};base64,${blob.bytes.toString('base64')}`;
  return { success: true, dataUrl, mimeType };
}
