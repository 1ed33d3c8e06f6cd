/*
 * Merges a commit into what is checked out, with hooks on, unless the check for disk room refuses;
 * `ways` adds options such as `--ff-only`.
 */
import { refuseWithoutRoom } from './diskRoom';
import type { Repository } from './repository';
import { changeGit, type GitOutput } from './runGit';

export async function merge(
  repository: Repository,
  name: string,
  ways: readonly string[] = [],
): Promise<GitOutput> {
  const refused = await refuseWithoutRoom(repository, name);
  if (refused) return refused;
  return changeGit(repository.root, ['merge', '--no-edit', ...ways, name], { hooks: true });
}
