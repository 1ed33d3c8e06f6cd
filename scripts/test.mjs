import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepare } from './prepare.mjs';
import { run } from './run.mjs';

const reports = mkdtempSync(join(tmpdir(), 'brenvik-tests-'));
const totals = { passed: 0, failed: 0 };
let sound = true;

/** Runs one check; its output is shown whole when it ends, so that parallel checks do not mix. */
async function check(name, command, args, options) {
  const began = performance.now();
  const { code, output } = await run(command, args, { quiet: true, ...options });
  const seconds = ((performance.now() - began) / 1000).toFixed(1);
  const ok = code === 0;
  sound &&= ok;
  console.log(`${ok ? '✓' : '✗'} ${name} (${seconds} s)`);
  if (!ok) console.log(output);
}

async function vitest(name, ...projects) {
  const report = join(reports, `${name}.json`);
  await check(name, 'npx', [
    'vitest',
    'run',
    ...projects.flatMap((project) => ['--project', project]),
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ]);
  count(report, ({ numPassedTests, numFailedTests }) => [numPassedTests, numFailedTests]);
}

async function wholeApp() {
  const report = join(reports, 'app.json');
  const args = ['playwright', 'test', '--config', 'tests/playwright.config.ts'];
  await check('the whole app', 'npx', args, { env: { PLAYWRIGHT_JSON_OUTPUT_FILE: report } });
  count(report, ({ stats }) => [stats.expected + stats.flaky, stats.unexpected]);
}

function count(report, read) {
  try {
    const [passed, failed] = read(JSON.parse(readFileSync(report, 'utf8')));
    totals.passed += passed;
    totals.failed += failed;
  } catch {
    sound = false; // the runner ended before it could report, and its output is shown above
  }
}

try {
  await prepare({ forTests: true });
  await Promise.all([
    check('types', 'npx', ['tsc', '-b']),
    check('lint and format', 'npx', ['biome', 'ci', '--diagnostic-level=warn', '.']),
    check('build', process.execPath, ['scripts/build.mjs']),
    vitest('rules', 'pure'),
  ]);
  await vitest('services', 'native');
  await vitest('controls', 'browser');
  await wholeApp();
} catch (error) {
  console.error(error.message);
  sound = false;
}
rmSync(reports, { recursive: true, force: true });
console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exit(sound && totals.failed === 0 && totals.passed > 0 ? 0 : 1);
