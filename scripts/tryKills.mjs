import { build } from './build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { run, together } from './run.mjs';

/** Kills the service, the app, its page and agents at random moments of a hundred turns. `npm test` has a few of these. */
await prepare({ forTests: true });
await together(compileNativeModules(), build());
const args = ['playwright', 'test', '--config', 'tests/playwright.config.ts', 'killedTurns'];
const { code } = await run('npx', args, { env: { KILLS: process.argv[2] ?? '100' } });
process.exit(code);
