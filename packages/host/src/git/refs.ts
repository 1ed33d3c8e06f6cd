import type { BranchInfo, GitResult, Tag } from '@brenvik/shared-types';
import type { Repository } from './repository';
import { runGit } from './runGit';

type Rows = GitResult<{ readonly rows: readonly (readonly string[])[] }>;

/** Lines of fields; neither a name nor the first line of a message holds a NUL or a line break. */
async function readRefs(
  { root }: Repository,
  fields: readonly string[],
  args: readonly string[],
): Promise<Rows> {
  const listed = await runGit(root, ['for-each-ref', `--format=${fields.join('%00')}`, ...args]);
  if (!listed.success) return listed;
  const lines = listed.stdout.split('\n').filter(Boolean);
  return { success: true, rows: lines.map((line) => line.split('\0')) };
}

/** Those with the newest commits first. */
export async function readBranchDetails(
  repository: Repository,
  withRemotes: boolean,
): Promise<GitResult<{ readonly branches: readonly BranchInfo[] }>> {
  const fields = [
    ...['%(refname)', '%(symref)', '%(HEAD)', '%(upstream:short)', '%(upstream:track,nobracket)'],
    ...['%(objectname)', '%(committerdate:iso-strict)', '%(authorname)', '%(contents:subject)'],
  ];
  const folders = ['refs/heads', ...(withRemotes ? ['refs/remotes'] : [])];
  const listed = await readRefs(repository, fields, ['--sort=-committerdate', ...folders]);
  if (!listed.success) return listed;
  const branches = listed.rows.flatMap((row): BranchInfo[] => {
    const [ref = '', target, head, upstream, track = '', hash = '', date = '', author = ''] = row;
    if (target) return []; // "origin/HEAD" is only another name
    const count = (word: string) => Number(new RegExp(`${word} (\\d+)`).exec(track)?.[1] ?? 0);
    return [
      {
        name: ref.replace(/^refs\/(heads\/)?/, ''),
        isCurrent: head === '*',
        isRemote: ref.startsWith('refs/remotes/'),
        upstream: upstream || null,
        ...{ ahead: count('ahead'), behind: count('behind') },
        ...{ hash, date, author, message: row[8] ?? '' },
      },
    ];
  });
  return { success: true, branches };
}

/** The newest first. */
export async function readTags(
  repository: Repository,
  refs = 'refs/tags',
): Promise<GitResult<{ readonly tags: readonly Tag[] }>> {
  const fields = [
    ...['%(refname)', '%(objecttype)', '%(*objectname)', '%(objectname)'],
    ...['%(creatordate:iso-strict)', '%(contents:subject)'],
  ];
  const listed = await readRefs(repository, fields, ['--sort=-creatordate', refs]);
  if (!listed.success) return listed;
  const tags = listed.rows.map(([ref = '', type, commit, own = '', date = '', message = '']) => ({
    name: ref.replace('refs/tags/', ''),
    hash: commit || own,
    ...{ date, message, isAnnotated: type === 'tag' },
  }));
  return { success: true, tags };
}
