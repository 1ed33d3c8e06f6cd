import { build } from './build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { runApp } from './run.mjs';

try {
  await prepare();
  await Promise.all([compileNativeModules(), build()]);
  runApp();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
