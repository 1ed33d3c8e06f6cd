import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { prepare } from './prepare.mjs';
import { root } from './run.mjs';

try {
  await prepare();
  const { build } = await import('./build.mjs');
  await build();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

const app = spawn(process.execPath, [join(root, 'dist/main/index.js'), ...process.argv.slice(2)], {
  // A relative path on the command line means the folder in which the user typed it.
  cwd: process.env.INIT_CWD ?? process.cwd(),
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal));
app.on('close', (code) => process.exit(code ?? 1));
