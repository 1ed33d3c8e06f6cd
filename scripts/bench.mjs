import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { build } from './build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { root, run, together } from './run.mjs';

/** Each file of `bench/` measures one road against the bare part below it. Names on the command line pick some. */
await prepare({ forTests: true });
await together(compileNativeModules(), build());
const wanted = process.argv.slice(2);
const files = readdirSync(join(root, 'bench')).filter(
  (file) =>
    file.endsWith('.ts') &&
    file !== 'measure.ts' &&
    (wanted.length === 0 || wanted.includes(file.slice(0, -3))),
);
let kept = true;
for (const file of files) {
  const { code } = await run('npx', ['tsx', 'bench/measure.ts', file]);
  kept &&= code === 0;
}
process.exit(kept ? 0 : 1);
