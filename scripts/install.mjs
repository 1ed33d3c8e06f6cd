import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * Installs an unpacked app for its user: "node install.mjs [folder]". It then updates itself. An update first runs
 * "node install.mjs --check" of the new version, which changes nothing.
 */
const source = fileURLToPath(new URL('..', import.meta.url));
const { version, builtFor } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));

function fail(reason) {
  console.error(reason);
  process.exit(1);
}

/** The native modules fit one main version of Node, and one kind of system. */
function checkThisComputer() {
  const load = createRequire(join(source, 'package.json'));
  try {
    load('node-pty');
    load('@parcel/watcher');
    const Database = load('better-sqlite3');
    new Database(':memory:').close();
  } catch {
    const here = `Node ${process.versions.node} on ${process.platform}-${process.arch}`;
    fail(`Brenvik ${version} needs ${builtFor}. This is ${here}.`);
  }
}

const quoted = (text) => `'${text.replaceAll("'", "'\\''")}'`;
/** Menu entries have rules of their own: the text is unescaped twice, and "%" begins a code. */
const menuWord = (text) =>
  `"${text
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`;

function install(folder, data) {
  // A version that is there whole is not touched: the app may be running from it.
  const target = join(folder, 'versions', version);
  if (!existsSync(join(target, 'package.json'))) {
    rmSync(target, { recursive: true, force: true });
    const copy = `${target}.new`;
    rmSync(copy, { recursive: true, force: true });
    mkdirSync(join(folder, 'versions'), { recursive: true });
    cpSync(source, copy, { recursive: true });
    renameSync(copy, target);
  }
  cpSync(join(source, 'update.json'), join(folder, 'update.json'));
  const current = join(folder, 'current');
  rmSync(`${current}.next`, { force: true });
  symlinkSync(join('versions', version), `${current}.next`);
  renameSync(`${current}.next`, current);

  const programs = join(homedir(), '.local/bin');
  const launcher = join(programs, 'brenvik');
  mkdirSync(programs, { recursive: true });
  // Node can move when it is updated itself.
  const script = `#!/bin/sh
node=${quoted(process.execPath)}
[ -x "$node" ] || node=node
exec "$node" ${quoted(join(current, 'dist/main/index.js'))} "$@"
`;
  writeFileSync(launcher, script);
  chmodSync(launcher, 0o755);

  if (process.platform === 'linux') addToMenu(join(data, 'applications'), launcher, current);
  console.log(`Brenvik ${version} is installed. Start it with “${launcher}”.`);
  if (spawnSync('git', ['--version']).error) {
    console.log(
      'git is missing. Agents need it to change files, since it lets you undo what they do.',
    );
  }
}

function addToMenu(menu, launcher, current) {
  mkdirSync(menu, { recursive: true });
  writeFileSync(
    join(menu, 'brenvik.desktop'),
    `[Desktop Entry]
Type=Application
Name=Brenvik
Comment=A development environment around AI coding agents
Exec=${menuWord(launcher)} %f
Icon=${join(current, 'renderer/app/look/icon.png').replaceAll('\\', '\\\\')}
Categories=Development;
`,
  );
}

if (!existsSync(join(source, 'update.json'))) {
  fail('This is no packed app. “npm run pack” makes one.');
}
checkThisComputer();
if (process.argv[2] !== '--check') {
  if (process.platform === 'win32') {
    fail('There is no installer for Windows yet. “node dist\\main\\index.js” starts the app.');
  }
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = resolve(process.argv[2] ?? join(data, 'brenvik-app'));
  try {
    install(folder, data);
  } catch (error) {
    fail(`Brenvik cannot be installed: ${error.message}`);
  }
}
