/*
 * Runs whole tickets against real git repositories in temporary folders: a scripted developer
 * changes files, the ticket waits for approval, and the user's "Apply" brings the work into the
 * project. The table varies the state of the project at the start and what the user does while the
 * ticket waits, then compares the answer, the file, the last commit and the status. Two more tests
 * look at repositories nested in the work and at how the checks find installed packages.
 */
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { repository } from '../../test/repository';
import type { Script } from '../../test/scriptedPeople';
import { grantOf, startCompany } from '../../test/testCompany';

const APPLY = { itemId: 'inbox-hq#T-1', decision: 'applied' } as const;
const UNCOMMITTED =
  'Your project has changed: your edits of notes.md are not committed. Commit them, then apply this again.';
/** Straight to one person, without a plan and checks. */
const AT_ONCE = { direct: 'arda', picked: { reviewer: 'none', tester: 'none' } };
/**
 * Adds the line only when it is missing, so running the script twice still leaves one "peas".
 * Roles other than the developer do nothing.
 */
const plantPeas: Script = (role) =>
  role === 'developer' ? 'grep -s peas notes.md || echo peas >> notes.md' : undefined;

/** How the project is when the work begins, and what the user does before pressing "Apply". */
test.each([
  {
    title: 'a folder without git gets the files',
    project: () => {
      const path = temporaryFolder();
      writeFileSync(join(path, 'notes.md'), 'beans\n');
      return path;
    },
    says: { success: true },
    notes: 'beans\npeas\n',
  },
  {
    title: 'a repository without a commit gets the files',
    // Written but not committed: HEAD leads to no commit yet, so the work goes through the private
    // repository, as for a folder without git.
    project: () => {
      const { path, write } = repository();
      write({ 'notes.md': 'beans\n' });
      return path;
    },
    says: { success: true },
    notes: 'beans\npeas\n',
  },
  {
    title: 'a project inside a repository is worked on in its own folder',
    // The project is "web", while the repository's top folder is one above it, so paths in commits
    // begin with "web/".
    project: () => {
      const { path, commit } = repository();
      commit({ 'web/notes.md': 'beans\n', 'api/notes.md': 'other\n' });
      return join(path, 'web');
    },
    says: { success: true },
    notes: 'beans\npeas\n',
  },
  {
    title: 'a project with a submodule keeps it',
    project: () => {
      const [lib, { path, git, commit }] = [repository(), repository()];
      lib.commit({ 'lib.md': 'lib\n' });
      commit({ 'notes.md': 'beans\n' });
      // Git refuses submodules from a local path unless this is allowed, and here it is allowed
      // for this one command.
      git('-c', 'protocol.file.allow=always', 'submodule', 'add', '--quiet', lib.path, 'lib');
      git('commit', '--quiet', '--message', 'lib');
      return path;
    },
    says: { success: true },
    notes: 'beans\npeas\n',
    status: '',
  },
  {
    title: 'on another branch only the files change',
    project: committed,
    // The last commit on "other" is still the user's "notes.md", so the work has arrived as files
    // without a commit.
    before: (path: string) => repository(path).git('switch', '--quiet', '--create', 'other'),
    says: { success: true },
    notes: 'beans\npeas\n',
    log: 'notes.md',
  },
  {
    title: 'a file that the user is editing stays as it is',
    project: committed,
    before: (path: string) => writeFileSync(join(path, 'notes.md'), 'beans and corn\n'),
    says: { success: false, error: UNCOMMITTED },
    notes: 'beans and corn\n',
    log: 'notes.md',
  },
  {
    title: 'what the user has staged is not lost',
    project: committed,
    before: (path: string) => {
      writeFileSync(join(path, 'notes.md'), 'staged\n');
      repository(path).git('add', '--all');
      // The file is back to what HEAD has, and only the index still holds "staged". A look at the
      // files alone would miss it.
      writeFileSync(join(path, 'notes.md'), 'beans\n');
    },
    says: { success: false, error: UNCOMMITTED },
    notes: 'beans\n',
    log: 'notes.md',
  },
  {
    title: 'a conflict with a new commit changes nothing',
    project: committed,
    // The same line is now "corn" in the project and "beans" with "peas" below it in the ticket,
    // so the two cannot be merged.
    before: (path: string) => repository(path).commit({ 'notes.md': 'corn\n' }),
    says: { success: false, error: 'Your project has changed since this was built.' },
    notes: 'corn\n',
  },
  {
    title: 'on no branch, as in a rebase that may be given up, only the files change',
    project: () => {
      const path = committed();
      repository(path).git('checkout', '--quiet', '--detach');
      return path;
    },
    says: { success: true },
    notes: 'beans\npeas\n',
    log: 'notes.md',
  },
  {
    title: 'while another git holds the index, nothing changes',
    project: committed,
    // Git takes this file as the sign that another git is writing the index, and fails as long as
    // it is there.
    before: (path: string) => writeFileSync(join(path, '.git/index.lock'), ''),
    says: { success: false, error: expect.stringContaining('Another git program is at work') },
    notes: 'beans\n',
    log: 'notes.md',
  },
  {
    title: 'a branch called "hq" leaves no room for others below it, and is in nobody’s way',
    project: () => {
      const path = committed();
      // Git cannot keep both "hq" and "hq/T-1", so the ticket's branch becomes "hq-work/T-1".
      repository(path).git('branch', 'hq');
      return path;
    },
    says: { success: true },
    notes: 'beans\npeas\n',
    log: 'T-1 · Plant peas',
    status: '',
  },
])('$title', async ({ project, before, says, notes, log, status }) => {
  const path = project();
  const company = startCompany(grantOf(path), plantPeas);
  await company.file('Plant peas', AT_ONCE);
  await company.reaches('T-1', 'awaiting-approval');
  // The user acts here, after the work is built and before it is applied; earlier, the ticket
  // would already start from the change.
  before?.(path);
  expect(await company.invoke(IPC.hq.decide, APPLY)).toEqual(says);
  expect(readFileSync(join(path, 'notes.md'), 'utf8')).toBe(notes);
  if (log) expect(repository(path).git('log', '-1', '--format=%s')).toBe(log);
  // An empty status is a real expectation, namely that nothing is left uncommitted, so only
  // `undefined` skips this.
  if (status !== undefined) expect(repository(path).git('status', '--short')).toBe(status);
});

function committed(): string {
  const { path, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  return path;
}

test('a repository that a tool has made inside the project comes as plain files', async () => {
  const path = committed();
  // One repository lies inside another, so both "app" and "app/lib" must lose their own git for
  // the files to be listed one by one below.
  const make =
    'mkdir -p app/lib; git init -q app; git init -q app/lib; echo 1 > app/a; echo 2 > app/lib/b';
  const company = startCompany(grantOf(path), (role) => (role === 'developer' ? make : undefined));
  await company.file('Begin an app', AT_ONCE);
  await company.reaches('T-1', 'awaiting-approval');
  expect(await company.invoke(IPC.hq.decide, APPLY)).toEqual({ success: true });
  expect(readFileSync(join(path, 'app/lib/b'), 'utf8')).toBe('2\n');
  expect(repository(path).git('ls-files')).toBe('app/a\napp/lib/b\nnotes.md');
});

test("the project's checks find its installed packages, and the changed ones of its workspace", async () => {
  // The sandbox has an empty folder for temporary files, so the project lies elsewhere.
  const path = mkdtempSync('/var/tmp/brenvik-packages-');
  onTestFinished(() => rmSync(path, { recursive: true }));
  const { commit, write } = repository(path);
  // Passes only for "new " + "other". If the link to "own" led back to the project, the sum would
  // be "old other" and the check would exit with 1.
  const check = "if (require('own') + require('other') !== 'new other') process.exit(1)";
  commit({
    '.gitignore': 'node_modules/\n',
    'package.json': JSON.stringify({ scripts: { test: 'node check.cjs' } }),
    'check.cjs': check,
    'own/index.js': "module.exports = 'old '",
  });
  write({ 'node_modules/other/index.js': "module.exports = 'other'" });
  // A relative link, as package managers make for a workspace. Copied as it is into the working
  // tree, it leads to the "own" of that tree.
  symlinkSync('../own', join(path, 'node_modules/own'));
  const company = startCompany(grantOf(path, { scope: 'run' }), (role) =>
    role === 'developer' ? `echo "module.exports = 'new '" > own/index.js` : undefined,
  );
  await company.file('Say new', AT_ONCE);
  const { detail } = await company.reaches('T-1', 'awaiting-approval');
  expect(detail).toMatchObject({
    tests: { command: 'npm run test', ok: true },
    files: [{ path: 'own/index.js' }],
  });
});
