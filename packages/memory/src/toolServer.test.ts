/*
 * Runs the tool server as two real child processes, one for each agent, and talks to them over
 * standard input and output. Both get the same state folder but start in different places of one
 * git repository: a deep subfolder and a second worktree. The calls depend on each other, as what
 * a session has read or written decides how its next write is joined. At the end the test opens
 * the same vault itself and compares the body and the log.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { expect, onTestFinished, test } from 'vitest';
import { openVault } from './vault';
import { vaultFolders } from './vaultFolders';

const program = fileURLToPath(new URL('toolServer.ts', import.meta.url));

async function startTools(stateDir: string, cwd: string, name: string) {
  const client = new Client({ name, version: '1' });
  const env = { ...process.env, BRENVIK_STATE_DIR: stateDir } as Record<string, string>;
  // The loader is resolved here to a full URL, because the child runs in a temporary folder from
  // which the bare name would not be found.
  const args = ['--import', import.meta.resolve('tsx'), program];
  await client.connect(new StdioClientTransport({ command: process.execPath, args, cwd, env }));
  onTestFinished(() => client.close());
  return async (tool: string, input: Record<string, unknown>) => {
    const { content } = await client.callTool({ name: tool, arguments: input });
    return (content as { text: string }[]).map(({ text }) => text).join('\n');
  };
}

test('two agents share the notes of the repository in which they run, without the app', async () => {
  const stateDir = temporaryFolder();
  const project = temporaryFolder();
  const inside = join(project, 'src/deep');
  mkdirSync(inside, { recursive: true });
  const git = (...args: string[]) => execFileSync('git', args, { cwd: project });
  git('init', '-q');
  // The worktree below needs a commit to check out. Name and address are given on the command
  // line, so the test does not depend on the git settings of the machine.
  git('-c', 'user.name=A', '-c', 'user.email=a@b', 'commit', '-q', '--allow-empty', '-m', 'A');
  git('worktree', 'add', '-q', join(temporaryFolder(), 'copy'));
  // The first line of the list is the main worktree, the second is the copy. The path is taken as
  // git prints it, up to the first space.
  const copy = git('worktree', 'list').toString().split('\n')[1]?.split(' ')[0] ?? '';

  const [claude, codex] = await Promise.all([
    startTools(stateDir, inside, 'claude-code'),
    startTools(stateDir, copy, 'codex-mcp-client'),
  ]);
  const note = { title: 'Beans climb', type: 'gotcha', body: 'Give them a pole.' };
  expect(await claude('memory_write', note)).toBe('Saved as [[beans-climb]].');
  expect(await codex('memory_search', { query: 'pole' })).toContain('- beans-climb: Beans climb');
  await codex('memory_read', { slug: 'beans-climb' });
  // This session has written the note before, so the server already remembers its body as the
  // base, and no read is needed in between.
  await claude('memory_write', {
    ...note,
    slug: 'beans-climb',
    body: 'Give them a pole.\nTie them.',
  });
  // Codex still builds on "Give them a pole.", which it read before the second line came. Its
  // change takes that line out and adds the long pole, while "Tie them." stays because its base
  // did not have it.
  await codex('memory_write', { ...note, slug: 'beans-climb', body: 'Give them a long pole.' });

  const vault = openVault(vaultFolders(stateDir, project));
  onTestFinished(vault.close);
  expect(vault.read('beans-climb')?.body).toBe('Tie them.\nGive them a long pole.');
  const uses = vault.activity({ limit: 10 }).map(({ agent, kind }) => `${agent} ${kind}`);
  // The newest use comes first. The search counts once, as it found one note.
  expect(uses).toEqual([
    'codex wrote',
    'claude wrote',
    'codex read',
    'codex searched',
    'claude wrote',
  ]);

  // The servers keep running. They load the settings with every call, so the switch works at once,
  // and the thrown error comes back as the text of the answer.
  updateSettings((settings) => ({ ...settings, memory: { enabled: false } }), stateDir);
  expect(await codex('memory_search', { query: 'pole' })).toContain('switched the memory');
});
