import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { root, run } from './run.mjs';

/**
 * Runs the real agent programs against a scripted model on this computer. They come from npm, and have a home folder and
 * a made-up key of their own. Names of tests on the command line pick some.
 */
const PROGRAMS = ['@anthropic-ai/claude-code@2.1.358', '@openai/codex@0.177.4'];
const folder = join(root, '.cache/agents');
const home = join(folder, 'home');
mkdirSync(join(home, '.codex'), { recursive: true });
writeFileSync(join(folder, 'package.json'), '{"private": true}');

const install = ['install', '--ignore-scripts', '--no-audit', '--no-fund', ...PROGRAMS];
const installed = await run('npm', install, { cwd: folder });
if (installed.code !== 0) process.exit(installed.code);
// The package of Claude Code puts its program into place with this script.
const claude = join(folder, 'node_modules/@anthropic-ai/claude-code');
await run('node', ['install.cjs'], { cwd: claude });

// The search path of an agent leaves out the folders of npm scripts.
const programs = join(folder, 'bin');
mkdirSync(programs, { recursive: true });
for (const name of ['claude', 'codex']) {
  rmSync(join(programs, name), { force: true });
  symlinkSync(join(folder, 'node_modules/.bin', name), join(programs, name));
}

const env = {
  HOME: home,
  CODEX_HOME: join(home, '.codex'),
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  PATH: [programs, process.env.PATH].join(delimiter),
  // The startup files of the user's shell would bring back other programs.
  SHELL: '/bin/false',
};
const names = process.argv.slice(2).flatMap((name) => ['-t', name]);
const tests = ['vitest', 'run', '--config', 'tests/agents/vitest.config.ts', ...names];
const { code } = await run('npx', tests, { env });
process.exit(code);
