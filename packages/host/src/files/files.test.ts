/*
 * Drives the host's file handlers by the names of their channels, as a client does, and then looks
 * at the real disk to see what they did. Each test starts a host of its own, and folderWith lays
 * out the files it works on. Refusals come back as values with an error text, so they are compared
 * like any other answer. The tests need git and a Unix system, because they make pipes, links and
 * modes and use /dev/zero and /dev/shm.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { updateGlobalState } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';

/**
 * Quotes, a line break and letters beyond ASCII break code that splits or quotes names carelessly.
 * The last name has 60 × 4 + 4 = 244 characters, just below the 255 bytes that common file systems
 * allow.
 */
const STRANGE = [
  'naïve "quotes".txt',
  "it's\na line.txt",
  '日本語のファイル.md',
  `${'long'.repeat(60)}.txt`,
];

/**
 * Five bytes are enough, because pictureTypeOf compares no more than the beginning "GIF8".
 */
const GIF = 'GIF89';

/** Files by their path below a new folder. */
function folderWith(files: Readonly<Record<string, string>>): string {
  const folder = temporaryFolder();
  for (const [path, text] of Object.entries(files)) {
    // Several files may share a parent; with recursive set, a folder that already exists is no
    // error.
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
  return folder;
}

test('a tree shows folders first, any name, and links that lead in circles', async () => {
  const { invoke } = startTestHost();
  const names = Object.fromEntries(STRANGE.map((name) => [name, 'text']));
  const folder = folderWith({ 'part 10/x': '', 'part 2/deep/y': '', ...names });
  // The link leads from "part 2" back to the folder that holds it, so a walk that followed it
  // would come round again without end.
  symlinkSync('..', join(folder, 'part 2', 'up'));
  symlinkSync('nowhere', join(folder, 'broken'));

  const tree = await invoke('fs:readDirectory', folder, 9);
  // The order is by number: compared as plain text, "part 10" would come before "part 2".
  expect(tree?.slice(0, 2)).toMatchObject([
    {
      name: 'part 2',
      children: [
        { name: 'deep', children: [{ name: 'y' }] },
        { name: 'up', type: 'directory' },
      ],
    },
    { name: 'part 10', type: 'directory' },
  ]);
  // A link whose target is missing still has to appear, or the user could not see and delete it.
  expect(tree?.map(({ name }) => name)).toEqual(expect.arrayContaining([...STRANGE, 'broken']));
  expect(await invoke('fs:readDirectory', join(folder, 'gone'), 0)).toBeNull();
  for (const name of STRANGE) {
    expect(await invoke('fs:readFile', join(folder, name))).toEqual({
      success: true,
      content: 'text',
    });
  }
});

test('the files of a project are those that git keeps or would offer to keep', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({
    '.gitignore': 'built/\n',
    'src/ä "b".ts': '',
    'gone.ts': '',
    'built/a.js': '',
    'inner/own.ts': '',
  });
  const git = (cwd: string, ...args: string[]) => execFileSync('git', args, { cwd });
  // gone.ts is put in the index and then removed from disk, so git still names it as tracked
  // although it must not be listed. inner becomes a repository of its own, whose file has to come
  // back with "inner/" in front.
  git(folder, 'init', '-q');
  git(folder, 'add', 'gone.ts');
  git(join(folder, 'inner'), 'init', '-q');
  rmSync(join(folder, 'gone.ts'));

  const kept = await invoke('fs:getAllFiles', folder);
  expect(kept.map(({ relativePath }) => relativePath).sort()).toEqual([
    '.gitignore',
    'inner/own.ts',
    'src/ä "b".ts',
  ]);
  const { version, paths } = await invoke('fs:getAllPaths', folder);
  // The paths travel as one compressed text, joined by "//". That cannot occur inside a relative
  // path without empty parts, whereas a line break can be part of a name.
  const text = gunzipSync(Buffer.from(paths ?? '', 'base64')).toString();
  expect(text.split('//').sort()).toEqual(kept.map(({ relativePath }) => relativePath).sort());
  // A caller that already holds this version gets the version alone, without the paths.
  expect(await invoke('fs:getAllPaths', folder, version)).toEqual({ version });
  // Ignored by the repository around it, yet a project of its own to who opens it.
  expect(await invoke('fs:getAllFiles', join(folder, 'built'))).toEqual([
    { path: join(folder, 'built/a.js'), name: 'a.js', relativePath: 'a.js' },
  ]);
});

test('the list of a project is kept while nothing changes, and knows of a new file at once', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({ 'a.txt': '' });
  const names = async () =>
    (await invoke('projectCache:getFileTree', folder)).map(({ name }) => name);
  await names();
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(await names()).toEqual(['a.txt']);
  writeFileSync(join(folder, 'b.txt'), '');
  // Polling grants the new file up to five seconds to show up, so the very next call need not know
  // it yet.
  await expect.poll(names, { timeout: 5000 }).toEqual(['a.txt', 'b.txt']);
});

test('saving keeps mode, links and second names of a file, and leaves other encodings alone', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({ 'run.sh': 'old', 'one.txt': 'old' });
  // A new file would not be executable by default, so a save that swaps in a fresh file without
  // copying the mode shows up here.
  chmodSync(join(folder, 'run.sh'), 0o755);
  symlinkSync('run.sh', join(folder, 'link'));
  // Both names stand for the same file. A save that renames a new file over one.txt would leave
  // "old" in two.txt.
  linkSync(join(folder, 'one.txt'), join(folder, 'two.txt'));
  // This is "für" in Latin-1. The byte 0xfc cannot occur in UTF-8, so showing the file as text and
  // saving it again would destroy it.
  writeFileSync(join(folder, 'latin'), Buffer.from([0x66, 0xfc, 0x72]));

  await invoke('fs:writeFile', join(folder, 'link'), 'new');
  await invoke('fs:writeFile', join(folder, 'one.txt'), 'new');

  expect(readFileSync(join(folder, 'run.sh'), 'utf8')).toBe('new');
  expect(statSync(join(folder, 'run.sh')).mode & 0o777).toBe(0o755);
  expect(readFileSync(join(folder, 'two.txt'), 'utf8')).toBe('new');
  // The exact list also shows that saving leaves no temporary file behind.
  expect(readdirSync(folder).sort()).toEqual(['latin', 'link', 'one.txt', 'run.sh', 'two.txt']);
  expect(await invoke('fs:readFile', join(folder, 'latin'))).toMatchObject({
    error: '"latin" is not a text file in UTF-8.',
  });
  expect(await invoke('fs:readFile', join(folder, 'missing'))).toMatchObject({
    error: expect.stringContaining('no such file'),
  });
});

test('pipes and endless files are refused, however many are asked for, and hold nothing up', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({ 'project/a.txt': 'a' });
  const pipe = join(folder, 'pipe.png');
  execFileSync('mkfifo', [pipe]);
  symlinkSync('/dev/zero', join(folder, 'project/package.json'));

  const refused = { success: false, error: '"pipe.png" is not an ordinary file.' };
  // Node has four threads for files by default. A refusal that left its open or read hanging would
  // use one up each time, so five rounds of four calls would run out of them.
  for (let count = 0; count < 5; count += 1) {
    expect(await invoke('fs:readFile', pipe)).toEqual(refused);
    expect(await invoke('fs:readFileAsDataUrl', pipe)).toEqual(refused);
    expect(await invoke('search:replaceInFile', pipe, 'a', 'b')).toEqual(refused);
    expect(await invoke('fs:writeFile', pipe, 'text')).toEqual(refused);
  }
  // package.json leads to /dev/zero here. That any answer comes shows that nobody tries to read it
  // to its end; the project just counts as one without scripts.
  expect(await invoke('projectRunner:getScripts', join(folder, 'project'))).toMatchObject({
    scripts: {},
  });
});

// The file is called boat.png in each case, so its content alone decides. The last row fails
// because only a declaration, remarks and a document type may stand before the svg tag, not
// another element.
test.each([
  ['GIF89a…', 'image/gif'],
  ['<?xml version="1.0"?>\n<!-- a boat --><svg xmlns="…"/>', 'image/svg+xml'],
  ['API_KEY=secret', undefined],
  ['<p>an <svg/> further down</p>', undefined],
])('a file beginning with %j is shown as %s', async (text, type) => {
  const path = join(folderWith({}), 'boat.png');
  writeFileSync(path, text);
  expect(await startTestHost().invoke('fs:readFileAsDataUrl', path)).toEqual(
    type
      ? { success: true, dataUrl: `data:${type};base64,${Buffer.from(text).toString('base64')}` }
      : { success: false, error: '"boat.png" is not a picture.' },
  );
});

test('no file operation writes over anything', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({ 'a.txt': 'a', 'b.txt': 'b', 'dir/c.txt': 'c' });
  const [a = '', b = '', dir = ''] = ['a.txt', 'b.txt', 'dir'].map((name) => join(folder, name));
  const taken = { success: false, error: `"${b}" already exists.` };

  expect(await invoke('fs:rename', a, b)).toEqual(taken);
  expect(await invoke('fs:copyEntry', a, b)).toEqual(taken);
  expect(await invoke('fs:createFile', b)).toEqual(taken);
  expect(await invoke('fs:createDirectory', b)).toEqual(taken);
  // A folder cannot go into itself: a copy would keep meeting its own output, and a move would cut
  // the folder off from the tree.
  expect(await invoke('fs:copyEntry', dir, join(dir, 'copy'))).toMatchObject({ success: false });
  expect(await invoke('fs:rename', dir, join(dir, 'moved'))).toMatchObject({ success: false });
  expect(await invoke('fs:copyEntry', dir, join(folder, 'copy'))).toEqual({ success: true });

  expect(readFileSync(b, 'utf8')).toBe('b');
  expect(readFileSync(join(dir, 'c.txt'), 'utf8')).toBe('c');
  expect(readFileSync(join(folder, 'copy/c.txt'), 'utf8')).toBe('c');
});

// /dev/shm is a file system in memory, so a move from there cannot be a plain rename and has to
// copy first and delete afterwards.
test.each([
  ['in one folder', 'here'],
  ['from another disk', '/dev/shm'],
])(
  'of many moves to one name at the same moment, %s, one succeeds and nothing is lost',
  async (_, disk) => {
    const { invoke } = startTestHost();
    const target = folderWith({});
    const source = disk === 'here' ? target : mkdtempSync(join(disk, 'brenvik-test-'));
    onTestFinished(() => rmSync(source, { recursive: true, force: true }));
    // Odd rounds move files and even ones folders, because taking a free name works differently
    // for the two. Each source carries its index, as its text or as the name of an entry inside,
    // so the winner can be told afterwards.
    for (let round = 0; round < 20; round += 1) {
      const names = ['a', 'b', 'c'].map((name) => join(source, `${name}-${round}`));
      for (const [index, name] of names.entries()) {
        if (round % 2) writeFileSync(name, String(index));
        else mkdirSync(join(name, String(index)), { recursive: true });
      }
      const to = join(target, `taken-${round}`);
      const answers = await Promise.all(names.map((name) => invoke('fs:rename', name, to)));

      expect(answers.filter(({ success }) => success)).toHaveLength(1);
      // Who lost must still have its source. With the answers false, true, false the sources exist
      // as true, false, true, and the target then holds "1".
      expect(names.map((name) => existsSync(name))).toEqual(answers.map(({ success }) => !success));
      const winner = String(answers.findIndex(({ success }) => success));
      expect(round % 2 ? readFileSync(to, 'utf8') : readdirSync(to).join()).toBe(winner);
    }
  },
);

test('a deleted folder can be found again in the trash, and the home folder cannot be deleted', async () => {
  const { invoke } = startTestHost();
  const folder = folderWith({ 'a b/c.txt': 'first' });
  // The trash is looked for below this variable, so both deletions land in the test's folder
  // instead of the user's own trash. It has to stay set until the second one is done.
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'));

  await invoke('fs:delete', join(folder, 'a b'));
  mkdirSync(join(folder, 'a b'));
  await invoke('fs:delete', join(folder, 'a b'));
  vi.unstubAllEnvs();

  const trash = join(folder, 'data', 'Trash');
  // The second folder of the same name gets a number, and the first keeps its content.
  expect(readdirSync(join(trash, 'files')).sort()).toEqual(['a b', 'a b-2']);
  expect(readFileSync(join(trash, 'files/a b/c.txt'), 'utf8')).toBe('first');
  // The way back is stored percent-encoded, so the space becomes %20.
  expect(readFileSync(join(trash, 'info/a b.trashinfo'), 'utf8')).toContain(`${folder}/a%20b\n`);
  // This and the next call name real folders of the machine that runs the test, so the refusal has
  // to come before anything is touched.
  expect(await invoke('fs:delete', homedir())).toMatchObject({ success: false });
  expect(await invoke('fs:delete', '/')).toMatchObject({ success: false });
});

// Folders are cut off at either kind of slash, and a name with nothing usable left becomes "file".
// The long one is shortened to 200 bytes with its ending kept: 98 × 2 for the letters, which take
// two bytes each, plus 4 for ".png".
test.each([
  ['../../etc/passwd', 'passwd'],
  ['C:\\photos\\cat.png', 'cat.png'],
  ['..', 'file'],
  [`${'ü'.repeat(300)}.png`, `${'ü'.repeat(98)}.png`],
])(
  'an upload named "%s" lands as "%s" in the uploads, and a second one beside it',
  async (name, file) => {
    const { invoke, stateDir } = startTestHost();
    const uploads = join(stateDir, 'uploads');

    expect(await invoke('fs:upload', name, 'aGk=')).toEqual({
      success: true,
      path: join(uploads, file),
    });
    await invoke('fs:upload', name, 'eW8=');

    expect(readFileSync(join(uploads, file), 'utf8')).toBe('hi');
    expect(readdirSync(uploads)).toHaveLength(2);
  },
);

test('a chat takes images from anywhere, other files only from its project, and no link decides', async () => {
  const folder = folderWith({
    'project/cat.PNG': GIF,
    'project/text.png': 'no picture',
    'project/notes.md': '',
    'pasted/Image-1.png': GIF,
    'secret.txt': 'key',
    'large.jpg': 'x'.repeat(10 * 1024 * 1024 + 1),
  });
  const { invoke } = startTestHost({
    desktop: { clipboardImageDir: () => join(folder, 'pasted') },
  });
  // By its name the link lies in the project, but its target lies outside. Judged by the name
  // alone, it would pass as a reference.
  symlinkSync('../secret.txt', join(folder, 'project/link.md'));
  const names = [
    'project/cat.PNG',
    'project/notes.md',
    'project/text.png',
    'pasted/Image-1.png',
    'project/link.md',
    'large.jpg',
    'none.png',
  ];

  const outcomes = await invoke('fs:resolveAttachments', {
    paths: names.map((name) => join(folder, name)),
    worktreePath: join(folder, 'project'),
  });

  // The outcomes follow the order of the names. text.png holds no picture and so becomes a
  // reference like any project file, while large.jpg is one byte over the limit and is refused for
  // its size.
  expect(outcomes).toMatchObject([
    {
      attachment: { name: 'cat.PNG', size: 5, provenance: 'project' },
      dataUrl: `data:image/gif;base64,${btoa(GIF)}`,
    },
    { outcome: 'reference', path: 'notes.md' },
    { outcome: 'reference', path: 'text.png' },
    { attachment: { provenance: 'clipboard' } },
    { outcome: 'refused', message: expect.stringContaining('"link.md" is no image') },
    { outcome: 'refused', message: '"large.jpg" is larger than 10 MB.' },
    { outcome: 'refused', message: expect.stringContaining('no such file') },
  ]);
});

test('another device sees the pictures of the open projects, and no link leads it elsewhere', async () => {
  const folder = folderWith({ 'open/cat.gif': GIF, 'other/cat.gif': GIF });
  symlinkSync('../other/cat.gif', join(folder, 'open/link.gif'));
  const { router, stateDir } = startTestHost();
  const openProjectPaths = [join(folder, 'open')];
  updateGlobalState((state) => ({ ...state, openProjectPaths }), stateDir);
  const phone = { clientId: 'remote', kind: 'remote', userId: null } as const;
  // The call goes through the router with a remote client, since the limit to open projects
  // depends on who asks.
  const read = (name: string) => router.invoke(phone, 'fs:readFileAsDataUrl', [join(folder, name)]);

  expect(await read('open/cat.gif')).toMatchObject({ success: true });
  // The link lies in the open project yet leads out of it, so it gets the same refusal as the file
  // it points to.
  for (const name of ['other/cat.gif', 'open/link.gif']) {
    expect(await read(name)).toMatchObject({
      error: expect.stringContaining('in none of the open projects'),
    });
  }
});

test('a watch lasts until its last client is gone, and outlives the folder itself', async () => {
  const { as, clients, heard } = startTestHost();
  const folder = folderWith({ 'a.txt': '' });
  const changes = () => heard.filter(({ channel }) => channel === 'watcher:files-changed');
  // Both clients start twice on purpose. One stop or one detach must still be enough for each, so
  // repeated starts may not add up.
  for (const client of ['one', 'two']) {
    clients.attach(client, 'window', ['ui']);
    await as(client)('watcher:start', folder);
    await as(client)('watcher:start', folder);
  }
  /** The watcher needs a moment to begin, so the change is made until it is heard. */
  async function expectTold(told: boolean) {
    const before = changes().length;
    // A change that is expected gets up to 100 tries of 100 ms and ends the loop once heard;
    // silence is believed after four.
    for (let count = 0; count < (told ? 100 : 4) && changes().length === before; count += 1) {
      if (existsSync(folder)) writeFileSync(join(folder, 'b.txt'), String(Math.random()));
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    expect(changes().length > before).toBe(told);
  }

  await expectTold(true);
  expect(changes()[0]?.args).toEqual([folder]);
  await as('one')('watcher:stop', folder);
  await expectTold(true);

  // While the folder is away nothing is written, so the rename itself has to be reported. Once it
  // is back, changes inside must be heard again.
  renameSync(folder, `${folder}-away`);
  await expectTold(true);
  renameSync(`${folder}-away`, folder);
  await expectTold(true);

  // This client never sends a stop; its disconnecting has to end the watch. The pause after it
  // lets changes already under way arrive before the count begins.
  clients.detach('two');
  await new Promise((resolve) => setTimeout(resolve, 200));
  await expectTold(false);
});
