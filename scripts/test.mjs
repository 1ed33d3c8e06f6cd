import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { compileNativeModules, prepare } from './prepare.mjs';
import { run } from './run.mjs';

const reports = mkdtempSync(join(tmpdir(), 'brenvik-tests-'));
const hasColours = process.stdout.isTTY === true;
const totals = { passed: 0, failed: 0 };

/** Runs a part to its end. A fault outside of any single test counts as one failure, a part without tests as one test. */
async function check(name, command, args, { env, countTests = () => [1, 0] } = {}) {
  const began = performance.now();
  const colours = hasColours ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' };
  const { code, output } = await run(command, args, { quiet: true, env: { ...colours, ...env } });
  const seconds = ((performance.now() - began) / 1000).toFixed(1);
  const [passed, failed] = code === 0 ? countTests() : countFailed(countTests);
  totals.passed += passed;
  totals.failed += failed;
  console.log(`${failed === 0 ? '✓' : '✗'} ${name} (${seconds} s)`);
  if (failed > 0) console.log(`\n${output.trim()}\n`);
  return failed === 0;
}

function countFailed(countTests) {
  try {
    const [passed, failed] = countTests();
    return failed > 0 ? [passed, failed] : [passed, 1];
  } catch {
    return [0, 1]; // it ended before it could report
  }
}

async function vitest(name, project) {
  const report = join(reports, `${name}.json`);
  const args = ['vitest', 'run', '--project', project, '--no-allowOnly', '--silent=passed-only'];
  const reporters = ['--reporter=minimal', '--reporter=json', `--outputFile.json=${report}`];
  await check(name, 'npx', [...args, ...reporters], {
    countTests() {
      const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
      return [numPassedTests, numFailedTests];
    },
  });
}

async function wholeApp() {
  const report = join(reports, 'app.json');
  const args = ['playwright', 'test', '--config', 'tests/playwright.config.ts', '--forbid-only'];
  await check('the whole app', 'npx', args, {
    env: { PLAYWRIGHT_JSON_OUTPUT_FILE: report },
    countTests() {
      const { stats } = JSON.parse(readFileSync(report, 'utf8'));
      if (stats.flaky > 0)
        console.log(`${stats.flaky} of the whole app passed at the second try only.`);
      return [stats.expected + stats.flaky, stats.unexpected];
    },
  });
}

/** Whether a step without tests of its own came to its end; else it counts as one failure. */
const isDone = (step) =>
  step.then(
    () => true,
    (error) => {
      console.log(error.message);
      totals.failed += 1;
      return false;
    },
  );

const lint = ['biome', 'ci', '--diagnostic-level=warn', `--colors=${hasColours ? 'force' : 'off'}`];

if (await isDone(prepare({ forTests: true }))) {
  const build = check('build', process.execPath, ['scripts/build.mjs']);
  const [isCompiled, isBuilt] = await Promise.all([
    isDone(compileNativeModules()),
    build,
    check('types', 'npx', ['tsc', '-b']),
    check('lint and format', 'npx', [...lint, '.']),
    vitest('rules', 'pure'),
    // Some of them look at the models of the 3D office.
    build.then(() => vitest('controls', 'browser')),
  ]);
  if (isCompiled && isBuilt) {
    // Terminals, browsers and their deadlines get the machine for themselves.
    await vitest('services', 'native');
    await wholeApp();
  } else {
    console.log('Without a build, neither the services nor the whole app were tested.');
  }
}
rmSync(reports, { recursive: true, force: true });
console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exit(totals.failed === 0 ? 0 : 1);
