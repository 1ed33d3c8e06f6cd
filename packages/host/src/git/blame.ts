/*
 * Runs `git blame` on a file and turns its output into one record for each line. `readBlame` goes
 * through the text once: header lines fill `hash`, `line` and `fields`, and the line that starts
 * with a tab completes the record from them.
 */
import type { BlameLine, GitResult } from '@brenvik/shared-types';
import type { Repository } from './repository';
import { runGit } from './runGit';

type Described = Pick<BlameLine, 'author' | 'date' | 'summary'>;

/** "2026-12-31T12:30:53+01:00", as the author's clock showed it. */
function localDate(seconds: number, zone: string): string {
  const [, sign, hours, minutes] = /^([+-])(\d\d)(\d\d)$/.exec(zone) ?? [];
  if (!sign) return new Date(seconds * 1000).toISOString();
  // For "-0530" this is -60 * 330 = -19800 seconds.
  const shift = (sign === '-' ? -60 : 60) * (Number(hours) * 60 + Number(minutes));
  // `toISOString` writes UTC, so the time is shifted first: 11:30:53 UTC at "+0100" comes out as
  // 12:30:53, and the zone is added afterwards.
  const there = new Date((seconds + shift) * 1000).toISOString().slice(0, 19);
  return `${there}${sign}${hours}:${minutes}`;
}

/** Reads `git blame --porcelain`: each commit is described once, above the first of its lines. */
export function readBlame(output: string): BlameLine[] {
  const commits = new Map<string, Described>();
  const lines: BlameLine[] = [];
  let [hash, line] = ['', 0];
  let fields: Record<string, string> = {};
  for (let start = 0; start < output.length; ) {
    const end = output.indexOf('\n', start);
    const text = output.slice(start, end < 0 ? undefined : end);
    start = end < 0 ? output.length : end + 1;
    if (text.startsWith('\t')) {
      // Later lines of a commit come without author or summary, so these are taken from the map.
      let commit = commits.get(hash);
      if (!commit) {
        const { author = '', summary = '', 'author-time': time, 'author-tz': zone = '' } = fields;
        commit = { author, date: localDate(Number(time), zone), summary };
        commits.set(hash, commit);
        fields = {};
      }
      const { author, date, summary } = commit;
      lines.push({ line, hash, author, date, summary, content: text.slice(1) });
      continue;
    }
    const space = text.indexOf(' ');
    const [name, value] = [text.slice(0, space), text.slice(space + 1)];
    if (name.length >= 40) {
      hash = name;
      // After the hash come the line's number in the older file and then in this one: "3 7 2"
      // gives 7.
      line = Number(value.split(' ')[1]);
    } else fields[name] = value;
  }
  return lines;
}

export async function blame(
  { root }: Repository,
  path: string,
  range?: readonly [from: number, to: number],
): Promise<GitResult<{ readonly lines: readonly BlameLine[] }>> {
  const lines = range ? [`-L${Math.trunc(range[0])},${Math.trunc(range[1])}`] : [];
  // The `--` keeps a path that begins with a dash from being read as an option.
  const args = ['blame', '--porcelain', '--no-textconv', '--no-progress', ...lines, '--', path];
  const output = await runGit(root, args);
  return output.success ? { success: true, lines: readBlame(output.stdout) } : output;
}
