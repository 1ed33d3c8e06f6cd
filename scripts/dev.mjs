import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { prepare } from './prepare.mjs';
import { root } from './run.mjs';

/** The pages reload as they are written; the rest is built once, as by `npm start`. */
await prepare();
const { build } = await import('./build.mjs');
await build();
const { createServer } = await import('vite');
const server = await createServer({
  configFile: join(root, 'renderer/vite.config.ts'),
  root: join(root, 'renderer'),
  server: {
    host: '127.0.0.1',
    port: Number(process.env.DEV_SERVER_PORT ?? 5193),
    strictPort: true,
  },
});
await server.listen();
const app = spawn(process.execPath, [join(root, 'dist/main/index.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, NODE_ENV: 'development', BRENVIK_DEV: '1' },
});
app.on('close', async (code) => {
  await server.close();
  process.exit(code ?? 1);
});
