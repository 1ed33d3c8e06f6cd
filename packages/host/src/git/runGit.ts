import { statfs } from 'node:fs/promises';
import { done, failure, type GitFailure, type GitResult } from '@brenvik/shared-types';
import { DISK_FULL, explainOutcome } from './gitFailure';
import { type ProcessOptions, runProcess, type Setting } from './gitProcess';
import { findRepository } from './repository';

export interface GitLimits extends ProcessOptions {
  /** A comparison ends with 1 when it found a difference. */
  readonly goodCodes?: readonly number[];
}
export type GitOutput = { readonly success: true; readonly stdout: string } | GitFailure;

export type GitBytes = { readonly success: true; readonly bytes: Buffer } | GitFailure;

/** Whether it worked, without what git printed. */
export const outcomeOf = (answer: GitResult): GitResult => (answer.success ? done : answer);

/** Nobody can type a password here, and the rules that read git's messages know only English. */
const UNATTENDED = {
  GIT_TERMINAL_PROMPT: '0',
  GIT_ASKPASS: '', // set but empty: not even the program that the configuration names
  GCM_INTERACTIVE: 'never',
  SSH_ASKPASS: '/bin/false',
  SSH_ASKPASS_REQUIRE: 'force',
  GIT_OPTIONAL_LOCKS: '0', // a look at the status must not disturb a commit in a terminal
  GIT_EDITOR: 'true',
  GIT_SEQUENCE_EDITOR: 'true',
  GIT_MERGE_AUTOEDIT: 'no',
  GIT_PAGER: 'cat',
  LC_ALL: 'en_US.UTF-8',
  LANGUAGE: '',
};
/** A look at a repository from which parts are missing would get them through a program of its choice. */
const NO_REMOTE = { GIT_NO_LAZY_FETCH: '1', GIT_ALLOW_PROTOCOL: '' };

/** Not for hooks: what they ask git must be answered as in a terminal. */
const LITERAL = { GIT_LITERAL_PATHSPECS: '1' };
const SETTINGS: readonly Setting[] = [
  ['core.quotePath', 'false'],
  ['i18n.logOutputEncoding', 'UTF-8'],
  ['color.ui', 'false'],
  ['log.showSignature', 'false'],
  ['core.fsmonitor', 'false'],
  ['diff.autoRefreshIndex', 'false'],
  ['diff.suppressBlankEmpty', 'false'],
  ['protocol.ext.allow', 'never'], // an address that names a program
];
const NO_HOOKS: Setting = ['core.hooksPath', '/dev/null'];

/**
 * Looks at a repository, and runs no program that the repository names. Arguments go as a list; the caller puts
 * outside values behind `--` or through `refuseOptions`.
 */
export async function runGit(
  cwd: string,
  args: readonly string[],
  limits: GitLimits = {},
): Promise<GitOutput> {
  const answer = await readGitBytes(cwd, args, limits);
  return answer.success ? { success: true, stdout: answer.bytes.toString() } : answer;
}

/** The same for what may be no text. */
export async function readGitBytes(
  cwd: string,
  args: readonly string[],
  limits: GitLimits = {},
): Promise<GitBytes> {
  const found = await findRepository(cwd);
  return runUnattended(cwd, args, {
    ...limits,
    env: { ...LITERAL, ...NO_REMOTE, ...limits.env },
    config: [
      ...SETTINGS,
      ...(limits.config ?? []),
      NO_HOOKS,
      ...(found.success ? found.repository.programsOff : []),
    ],
  });
}

/** A long rebase, a slow hook or a clean-up of git's own must not be cut off halfway. */
const CHANGE_SECONDS = 15 * 60;

interface ChangeLimits extends GitLimits {
  /** Only the user's own commits, merges and pushes run the repository's hooks. */
  readonly hooks?: boolean;
}

/** Changes a repository. Filters work, or files would be stored in another form than everybody else's. */
export async function changeGit(
  cwd: string,
  args: readonly string[],
  { hooks, config = [], env, ...limits }: ChangeLimits = {},
): Promise<GitOutput> {
  const answer = await runUnattended(cwd, args, {
    outlivesUs: true,
    seconds: CHANGE_SECONDS,
    ...limits,
    env: hooks ? env : { ...LITERAL, ...env },
    config: hooks ? config : [...SETTINGS, NO_HOOKS, ...config],
  });
  if (answer.success) return { success: true, stdout: answer.bytes.toString() };
  // Not every message of git says why it could not write.
  const isWriting = answer.errorCode === 'UNKNOWN' && /writ|creat/i.test(answer.error);
  return isWriting && (await isDiskFull(cwd)) ? DISK_FULL : answer;
}

async function isDiskFull(path: string): Promise<boolean> {
  const disk = await statfs(path).catch(() => undefined);
  return disk?.bavail === 0;
}

/** Adds no settings and no protection, so it is only for repositories that the app itself has made. */
export async function runUnattended(
  cwd: string,
  args: readonly string[],
  { goodCodes = [0], ...options }: GitLimits,
): Promise<GitBytes> {
  const outcome = await runProcess(cwd, args, {
    ...options,
    env: { ...UNATTENDED, ...options.env },
  });
  const isGood =
    outcome.end === 'done' || (outcome.end === 'failed' && goodCodes.includes(outcome.code));
  return isGood
    ? { success: true, bytes: outcome.stdout }
    : explainOutcome(outcome, cwd, args[0], options.seconds);
}

/** git would take a name that begins with "-" for an option. */
export function refuseOptions(...names: readonly (string | undefined)[]): GitFailure | undefined {
  const bad = names.find((name) => name?.startsWith('-') || name?.includes('\0'));
  return bad === undefined ? undefined : failure(`"${bad}" is not a name that git can use.`);
}
