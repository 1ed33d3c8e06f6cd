import { type ChildProcess, execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import {
  classifyGitError,
  done,
  failure,
  type GitFailure,
  type GitResult,
} from '@brenvik/shared-types';

export interface GitLimits {
  readonly signal?: AbortSignal;
  readonly seconds?: number;
  /** Goes to git's standard input. */
  readonly input?: string;
  readonly env?: Readonly<Record<string, string>>;
  /** Settings for this command alone, each as "key=value". */
  readonly config?: readonly string[];
  /** Hears what git reports while it works. */
  readonly report?: (text: string) => void;
}
export type GitOutput = { readonly success: true; readonly stdout: string } | GitFailure;

/** Whether it worked, without what git printed. */
export const outcomeOf = (answer: GitResult): GitResult => (answer.success ? done : answer);

const OUTPUT_BYTES = 256 * 1024 * 1024;

/** Nobody can type a password here, and the rules that read git's messages know only English. */
const UNATTENDED = {
  GIT_TERMINAL_PROMPT: '0',
  GIT_ASKPASS: '', // set but empty: not even the program that the configuration names
  GCM_INTERACTIVE: 'never',
  SSH_ASKPASS: '/bin/false',
  SSH_ASKPASS_REQUIRE: 'force',
  GIT_OPTIONAL_LOCKS: '0', // a look at the status must not disturb a commit in a terminal
  GIT_EDITOR: 'true',
  GIT_MERGE_AUTOEDIT: 'no',
  LC_ALL: 'en_US.UTF-8',
  LANGUAGE: '',
};

/** Variables by which a hook that started us would point git at its own repository. */
const FOREIGN = /^GIT_(DIR|WORK_TREE|INDEX_FILE|OBJECT_DIRECTORY|COMMON_DIR|PREFIX)$/;
const inherited = () =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => !FOREIGN.test(name)));

/** Arguments go as a list; the caller puts outside values behind `--` or through `refuseOptions`. */
export function runGit(
  cwd: string,
  args: readonly string[],
  { signal, seconds = 60, input, env, config = [], report }: GitLimits = {},
): Promise<GitOutput> {
  return new Promise((resolve) => {
    const child: ChildProcess = execFile(
      'git',
      [...['core.quotePath=false', ...config].flatMap((setting) => ['-c', setting]), ...args],
      {
        cwd,
        env: { ...inherited(), ...UNATTENDED, ...env },
        signal,
        timeout: seconds * 1000,
        maxBuffer: OUTPUT_BYTES,
      },
      (error, stdout, stderr) => {
        if (!error) resolve({ success: true, stdout });
        else if (signal?.aborted) resolve(classifyGitError('The operation was aborted'));
        else if (error.killed) resolve(tooLong(args[0] ?? '', seconds));
        else if (error.code === 'ENOENT') resolve(failure(missing(cwd)));
        // The error's own message repeats the command, with whatever names stand in it.
        else resolve(readFailure(`${stdout}\n${stderr}`.trim() || `git ${args[0]} failed.`));
      },
    );
    if (report) child.stderr?.on('data', (text) => report(String(text)));
    child.stdin?.on('error', () => {
      // git may end before it has read everything; its own outcome tells why.
    });
    child.stdin?.end(input);
  });
}

const tooLong = (command: string, seconds: number): GitFailure =>
  failure(`git ${command} took over ${seconds} seconds and was stopped.`, {
    errorCode: 'OP_TIMEOUT' as const,
  });

/** The system reports a missing folder and a missing program alike. */
const missing = (cwd: string) =>
  existsSync(cwd) ? 'git is not installed on this computer.' : `There is no folder "${cwd}".`;

function readFailure(output: string): GitFailure {
  const text = output
    .split(/[\r\n]+/)
    .filter((line) => !/\d+% \(\d+\/\d+\)|^Cloning into /.test(line)) // progress says nothing of the fault
    .join('\n')
    .replace(/:\/\/[^\s/@]+@/g, '://'); // an address may carry a token
  const lock = /Unable to create '(.+\.lock)': File exists/.exec(text)?.[1];
  if (!lock) return classifyGitError(text);
  return failure('Another git program is at work in this repository.', {
    errorCode: 'STALE_LOCK' as const,
    suggestion: `Wait until it has finished. If none is running, delete the file "${lock}".`,
  });
}

/** git would take a name that begins with "-" for an option. */
export function refuseOptions(...names: readonly (string | undefined)[]): GitFailure | undefined {
  const bad = names.find((name) => name?.startsWith('-') || name?.includes('\0'));
  return bad === undefined ? undefined : failure(`"${bad}" is not a name that git can use.`);
}
