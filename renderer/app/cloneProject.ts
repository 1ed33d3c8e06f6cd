import type { GitCredential, SavedProject } from '@brenvik/shared-types';
import { isCloneableRepoUrl, repoNameFromUrl } from '@brenvik/shared-types/git-url';
import { messageOf } from '@brenvik/shared-types/result';
import { bridge } from './bridge';
import { projectAt } from './projectList';
import { isWebMode } from './webMode';

/** What the user has already answered, for another try. */
export interface CloneAnswers {
  readonly parentFolder?: string;
  readonly credential?: GitCredential;
}
export interface CloneOutcome {
  /** Null without an error when the user chose no folder. */
  readonly project: SavedProject | null;
  readonly error: string | null;
  /** The host that asks for a sign-in. */
  readonly signInHost?: string;
  readonly parentFolder?: string;
}

const CLONE_FAILED = 'Clone failed';
const failed = (error: string | undefined, rest?: Partial<CloneOutcome>): CloneOutcome => ({
  project: null,
  error: error || CLONE_FAILED,
  ...rest,
});

/** The host of a web address. Only web addresses take a name and a token; others use the SSH keys of this computer. */
function webHostOf(url: string): string | undefined {
  return /^https?:/i.test(url) && URL.canParse(url) ? new URL(url).host : undefined;
}

async function cloneFromAfar(url: string): Promise<CloneOutcome> {
  const answer = await bridge.projects.clone({ url });
  if (!answer.success) return failed(answer.error);
  const { path, projectId } = answer;
  return { project: { ...projectAt(path), projectId }, error: null };
}

/** `onStart` is called once the folder is known and git begins. */
export async function cloneProject(
  text: string,
  { parentFolder: known, credential }: CloneAnswers,
  onStart: () => void,
): Promise<CloneOutcome> {
  const url = text.trim();
  // Checked before the user is asked for a folder.
  if (!isCloneableRepoUrl(url)) return failed('This is not an address that can be cloned.');
  try {
    if (isWebMode()) {
      onStart();
      return await cloneFromAfar(url);
    }
    const parentFolder = known ?? (await bridge.dialog.openFolder());
    if (!parentFolder) return { project: null, error: null };
    onStart();

    const host = webHostOf(url);
    if (host && credential) {
      const stored = await bridge.git.storeCredential(host, credential.username, credential.token);
      if (!stored.success) return failed(stored.error, { signInHost: host, parentFolder });
    }
    const name = repoNameFromUrl(url);
    const target = `${parentFolder.replace(/[/\\]+$/, '')}/${name}`;
    const answer = await bridge.git.clone(url, target);
    if (answer.success) return { project: projectAt(answer.path ?? target), error: null };

    const { error, errorCode, suggestion } = answer;
    // The message of git for an existing folder is classified like the one for an existing branch.
    if (errorCode === 'BRANCH_ALREADY_EXISTS')
      return failed(`That folder already holds a “${name}”.`);
    const canSignIn = errorCode === 'AUTH_FAILED' && host && bridge.git.storeCredential;
    return canSignIn
      ? failed(error, { signInHost: host, parentFolder })
      : failed(errorCode === 'UNKNOWN' ? error : [error, suggestion].filter(Boolean).join(' '));
  } catch (thrown) {
    return failed(messageOf(thrown));
  }
}
