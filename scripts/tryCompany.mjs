import { join } from 'node:path';
import { BUNDLED_FORMS } from '../packages/agent-server/build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { root, run, together } from './run.mjs';

/**
 * Kills the company's service at random moments, a hundred times or as often as the first argument says, and compares what
 * comes of its tickets with those of a company that was left in peace. `100 3 plain` does it in a project without git, and
 * `100 3 models` with real agents that ask a scripted model.
 */
await prepare({ forTests: true });
const service = join(root, '.cache/company/service.mjs');
async function bundle() {
  const esbuild = await import('esbuild');
  await esbuild.build({
    ...{ absWorkingDir: root, entryPoints: ['packages/host/src/test/companyService.ts'] },
    ...{ outfile: service, bundle: true, platform: 'node', target: 'node20', format: 'esm' },
    ...{ alias: BUNDLED_FORMS, external: ['better-sqlite3', 'node-pty', '@parcel/watcher'] },
    // Packages in the older module form call `require`.
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
  });
}
await together(compileNativeModules(), bundle());
const args = ['--import', 'tsx', 'tests/company/lives.ts', service, ...process.argv.slice(2)];
const { code } = await run(process.execPath, args);
process.exit(code);
