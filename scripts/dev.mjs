/*
 * Starts the app for development: it prepares and builds as usual, serves the pages from a Vite
 * server, and hands that server's port to the app through its environment.
 */
import { join } from 'node:path';
import { build } from './build.mjs';
import { chatAgent } from './chatAgent.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { root, runApp, together } from './run.mjs';

/** The pages reload as they are written; the rest is built once, as by `npm start`. */
try {
  await prepare();
  await together(compileNativeModules(), build());
  const { createServer } = await import('vite');
  const server = await createServer({
    configFile: join(root, 'renderer/vite.config.ts'),
    root: join(root, 'renderer'),
    server: { host: '127.0.0.1', port: 5193 },
  });
  await server.listen();
  // Asked of the server, because Vite may move on when 5193 is taken.
  const { port } = server.httpServer.address();
  const dev = { NODE_ENV: 'development', BRENVIK_DEV: '1', DEV_SERVER_PORT: String(port) };
  runApp({ ...dev, ...(await chatAgent()) });
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
