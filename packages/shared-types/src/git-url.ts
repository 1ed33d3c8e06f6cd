const REPO_URL = /^(https?|ssh|git|file):\/\/\S+$/i;
/** The user, host and path form: git@example.com:team/garden.git */
const REPO_SCP = /^[\w.-]+@[\w.-]+:\S+$/;
const REPO_LOCAL = /^\/\S*$/;

export function isCloneableRepoUrl(text: string): boolean {
  const address = text.trim();
  return [REPO_URL, REPO_SCP, REPO_LOCAL].some((form) => form.test(address));
}

/** The name of the folder for a clone: the last part of the address. */
export function repoNameFromUrl(repoUrl: string): string {
  const address = repoUrl
    .trim()
    .replace(/\/+$/, '')
    .replace(/\.git$/i, '');
  const name = address.split(/[/:]/).at(-1) ?? '';
  // "." and ".." would put the clone into the selected folder itself or above it.
  return /^\.{0,2}$/.test(name) ? 'repository' : name;
}
