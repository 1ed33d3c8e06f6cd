/*
 * Moves projects and agent settings between folders under one temporary home, which stands for
 * both computers. Each project test starts from the same small git repository, changes its working
 * files, and then checks what packing, unpacking or writing values leaves on disk. Real git and
 * tar processes run here, so the results depend on how those programs behave and not on mocks.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { exportAgentSetup, importAgentSetup } from './agentSetup';
import { packProject, unpackProject } from './packProject';
import { missingValues, setValues, valueNames } from './projectValues';

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'brenvik-moving-'));
  onTestFinished(() => rmSync(home, { recursive: true, force: true }));
});
/**
 * The identity is passed with each call, so commits work on a machine where git has no user
 * configured.
 */
const git = (folder: string, ...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@b.c', ...args], {
    cwd: folder,
    encoding: 'utf8',
  }).trim();
/**
 * Gives a repository with one commit, two branches on it and a remote. Both node_modules and .env
 * are ignored, which the tests below rely on.
 */
function garden(): string {
  const folder = join(home, 'garden');
  mkdirSync(join(folder, 'node_modules'), { recursive: true });
  git(folder, 'init', '-q', '-b', 'beds');
  writeFileSync(join(folder, '.gitignore'), 'node_modules\n.env\n');
  writeFileSync(join(folder, 'peas.md'), 'one\n');
  writeFileSync(join(folder, 'gone.md'), 'x\n');
  git(folder, 'add', '.');
  git(folder, 'commit', '-qm', 'Sow');
  git(folder, 'branch', 'winter');
  git(folder, 'remote', 'add', 'origin', 'https://example.com/garden.git');
  return folder;
}

test('a project arrives with its commits and its unfinished work, and without hooks and ignored files', async () => {
  const folder = garden();
  // With the removal below, this covers a changed, an untracked and a deleted file. The deleted
  // one is still in git's index, so packing has to skip it or tar would be asked for a missing
  // file. The name with "ü" checks that paths travel unquoted.
  writeFileSync(join(folder, 'peas.md'), 'two\n');
  writeFileSync(join(folder, 'new ü.md'), 'new\n');
  writeFileSync(join(folder, 'node_modules/big'), 'x');
  writeFileSync(join(folder, '.git/hooks/post-checkout'), 'touch /tmp/evil');
  rmSync(join(folder, 'gone.md'));
  const [packed, copy] = [join(home, 'packed'), join(home, 'copy')];
  await packProject(folder, packed);
  await unpackProject(packed, copy);
  // Equal status means the index was reset to the commit while the files kept their unfinished
  // state: peas.md changed, gone.md deleted, "new ü.md" untracked. Turning quotePath off prints
  // that name as written.
  expect(git(copy, '-c', 'core.quotePath=false', 'status', '--short')).toBe(
    git(folder, '-c', 'core.quotePath=false', 'status', '--short'),
  );
  expect(git(copy, 'log', '--format=%s', '--all')).toBe('Sow');
  expect(git(copy, 'branch', '--format=%(refname:short)')).toBe('beds\nwinter');
  expect(git(copy, 'remote', '-v')).toContain('https://example.com/garden.git');
  const has = (name: string) => existsSync(join(copy, name));
  expect([has('node_modules'), has('.git/hooks/post-checkout')]).toEqual([false, false]);
});

test('a project with a link that leads out of it is refused, and leaves nothing', async () => {
  const folder = garden();
  symlinkSync('/etc', join(folder, 'way-out'));
  const packed = join(home, 'packed');
  // Packing stores the link itself and succeeds. The refusal comes on unpacking, after the files
  // are extracted, which is why the folder must be removed again.
  await packProject(folder, packed);
  await expect(unpackProject(packed, join(home, 'copy'))).rejects.toThrow('leads out');
  expect(existsSync(join(home, 'copy'))).toBe(false);
});

test('values that a project needs are named and written, but never into what git publishes', async () => {
  const folder = garden();
  writeFileSync(join(folder, '.env.example'), 'API_KEY=\nexport PORT=80 # web\n');
  writeFileSync(join(folder, '.env'), '# mine\nPORT=1\n');
  // PORT has a value in .env, while API_KEY is named only in the example. Variables of the test
  // process count as set too, so an API_KEY in its environment would change this result.
  expect([valueNames(folder), missingValues(folder)]).toEqual([['API_KEY', 'PORT'], ['API_KEY']]);
  expect(await setValues(folder, { API_KEY: 'a "b"', PORT: '2' })).toEqual({ success: true });
  // PORT is replaced where it stood, the comment line stays, and API_KEY is appended with its
  // inner quotes escaped.
  expect(readFileSync(join(folder, '.env'), 'utf8')).toBe(
    '# mine\nPORT="2"\nAPI_KEY="a \\"b\\""\n',
  );
  expect(missingValues(folder)).toEqual([]);
  // Force is needed because .gitignore lists .env. Being in the index is enough for the refusal,
  // without a commit.
  git(folder, 'add', '-f', '.env');
  expect(await setValues(folder, { PORT: '3' })).toMatchObject({ success: false });
});

test("the agents' setup moves without keys, and keeps what was there", async () => {
  const [from, to] = [join(home, 'from'), join(home, 'to')];
  mkdirSync(join(from, '.claude/skills/tides'), { recursive: true });
  mkdirSync(join(to, '.claude'), { recursive: true });
  writeFileSync(join(from, '.claude/CLAUDE.md'), 'Be brief.');
  writeFileSync(join(from, '.claude/skills/tides/SKILL.md'), 'Tides.');
  const server = { command: 'tides', env: { KEY: 'secret' } };
  writeFileSync(join(from, '.claude.json'), JSON.stringify({ mcpServers: { tides: server } }));
  writeFileSync(join(to, '.claude/CLAUDE.md'), 'Be long.');
  const setup = await exportAgentSetup(from);
  expect(JSON.stringify(setup)).not.toContain('secret');
  await importAgentSetup(to, setup);
  const read = (name: string) => readFileSync(join(to, name), 'utf8');
  expect(read('.claude/CLAUDE.md')).toBe('Be brief.');
  expect(read('.claude/CLAUDE.md.before')).toBe('Be long.');
  expect(JSON.parse(read('.claude.json')).mcpServers).toEqual({ tides: { command: 'tides' } });
  // The part after "skills/" may not start with a dot, so this path fails the check on names,
  // which runs before anything is written.
  const evil = { files: { '.claude/skills/../../.bashrc': 'x' } };
  await expect(importAgentSetup(to, evil)).rejects.toThrow('does not belong');
});
