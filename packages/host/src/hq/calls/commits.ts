import { runGit } from '../../git/runGit';

interface HeadMove {
  /** Names this move, also when the same commit is checked out again. */
  readonly id: string;
  readonly commit: string;
  readonly words: string;
}

const MOST = 50;
/** git notes why HEAD has moved. These moves bring nothing new into the project. */
const NOTHING_NEW = /^(checkout|reset|clone|branch|initial pull|rebase.*\((start|abort)\))\b/;

/** What HEAD has done in a repository, the newest first. Without a repository or a commit, it is nothing. */
export async function headMoves(folder: string): Promise<readonly HeadMove[]> {
  const format = '--format=%H%x09%gd%x09%gs';
  const args = ['log', '-g', '--date=unix', format, `--max-count=${MOST}`, 'HEAD'];
  const answer = await runGit(folder, args);
  if (!answer.success) return [];
  return answer.stdout
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [commit = '', name = '', words = ''] = line.split('\t');
      return { id: `${commit} ${name.replace(/^.*@/, '')}`, commit, words };
    });
}

/** The commits that came since a move, the newest first. */
export function commitsSince(moves: readonly HeadMove[], since: string): readonly HeadMove[] {
  const end = moves.findIndex(({ id }) => id === since);
  return moves.slice(0, end === -1 ? MOST : end).filter(({ words }) => !NOTHING_NEW.test(words));
}
