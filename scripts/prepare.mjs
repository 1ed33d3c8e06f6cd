import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { mustRun, root } from './run.mjs';

/** Programs that the app calls, and the Debian packages that bring them. */
const APP = { chromium: 'chromium', git: 'git', rg: 'ripgrep', zenity: 'zenity', xclip: 'xclip' };
/** The native modules are compiled on this machine. */
const COMPILER = { python3: 'python3', make: 'make', 'g++': 'g++' };
const TESTS = { zsh: 'zsh', fish: 'fish' };

const stamp = join(root, 'node_modules', '.brenvik-install');

/** Everything that `npm start` or `npm test` needs on this machine; done already, it takes no time. */
export async function prepare({ forTests = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new Error(`Brenvik needs Node 20.19 or later; this is ${process.versions.node}.`);
  }
  await Promise.all([
    installPrograms({ ...APP, ...COMPILER, ...(forTests ? TESTS : {}) }),
    installPackages(),
  ]);
  await buildNativeModules();
}

function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false; // not in this folder
    }
  });
}

const isThere = (program) =>
  program === 'chromium'
    ? !!process.env.BRENVIK_CHROMIUM ||
      process.platform !== 'linux' ||
      onPath('chromium') ||
      onPath('google-chrome')
    : onPath(program);

async function installPrograms(programs) {
  const missing = Object.keys(programs).filter((program) => !isThere(program));
  if (missing.length === 0) return;
  const packages = missing.map((program) => programs[program]);
  if (process.getuid?.() !== 0 || !onPath('apt-get')) {
    const optional = missing.every((program) => program in APP && program !== 'git');
    const sentence = `Brenvik works best with these installed: ${packages.join(', ')}.`;
    if (!optional)
      throw new Error(`Install these first, then start again: ${packages.join(', ')}.`);
    console.error(sentence);
    return;
  }
  console.error(`Installing ${packages.join(', ')} …`);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  const patient = ['-o', 'DPkg::Lock::Timeout=300'];
  await mustRun('Reading the package lists', 'apt-get', [...patient, 'update'], { env });
  const install = [...patient, 'install', '-y', '--no-install-recommends', ...packages];
  await mustRun('Installing programs', 'apt-get', install, { env });
}

function lockDigest() {
  const lock = readFileSync(join(root, 'package-lock.json'));
  return createHash('sha256').update(lock).update(process.versions.modules).digest('hex');
}

async function installPackages() {
  if (existsSync(stamp) && readFileSync(stamp, 'utf8').startsWith(lockDigest())) return;
  console.error('Installing packages …');
  await mustRun('Installing packages', 'npm', [
    'ci',
    '--ignore-scripts',
    '--no-audit',
    '--no-fund',
  ]);
  writeFileSync(stamp, `${lockDigest()}\n`);
}

async function buildNativeModules() {
  if (readFileSync(stamp, 'utf8').includes('native')) return;
  console.error('Compiling native modules …');
  // Node usually lies beside the headers of its own version; others would have to be fetched.
  const nodedir = dirname(dirname(process.execPath));
  const hasHeaders = existsSync(join(nodedir, 'include/node/node.h'));
  // The database compiles in half the time this way and runs as fast for our use.
  await mustRun('Compiling native modules', 'npm', ['rebuild', 'better-sqlite3', 'node-pty'], {
    env: {
      CFLAGS: '-O1',
      CXXFLAGS: '-O1',
      ...(hasHeaders && { npm_config_nodedir: nodedir }),
    },
  });
  writeFileSync(stamp, `${lockDigest()}\nnative\n`);
}
