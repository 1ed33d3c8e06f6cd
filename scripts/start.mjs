/*
 * Prepares and builds the app, then runs it with the environment that chatAgent() yields; failures
 * exit with 1.
 */
import { build } from './build.mjs';
import { chatAgent } from './chatAgent.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { runApp, together } from './run.mjs';

try {
  await prepare();
  await together(compileNativeModules(), build());
  runApp(await chatAgent());
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
