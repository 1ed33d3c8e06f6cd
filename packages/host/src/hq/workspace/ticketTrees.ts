import { join } from 'node:path';
import type { TicketFile as TicketChange } from '@brenvik/shared-types';
import { PLAIN_DIFF, readLineCounts } from '../../git/readDiff';
import type { RepositoryQueue } from '../../git/repositoryQueue';
import type { TicketPlace } from '../ticketFile';
import { mergeCommits } from './mergeCommits';
import { AUTHOR, openProjectRepository, type ProjectRepository } from './projectRepository';
import { BRANCH_FOLDERS } from './staleLocks';
import { contains, hasBranch, setTree, takeIn, type WorkingTree } from './workingTrees';

/** Where the agents of a ticket work. */
export interface TicketTrees {
  readonly repository: ProjectRepository;
  readonly whole: WorkingTree;
  /** A part's, or the whole ticket's when it has no parts. */
  readonly own: WorkingTree;
  /** The project's folder within the own tree. */
  readonly folder: string;
}

/** "hq/T-7", unless the user has a branch of that name, or one that is called "hq". */
export async function choosePlace(
  project: string,
  key: string,
  companyFolder: string,
  queue: RepositoryQueue,
): Promise<TicketPlace> {
  const repository = await openProjectRepository(project, companyFolder, queue);
  const { isPrivate, look } = repository;
  const home = isPrivate ? '' : await look(['symbolic-ref', '--quiet', 'HEAD']).catch(() => '');
  const [usual, other] = BRANCH_FOLDERS;
  const folder = (await hasBranch(repository, usual)) ? other : usual;
  for (let number = 1; ; number += 1) {
    const branch = number === 1 ? `${folder}/${key}` : `${folder}/${key}-${number}`;
    if (await hasBranch(repository, branch)) continue;
    return { ...{ project, isPrivate, home, branch }, wholeBranch: branch };
  }
}

export const treeFolder = (companyFolder: string, branch: string) =>
  join(companyFolder, 'worktrees', branch.replaceAll('/', '-'));

export async function openTrees(
  { project, isPrivate, branch, wholeBranch }: TicketPlace,
  companyFolder: string,
  queue: RepositoryQueue,
): Promise<TicketTrees> {
  const repository = await openProjectRepository(project, companyFolder, queue, isPrivate);
  const treeOf = (name: string) => ({
    branch: name,
    folder: treeFolder(companyFolder, name),
  });
  const own = treeOf(branch);
  return {
    ...{ repository, whole: treeOf(wholeBranch), own },
    folder: join(own.folder, repository.prefix),
  };
}

/** One commit with everything of both. Conflicts stay in the files, and whoever builds on it solves them. */
async function unite(repository: ProjectRepository, one: string, other: string): Promise<string> {
  if (await contains(repository, one, other)) return other;
  if (await contains(repository, other, one)) return one;
  const { tree } = await mergeCommits(repository, one, other);
  const args = ['commit-tree', tree, '-p', one, '-p', other, '-m', 'Bring together'];
  return repository.change(args, { config: AUTHOR });
}

/** What a part is built on: the finished parts of its ticket, and the project as `base` has it. */
export async function startOfPart(
  { repository, whole }: TicketTrees,
  base: string,
  earlier?: string,
): Promise<string> {
  const ref = `refs/heads/${whole.branch}`;
  if (!(await hasBranch(repository, whole.branch)))
    await repository.inTurn('branch', () => repository.change(['update-ref', ref, base]));
  const tip = await repository.look(['rev-parse', ref]);
  return unite(repository, earlier ?? tip, base);
}

/** The tree with the last build in it, or none, and with all that the part is built on. */
export async function readyTree(
  { repository, own }: TicketTrees,
  start: string,
  tip = start,
): Promise<void> {
  await setTree(repository, own, tip);
  if (!(await contains(repository, start, tip)))
    await takeIn(repository, own, start, 'Bring the work up to date');
}

/** Larger ones are left out of the log. The branch has them. */
const LONGEST_PATCH = 400_000;
const LONGEST_FILE = 100_000;

interface Difference {
  readonly files: readonly TicketChange[];
  readonly patch: string;
}

/** With "diff --git" sections. A page shows a file without one as too large. */
export async function differenceOf(
  { look }: ProjectRepository,
  from: string,
  to: string,
): Promise<Difference> {
  const plain = PLAIN_DIFF.filter((option) => option !== '--find-renames');
  const range = [...plain, '--no-renames', from, to, '--'];
  const files = readLineCounts(await look(['diff', '--numstat', '-z', ...range]));
  const limits = { mostBytes: 100 * LONGEST_PATCH };
  const whole = await look(['diff', ...range], limits).catch(() => '');
  let left = LONGEST_PATCH;
  const kept = whole.split(/^(?=diff --git )/m).filter((section) => {
    const isKept = section.length <= Math.min(LONGEST_FILE, left);
    if (isKept) left -= section.length;
    return isKept;
  });
  return { files, patch: kept.join('') };
}
