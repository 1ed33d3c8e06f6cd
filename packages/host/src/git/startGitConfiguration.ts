/*
 * Answers requests about how git treats a repository: its author, its settings, and the rules in
 * .gitignore and .gitattributes. Settings are read by parsing one listing from git, and the same
 * parsed entries serve both a single lookup and the full list. The two rule files are read as
 * lines by readLines and rewritten whole by changeLines. Such a rewrite is a read followed by a
 * write, so the handlers run it inside the repository queue, where a second change cannot slip in
 * between.
 */
import { join } from 'node:path';
import {
  type ConfigEntry,
  done,
  failure,
  type GitConfigScope,
  type GitResult,
  IPC,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { errorCodeOf, storageError } from '@brenvik/state';
import { readTextFile, writeTextFile } from '../files/textFile';
import type { HostCore } from '../hostCore';
import { lookAt } from './lookAt';
import { withoutPassword } from './remotes';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, outcomeOf, refuseOptions, runGit } from './runGit';

const SCOPES: readonly string[] = ['local', 'global', 'system'];
/**
 * Narrows a plain string to a scope, which is why SCOPES is typed as strings: includes would
 * otherwise not accept an unchecked value.
 */
const isScope = (scope: string): scope is GitConfigScope => SCOPES.includes(scope);
const UNKNOWN_SCOPE = failure('Settings are "local", "global" or "system".');

/** A login for a proxy or a server goes to git, and never to a page. */
const withoutSecrets = (key: string, value: string) =>
  /\.extraheader$/i.test(key)
    ? value.replace(/(authorization:).*/i, '$1 …')
    : withoutPassword(value);

async function listSettings(
  dirPath: string,
  scope?: string,
): Promise<GitResult<{ readonly entries: readonly ConfigEntry[] }>> {
  // An absent or empty scope passes and means all scopes together; only a given, unknown one is
  // refused.
  if (scope && !isScope(scope)) return UNKNOWN_SCOPE;
  const where = scope ? [`--${scope}`] : [];
  // With -z a value may hold line breaks: git ends the scope and the entry each with a NUL, and
  // puts a newline between key and value, as in "global\0user.name\nAda\0".
  const listed = await runGit(dirPath, ['config', ...where, '--list', '--show-scope', '-z']);
  if (!listed.success) return listed;
  const fields = listed.stdout.split('\0').values();
  const entries: ConfigEntry[] = [];
  // The loop and the next() inside it draw from one iterator, so each round takes two fields, the
  // scope and then its entry. The entry has to be taken before any skip, or the pairs would shift.
  // The empty field after the last NUL arrives as a scope of '' and is dropped.
  for (const origin of fields) {
    // Only the first newline parts key from value; the later ones belong to the value and are
    // joined back. A key written without a value has no newline and yields ''.
    const [key = '', ...value] = (fields.next().value ?? '').split('\n');
    const entryScope = origin === 'worktree' ? 'local' : origin;
    // The others are ours, and hold for one command.
    if (!isScope(entryScope)) continue;
    entries.push({ key, value: withoutSecrets(key, value.join('\n')), scope: entryScope });
  }
  return { success: true, entries };
}

/** Lines of a file that people write by hand. Their line ends stay, and so do their comments. */
async function changeLines(
  path: string,
  change: (lines: readonly string[]) => readonly string[],
): Promise<GitResult> {
  try {
    const known = await readLines(path);
    if (!known.success) return known;
    const lines = change(known.lines);
    // One line end is chosen for the whole text, CRLF if it occurs in the file and LF otherwise,
    // also when the file is new.
    const end = known.text.includes('\r\n') ? '\r\n' : '\n';
    const text = lines.map((line) => line + end).join('');
    // An unchanged text is not written, so removing a pattern from a missing file does not create
    // it. A last line without a line end gains one here, which counts as a change.
    if (text !== known.text) await writeTextFile(path, text);
    return done;
  } catch (error) {
    return failure(storageError(error, path).message);
  }
}

async function readLines(
  path: string,
): Promise<GitResult<{ readonly text: string; readonly lines: readonly string[] }>> {
  try {
    const file = await readTextFile(path);
    if (!file.success) return file;
    const lines = file.content.split(/\r?\n/);
    // Splitting "a\nb\n" gives 'a', 'b' and ''. The empty tail is dropped, or each rewrite would
    // add a blank line at the end.
    return { success: true, text: file.content, lines: lines.at(-1) ? lines : lines.slice(0, -1) };
  } catch (error) {
    // A missing file reads as an empty one, so lists come back empty and a first rule can be
    // added.
    if (errorCodeOf(error) === 'ENOENT') return { success: true, text: '', lines: [] };
    return failure(storageError(error, path).message);
  }
}

const isRule = (line: string) => line.trim() !== '' && !line.startsWith('#');

/** Of '"a name" text eol=lf', the name as it is written and the rest. */
function readRule(line: string) {
  // The pattern is a quoted name with its escapes, or else everything up to the first space. '"a
  // b" text eol=lf' gives '"a b"', quotes included, and 'text eol=lf'. A blank line does not match
  // and gives two empty strings.
  const [, pattern = '', attributes = ''] =
    /^\s*("(?:\\.|[^"\\])*"|\S+)\s*(.*?)\s*$/.exec(line) ?? [];
  return { pattern, attributes };
}
const isOneLine = (text: string) => text.trim() !== '' && !/[\r\n\0]/.test(text);
const NOT_A_LINE = failure('This takes one line of text.');

/** How git treats a repository and its files. */
export function startGitConfiguration({ router }: HostCore, queue: RepositoryQueue): Stop {
  const ignored = (dirPath: string) => join(dirPath, '.gitignore');
  const attributed = (dirPath: string) => join(dirPath, '.gitattributes');

  return stopAll([
    router.register(IPC.git.getUser, async (_, dirPath) => {
      const read = async (key: string) => {
        const found = await runGit(dirPath, ['config', '--get', key]);
        // A failed command and a blank value both become null, so the answer below is a success
        // even where no author is set.
        return (found.success && found.stdout.trim()) || null;
      };
      const [name, email] = await Promise.all([read('user.name'), read('user.email')]);
      return { success: true as const, name, email };
    }),
    router.register(IPC.git.setUser, (_, dirPath, name, email) =>
      queue.change(dirPath, 'config', async ({ root }) => {
        if (!name.trim() || !email.trim()) {
          return failure('An author needs a name and an e-mail address.');
        }
        // The two writes run in turn. If the name fails, the address is not tried; if the address
        // fails, the new name stays.
        const named = await changeGit(root, ['config', 'user.name', name]);
        return outcomeOf(
          named.success ? await changeGit(root, ['config', 'user.email', email]) : named,
        );
      }),
    ),
    router.register(IPC.git.configGet, async (_, dirPath, key, scope) => {
      const listed = await listSettings(dirPath, scope);
      if (!listed.success) return listed;
      // Section and name may be written in any letters; what stands between them is a name of its own.
      const plain = (text: string) => text.replace(/^[^.]*|[^.]*$/g, (part) => part.toLowerCase());
      // A key can be listed several times. The last entry wins, as it does in git, which lists the
      // broader scopes first.
      const found = listed.entries.filter((entry) => plain(entry.key) === plain(key)).at(-1);
      return { success: true as const, value: found?.value ?? null };
    }),
    router.register(IPC.git.configList, (_, dirPath, scope) => listSettings(dirPath, scope)),
    router.register(IPC.git.configSet, async (_, dirPath, key, value, scope = 'local') => {
      if (!isScope(scope)) return UNKNOWN_SCOPE;
      const refused = refuseOptions(key);
      if (refused) return refused;
      return queue.run(dirPath, 'config', async () =>
        outcomeOf(await changeGit(dirPath, ['config', `--${scope}`, key, value])),
      );
    }),

    router.register(IPC.git.ignoreList, async (_, dirPath) => {
      const file = await readLines(ignored(dirPath));
      return file.success ? { success: true as const, patterns: file.lines.filter(isRule) } : file;
    }),
    router.register(IPC.git.ignoreAdd, async (_, dirPath, pattern) =>
      isOneLine(pattern)
        ? queue.run(dirPath, 'ignore', () =>
            changeLines(ignored(dirPath), (lines) =>
              lines.includes(pattern) ? lines : [...lines, pattern],
            ),
          )
        : NOT_A_LINE,
    ),
    router.register(IPC.git.ignoreRemove, (_, dirPath, pattern) =>
      queue.run(dirPath, 'ignore', () =>
        changeLines(ignored(dirPath), (lines) => lines.filter((line) => line !== pattern)),
      ),
    ),
    router.register(IPC.git.attributesList, (_, dirPath) =>
      lookAt(dirPath, async () => {
        const file = await readLines(attributed(dirPath));
        if (!file.success) return file;
        return { success: true, rules: file.lines.filter(isRule).map(readRule) };
      }),
    ),
    router.register(IPC.git.attributesSet, async (_, dirPath, given, attributes) => {
      if (!isOneLine(given) || /[\r\n\0]/.test(attributes)) return NOT_A_LINE;
      // A space would end the pattern, so 'my file.txt' is written as '"my file.txt"'. A name that
      // comes with its quotes is kept as it is.
      const pattern = /\s/.test(given) && !given.startsWith('"') ? JSON.stringify(given) : given;
      // Blank attributes make an empty rule, which turns the change below into a removal.
      const rule = attributes.trim() ? [`${pattern} ${attributes.trim()}`] : [];
      return queue.run(dirPath, 'attributes', () =>
        changeLines(attributed(dirPath), (lines) => {
          const index = lines.findIndex(
            (line) => isRule(line) && readRule(line).pattern === pattern,
          );
          // A known pattern is replaced in its place, because in this file later lines override
          // earlier ones; a new one goes to the end.
          return index < 0 ? [...lines, ...rule] : lines.toSpliced(index, 1, ...rule);
        }),
      );
    }),
  ]);
}
