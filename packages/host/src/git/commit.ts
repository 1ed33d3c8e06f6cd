import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import {
  type CommitOptions,
  classifyGitError,
  failure,
  type GitErrorCode,
  type GitFailure,
  type GitResult,
} from '@brenvik/shared-types';
import { findRepository } from './repository';
import { changeGit, runGit } from './runGit';

export interface NewCommit {
  /** When a commit is amended, the old one may stay. */
  readonly message?: string;
  readonly userName?: string;
  readonly userEmail?: string;
  readonly options?: CommitOptions;
  /** These files alone, as they are on the disk. */
  readonly only?: readonly string[];
  /** Made by the app, not by the user: no hook runs. */
  readonly isOurs?: boolean;
}

const HOOKS = ['pre-commit', 'prepare-commit-msg', 'commit-msg'];
/** What a commit fails with by itself; anything else is the word of a hook, if there is one. */
const OWN_FAULTS: readonly (GitErrorCode | undefined)[] = [
  'NOTHING_TO_COMMIT',
  'CONFLICT_MERGE',
  'MERGE_IN_PROGRESS',
  'OP_CANCELLED',
  'OP_TIMEOUT',
  'STALE_LOCK',
];

/** Commits what is staged. The message goes through the input: it may begin with anything. */
export async function commit(
  dirPath: string,
  { message = '', userName, userEmail, options = {}, only, isOurs }: NewCommit,
  signal?: AbortSignal,
): Promise<GitResult<{ readonly commit: { readonly hash: string } }>> {
  const keepsMessage = options.amend && !message.trim();
  if (!message.trim() && !keepsMessage) return failure('A commit needs a message.');
  const env = {
    ...(userName && { GIT_AUTHOR_NAME: userName, GIT_COMMITTER_NAME: userName }),
    ...(userEmail && { GIT_AUTHOR_EMAIL: userEmail, GIT_COMMITTER_EMAIL: userEmail }),
  };
  const args = [
    ...['commit', '--quiet', '--cleanup=whitespace', keepsMessage ? '--no-edit' : '--file=-'],
    ...(options.noVerify ? ['--no-verify'] : []),
    ...(options.signOff ? ['--signoff'] : []),
    ...(options.amend ? ['--amend'] : []),
    ...(only ? ['--only', '--', ...only.map((path) => `:(top,literal)${path}`)] : []),
  ];
  let told = '';
  const report = (text: string) => {
    told = stripVTControlCharacters(told + text).slice(-4000);
  };
  const limits = { input: message, env, signal, report, hooks: !isOurs };
  const made = await changeGit(dirPath, args, limits);
  if (!made.success) return explain(dirPath, made, told.trim());
  const head = await runGit(dirPath, ['rev-parse', 'HEAD']);
  return head.success ? { success: true, commit: { hash: head.stdout.trim() } } : head;
}

/** git passes on what a hook prints and says nothing of the hook itself. */
async function explain(dirPath: string, fault: GitFailure, told: string): Promise<GitFailure> {
  if (/tell me who you are|empty ident/i.test(told)) {
    return failure('git does not know your name and e-mail address yet.', {
      errorCode: 'UNKNOWN' as const,
      suggestion: 'Set them for this repository, then commit again.',
    });
  }
  if (OWN_FAULTS.includes(fault.errorCode)) return fault;
  const found = await findRepository(dirPath);
  const hooks = found.success ? found.repository.hooksDir : '';
  if (!HOOKS.some((name) => existsSync(join(hooks, name)))) return fault;
  const refused = classifyGitError('hook');
  return { ...refused, error: `${refused.error}\n${told}`.trim() };
}
