const REPO_URL = /^(https?|ssh|git|file):\/\/\S+$/i;
/** The user, host and path form: git@example.com:team/garden.git */
const REPO_SCP = /^[\w.-]+@[\w.-]+:\S+$/;
const REPO_LOCAL = /^\/\S*$/;

export function isCloneableRepoUrl(text: string): boolean {
  const address = text.trim();
  return [REPO_URL, REPO_SCP, REPO_LOCAL].some((form) => form.test(address));
}

/** The folder a clone goes into: the last name of the address, in any of git's forms. */
export function repoNameFromUrl(repoUrl: string): string {
  const address = repoUrl
    .trim()
    .replace(/\/+$/, '')
    .replace(/\.git$/i, '');
  const name = address.split(/[/:]/).at(-1) ?? '';
  // "." and ".." would put the clone into, or above, the folder the user picked.
  return /^\.{0,2}$/.test(name) ? 'repository' : name;
}
