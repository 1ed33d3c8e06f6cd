import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { delimiter, join } from 'node:path';
import { root, run } from './run.mjs';

/**
 * Runs the real agent programs against a scripted model on this computer. They come from npm, and have a home folder and
 * a made-up key of their own. Names of tests on the command line pick some.
 */
const PROGRAMS = [
  ...['@anthropic-ai/claude-code@2.1.358', '@openai/codex@0.177.4', '@github/copilot@1.0.102'],
  ...['@google/gemini-cli@0.72.0', '@moonshot-ai/kimi-code@2.1.0', '@qwen-code/qwen-code@0.24.4'],
  // Kimi's program does not run on older versions.
  'node@22.24.0',
];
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
await run('node', ['installArchSpecificPackage.js'], { cwd: join(folder, 'node_modules/node') });

// The search path of an agent leaves out the folders of npm scripts.
const programs = join(folder, 'bin');
mkdirSync(programs, { recursive: true });
const installedAt = (name) => join(folder, 'node_modules/.bin', name);
for (const name of ['claude', 'codex', 'copilot', 'gemini', 'qwen', 'kimi']) {
  rmSync(join(programs, name), { force: true });
  if (name !== 'kimi') symlinkSync(installedAt(name), join(programs, name));
}
const kimi = `#!/bin/sh\nexec "${join(folder, 'node_modules/node/bin/node')}" "${installedAt('kimi')}" "$@"\n`;
writeFileSync(join(programs, 'kimi'), kimi, { mode: 0o755 });

/** Some programs are told the address of the model by their environment, which is read once. */
const port = await new Promise((resolve) => {
  const server = createServer().listen(0, '127.0.0.1', () => {
    const { port: free } = server.address();
    server.close(() => resolve(free));
  });
});
const model = `http://127.0.0.1:${port}`;
mkdirSync(join(home, '.qwen'), { recursive: true });
writeFileSync(
  join(home, '.qwen/.env'),
  `OPENAI_BASE_URL=${model}/v1\nOPENAI_API_KEY=none\nOPENAI_MODEL=loopback\n`,
);

const env = {
  HOME: home,
  CODEX_HOME: join(home, '.codex'),
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  MODEL_PORT: String(port),
  COPILOT_OFFLINE: 'true',
  COPILOT_PROVIDER_BASE_URL: `${model}/v1`,
  COPILOT_MODEL: 'loopback',
  GOOGLE_GEMINI_BASE_URL: model,
  GEMINI_API_KEY: 'none',
  KIMI_MODEL_BASE_URL: `${model}/v1`,
  KIMI_MODEL_API_KEY: 'none',
  KIMI_MODEL_NAME: 'loopback',
  KIMI_DISABLE_TELEMETRY: '1',
  PATH: [programs, process.env.PATH].join(delimiter),
  // The startup files of the user's shell would bring back other programs.
  SHELL: '/bin/false',
};
const chosen = process.argv.slice(2).join('|');
const names = chosen ? ['-t', chosen] : [];
const tests = ['vitest', 'run', '--config', 'tests/agents/vitest.config.ts', ...names];
const { code } = await run('npx', tests, { env });
process.exit(code);
