/*
 * Prepares the checkout, compiles and builds the app, then runs the server in this same process,
 * handing it the built page and web client.
 */
import { join } from 'node:path';
import { build } from './build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { root, together } from './run.mjs';

/** A server of one's own, for remote access. `packages/local-services/src/server.ts` tells its options. */
try {
  await prepare();
  await together(compileNativeModules(), build());
  const { tsImport } = await import('tsx/esm/api');
  // tsImport loads the TypeScript source directly, resolved relative to this script.
  const server = await tsImport('../packages/local-services/src/server.ts', import.meta.url);
  await server.runServer(process.argv.slice(2), {
    folder: join(root, 'dist/renderer'),
    client: join(root, 'dist/main/webClient.js'),
  });
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
