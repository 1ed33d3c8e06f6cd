import { classifyGitError, failure, type GitFailure } from '@brenvik/shared-types';
import type { ProcessOutcome } from './gitProcess';

/** What went wrong, as a sentence for the user with a way on. */
export function explainOutcome(
  { end, stdout, stderr }: ProcessOutcome,
  cwd: string,
  command = '',
  seconds = 60,
): GitFailure {
  if (end === 'cancelled') return classifyGitError('The operation was aborted');
  if (end === 'no-git') return failure('git is not installed on this computer.');
  if (end === 'no-folder') return failure(`There is no folder "${cwd}".`);
  if (end === 'too-long') return failure('This is more than can be shown here.');
  if (end === 'late') {
    return failure(`git ${command} took over ${seconds} seconds and was stopped.`, {
      errorCode: 'OP_TIMEOUT' as const,
    });
  }
  return explainOutput(`${stdout}\n${stderr}`.trim() || `git ${command} failed.`);
}

export const UNRESOLVED = failure('Resolve the conflicted files first.', {
  errorCode: 'CONFLICT_MERGE' as const,
});
export const DISK_FULL = failure('The disk is full. Make room on it, then try again.');

/** What git says of locks, disks and rights would otherwise be taken for a remote's refusal. */
const REASONS: readonly (readonly [words: RegExp, explain: (subject: string) => GitFailure])[] = [
  [
    /Unable to create '(.+\.lock)': File exists|could not lock config file (.+): File exists/,
    (lock) =>
      failure(
        `Another git program is at work in this repository. If none is running, delete "${lock}".`,
        {
          errorCode: 'STALE_LOCK' as const,
          suggestion: 'Wait until it has finished, then try again.',
        },
      ),
  ],
  [/(No space left on device|Disk quota exceeded|Out of diskspace|ENOSPC)/, () => DISK_FULL],
  [
    /(Read-only file system)/,
    () => failure('This repository lies on a disk that can only be read.'),
  ],
  [
    /detected dubious ownership in repository at '(.+)'/,
    (path) =>
      failure(
        `"${path}" belongs to another user. If you trust it, run: git config --global --add safe.directory "${path}"`,
      ),
  ],
  [
    // With a prompt that nobody sees, every host is unknown at first.
    /(Host key verification failed)/,
    () =>
      failure(
        'This computer does not know the key of that host. Connect to it once with "ssh" in a terminal, and confirm the key.',
      ),
  ],
  [
    /(Operation too slow|Timeout, server .+ not responding|Connection timed out)/,
    () =>
      failure('The remote does not answer. Try again later, or check its address.', {
        errorCode: 'NETWORK_ERROR' as const,
      }),
  ],
  [
    /(gpg failed to sign|Couldn't load public key|couldn't sign|signing failed)/i,
    () =>
      failure(
        'git could not sign this with your key. Unlock the key in a terminal, then try again.',
      ),
  ],
  [
    // Its own words for changes that nobody has committed.
    /(You have unstaged changes|index contains uncommitted changes)/,
    () => classifyGitError('local changes'),
  ],
  [
    // Its advice speaks of conflicts.
    /(previous \S+ is now empty)/,
    () => classifyGitError('nothing to commit'),
  ],
  [
    /(nothing added to commit|no changes added to commit)/,
    () =>
      failure('Nothing is staged. Stage what belongs to the commit first.', {
        errorCode: 'NOTHING_TO_COMMIT' as const,
      }),
  ],
  [
    /(You asked to amend the most recent commit, but doing so would make\s+it empty)/,
    () => failure('Nothing would be left of the commit. Undo it instead.'),
  ],
  [/(: needs merge$|resolve your current index first)/m, () => UNRESOLVED],
  [/no (\S+)(?: or revert)? in progress/i, (name) => failure(`There is no ${name} under way.`)],
  [
    /(do not have the initial commit yet|Could not resolve HEAD to a commit)/,
    () => failure('There is no commit yet. Make one first.'),
  ],
  [/(stash@\{\d+\}).* is not a valid reference/, () => classifyGitError('No stash entries found')],
  [
    /(?:invalid reference:|merge:|bad revision|invalid upstream|ambiguous argument) '?([^'\n]+?)'?(?: - not something we can merge.*|: unknown revision.*)?$/m,
    (name) =>
      failure(`There is no branch or commit "${name}".`, {
        errorCode: 'BRANCH_NOT_FOUND' as const,
      }),
  ],
  [
    /'(.+)' does not appear to be a git repository/,
    (address) =>
      failure(`There is no repository at "${address}". Check the address of the remote.`, {
        errorCode: 'NETWORK_ERROR' as const,
      }),
  ],
  [/(not a git repository)/, () => failure('This folder is in no git repository.')],
  [
    /(?:open|create|unlink|opendir|stat|mkdir|rename)\w*(?: file| directory)? ?\(?['"]?([^'"\n]+?)['"]?\)?: Permission denied$/im,
    (path) => failure(`Brenvik has no access to "${path}".`),
  ],
];

function explainOutput(output: string): GitFailure {
  const text = output
    .split(/[\r\n]+/)
    .filter((line) => !/\d+% \(\d+\/\d+\)|^Cloning into /.test(line)) // progress says nothing of the fault
    .join('\n')
    .replace(/:\/\/[^\s/@]+@/g, '://'); // an address may carry a token
  for (const [words, explain] of REASONS) {
    const found = words.exec(text);
    if (found) return explain(found.slice(1).find(Boolean) ?? '');
  }
  return classifyGitError(text);
}
