import {
  accessSync,
  constants,
  cpSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { alone, mustRun, root, run, together } from './run.mjs';

/** Programs, and the Debian packages that bring them. Without the useful ones the app says what it cannot do. */
const USEFUL = {
  rg: 'ripgrep',
  ...(process.platform === 'linux' && {
    ...{ chromium: 'chromium', zenity: 'zenity', xclip: 'xclip' },
    // Commands of agents run in its sandbox.
    bwrap: 'bubblewrap',
  }),
};
const COMPILER = { python3: 'python3', make: 'make', 'g++': 'g++' };
const TESTS = { chromium: 'chromium', zsh: 'zsh', fish: 'fish', tmux: 'tmux', vim: 'vim' };
const CHROMIUMS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

const folder = (...names) => join(root, 'node_modules', ...names);

/** Installs what this machine and this folder lack. Native modules are left to `compileNativeModules`. */
export async function prepare({ forTests = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new Error(`Brenvik needs Node 20.19 or later; this is ${process.versions.node}.`);
  }
  const needed = {
    git: 'git',
    ...(!nativeModulesWork() && COMPILER),
    ...(forTests && { ...USEFUL, ...TESTS }),
  };
  const isDebianRoot = process.getuid?.() === 0 && onPath('apt-get');
  if (isDebianRoot) await together(installDebian({ ...USEFUL, ...needed }), installPackages());
  tellMissing(needed, USEFUL);
  await installPackages();
}

function onPath(program) {
  if (program === 'chromium' && process.env.BRENVIK_CHROMIUM) return true;
  const names = program === 'chromium' ? CHROMIUMS : [program];
  return (process.env.PATH ?? '').split(delimiter).some((path) =>
    names.some((name) => {
      try {
        accessSync(join(path, name), constants.X_OK);
        return true;
      } catch {
        return false; // not in this folder
      }
    }),
  );
}

const missingOf = (programs) =>
  Object.keys(programs)
    .filter((program) => !onPath(program))
    .map((program) => programs[program])
    .join(', ');

function tellMissing(needed, { chromium, ...useful }) {
  const required = missingOf(needed);
  if (required)
    throw new Error(`Install these first, then start again: ${required}.${how(required)}`);
  // The app itself tells what it does without a Chromium.
  const missing = missingOf(useful);
  if (missing) console.error(`Brenvik works best with these installed: ${missing}.${how(missing)}`);
}
const how = (missing) =>
  onPath('apt-get') ? `\n  sudo apt install ${missing.replaceAll(',', '')}` : '';

async function installDebian(programs) {
  const missing = missingOf(programs);
  if (!missing) return;
  console.error(`Installing ${missing} …`);
  const apt = (...args) =>
    run('apt-get', ['-o', 'DPkg::Lock::Timeout=300', ...args], {
      quiet: true,
      env: { DEBIAN_FRONTEND: 'noninteractive' },
    });
  await apt('update');
  const packages = missing.split(', ');
  const { code, output } = await apt('install', '-y', '--no-install-recommends', ...packages);
  const errors = output.split('\n').filter((line) => /^(E|Err):/.test(line));
  if (code !== 0) console.error(errors.join('\n'));
}

/** npm writes down what it has installed; each package that this system needs has to be there as the lock names it. */
function packagesAreThere() {
  const packagesIn = (path) => JSON.parse(readFileSync(path, 'utf8')).packages;
  try {
    const installed = packagesIn(folder('.package-lock.json'));
    return Object.entries(packagesIn(join(root, 'package-lock.json')))
      .filter(([path]) => path.includes('node_modules/'))
      .every(([path, { version, optional }]) =>
        installed[path] ? installed[path].version === version : optional,
      );
  } catch {
    return false; // nothing installed yet, or not to its end
  }
}

const OFFLINE =
  /\b(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|ERR_SOCKET_TIMEOUT)\b/;

async function installPackages() {
  if (packagesAreThere()) return;
  await alone('packages', async () => {
    if (packagesAreThere()) return;
    console.error('Installing packages …');
    // Unlike `npm ci`, this keeps what has not changed, compiled modules too.
    const { code, output } = await run(
      'npm',
      [
        'install',
        '--no-save',
        '--ignore-scripts',
        '--no-audit',
        '--no-fund',
        '--loglevel=error',
        // npm itself would try for more than a minute before it says that there is no network.
        '--fetch-retry-mintimeout=1000',
        '--fetch-retry-maxtimeout=5000',
      ],
      { quiet: true },
    );
    if (code === 0) return;
    const [reason] = OFFLINE.exec(output) ?? [];
    if (reason) {
      throw new Error(
        `npm cannot reach its registry to install the packages (${reason}). Check the network, then start again.`,
      );
    }
    process.stderr.write(output);
    throw new Error('Installing packages failed.');
  });
}

/** Another Node version needs its own, so what tells is to load them. */
function nativeModulesWork() {
  const load = createRequire(folder('brenvik.js'));
  try {
    load('node-pty');
    const Database = load('better-sqlite3');
    new Database(':memory:').close();
    return true;
  } catch {
    return false;
  }
}

/** In a folder of their own: the compiler's tools fail in paths with blanks or quotes, and a half one is never used. */
export async function compileNativeModules() {
  if (nativeModulesWork()) return;
  await alone('native', async () => {
    if (nativeModulesWork()) return;
    console.error('Compiling native modules …');
    const workshop = mkdtempSync(join(tmpdir(), 'brenvik-native-'));
    const clear = () => rmSync(workshop, { recursive: true, force: true });
    process.on('exit', clear);
    try {
      const names = ['better-sqlite3', 'node-pty'];
      cpSync(join(root, 'package.json'), join(workshop, 'package.json'));
      for (const name of [...names, 'node-addon-api']) {
        cpSync(folder(name), join(workshop, 'node_modules', name), { recursive: true });
      }
      await mustRun('Compiling native modules', 'npm', ['rebuild', '--loglevel=error', ...names], {
        cwd: workshop,
        env: {
          // The database compiles in half the time this way and runs as fast for our use.
          CFLAGS: '-O1',
          CXXFLAGS: '-O1',
          npm_config_jobs: 'max',
          ...nodeHeaders(),
        },
      });
      for (const name of names) {
        const fresh = join(workshop, 'node_modules', name, 'build/Release');
        if (!existsSync(fresh)) continue; // it brings one for this system
        const built = folder(name, 'build');
        // Removed, not written over: a running app may have the old one loaded.
        rmSync(built, { recursive: true, force: true });
        const isWanted = (path) => !/(obj|obj\.target|\.deps|\.a)$/.test(path);
        cpSync(fresh, join(built, 'Release'), { recursive: true, filter: isWanted });
      }
    } finally {
      process.off('exit', clear);
      clear();
    }
  });
}

/** Node usually lies beside the headers of its own version; others would have to be fetched. */
function nodeHeaders() {
  const nodedir = dirname(dirname(process.execPath));
  return existsSync(join(nodedir, 'include/node/node.h')) ? { npm_config_nodedir: nodedir } : {};
}
