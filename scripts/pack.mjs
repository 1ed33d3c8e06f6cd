/*
 * Turns the source tree into a signed package for the system it runs on. It builds into emptied
 * folders, gathers the built files and the installed packages they load under one folder, archives
 * that folder and removes it. The public key has to be inside before the archive is made, and the
 * archive has to be finished before its digest goes into the signed "latest.json". Runs on several
 * systems can share one output folder and one key.
 */
import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  sign,
} from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { compileNativeModules, prepare } from './prepare.mjs';
import { mustRun, root as rootFolder } from './run.mjs';

/**
 * Absolute and without a trailing separator: folderOf compares it as a prefix, and pack cuts it
 * off by its length.
 */
const root = resolve(rootFolder);

const USAGE = `Packs the app for this kind of system, and signs it for the update feed.

  npm run pack -- --key release.pem --feed https://brenvik.example/updates --out releases

  --key     signs the releases. Made when there is none. Whoever has it can change every installed app.
  --feed    where installed apps look for updates
  --notes   a Markdown file that tells what is new
  --out     gets the package and "latest.json". A server with --updates offers this folder.

scripts/packing.md tells what each system needs.
`;

/** What the built files load while they run. */
const PACKAGES = [
  ...['better-sqlite3', 'node-pty', '@parcel/watcher'],
  ...['typescript', 'typescript6', 'typescript-language-server', '@vue/language-server'],
];
const FILES = [
  ...['dist/main', 'dist/renderer', 'packages/agent-server/dist', 'scripts/install.mjs'],
  'renderer/app/look/icon.png',
];
/** Sources and what other systems need. */
const LEFT_OUT = [
  /\.map$/,
  /\/(better-sqlite3|node-pty)\/(deps|src|third_party)(\/|$)/,
  /\/build\/Release\/(obj|\.deps)/,
  new RegExp(`/node-pty/prebuilds/(?!${process.platform}-${process.arch})`),
];

const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'));

/** The folder of a package, as Node finds it from another one. */
function folderOf(name, from) {
  // Climbs from the asking package and ends above the root, so a node_modules outside the project
  // is not packed.
  for (let folder = from; folder.startsWith(root); folder = dirname(folder)) {
    const found = join(folder, 'node_modules', name);
    if (existsSync(join(found, 'package.json'))) return found;
  }
  return undefined;
}

/** The packages with everything that they need. */
function packageFolders() {
  const folders = new Set();
  const add = (name, from) => {
    const folder = folderOf(name, from);
    // What is not installed is passed over, such as optional packages for other systems. The
    // second check ends circles of dependencies.
    if (!folder || folders.has(folder)) return;
    folders.add(folder);
    const { dependencies, optionalDependencies } = readJson(join(folder, 'package.json'));
    for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) {
      // Looked up from the package that needs it, so two versions of one name are both found, each
      // in its own place.
      add(needed, folder);
    }
  };
  for (const name of PACKAGES) add(name, join(root, 'packages/host'));
  return folders;
}

function copy(from, to) {
  // The patterns expect forward slashes, also on Windows. A folder that is refused is left out
  // with all it holds.
  const filter = (path) => !LEFT_OUT.some((pattern) => pattern.test(path.replaceAll(sep, '/')));
  cpSync(from, to, { recursive: true, dereference: true, filter });
}

/** Each release is signed with this key. Installed apps know its public half. */
function signingKey(path) {
  if (!existsSync(path)) {
    const { privateKey } = generateKeyPairSync('ed25519');
    writeFileSync(path, privateKey.export({ format: 'pem', type: 'pkcs8' }), { mode: 0o600 });
    console.log(`${path} is new. Keep it safe: later releases need the same key.`);
  }
  // Read back from the file, so a new key takes the same path as an old one.
  return createPrivateKey(readFileSync(path));
}

async function pack({ key: keyFile, feed, notes, out }) {
  await prepare();
  await compileNativeModules();
  // Older builds leave files behind for windows that are still open.
  for (const built of ['dist', 'packages/agent-server/dist'])
    rmSync(join(root, built), { recursive: true, force: true });
  // The stamp file went with "dist", so every target counts as stale and is built again.
  await build();

  const { version, description, engines } = readJson(join(root, 'package.json'));
  const name = `brenvik-${version}-${process.platform}-${process.arch}`;
  const folder = resolve(out);
  const app = join(folder, name);
  rmSync(app, { recursive: true, force: true });
  mkdirSync(app, { recursive: true });
  for (const file of FILES) copy(join(root, file), join(app, file));
  // Each package keeps its place below the root, nested ones too: "/work/node_modules/node-pty"
  // with the root "/work" becomes "node_modules/node-pty" in the app. Node's lookup then works as
  // before.
  for (const found of packageFolders()) copy(found, join(app, found.slice(root.length)));
  const key = signingKey(keyFile);
  const publicKey = createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64');
  const write = (file, record) => writeFileSync(join(app, file), JSON.stringify(record, null, 2));
  // Node 20.19.1 on 64-bit Linux gives "Node 20 on linux-x64". The installer shows this when the
  // native modules do not load.
  const builtFor = `Node ${process.versions.node.split('.')[0]} on ${process.platform}-${process.arch}`;
  write('package.json', {
    ...{ name: 'brenvik', version, description, engines, type: 'module' },
    builtFor,
  });
  // The installer takes this file as the mark of a packed app.
  write('update.json', { feed, key: publicKey });

  const file = `${name}.tar.gz`;
  await mustRun('Packing', 'tar', ['-czf', join(folder, file), '-C', folder, name]);
  rmSync(app, { recursive: true });
  publish(folder, file, { version, key, notes: notes && readFileSync(notes, 'utf8') });
  console.log(`${join(out, file)} is ready. On a computer with Node and Chromium:

  tar -xzf ${file} && node ${name}/scripts/install.mjs
`);
}

/** Adds this system to the release in the folder, or begins a new one. */
function publish(folder, file, { version, key, notes = '' }) {
  const data = readFileSync(join(folder, file));
  const entry = {
    name: file,
    size: data.length,
    sha256: createHash('sha256').update(data).digest('hex'),
  };
  const latest = join(folder, 'latest.json');
  // The release is a string of JSON inside JSON, so it is parsed twice.
  const known = existsSync(latest) ? JSON.parse(readJson(latest).release) : {};
  // Packing 1.2.0 on a second system keeps the entry of the first; another version starts with no
  // entries.
  const files = known.version === version ? known.files : {};
  const release = JSON.stringify({
    ...{ version, notes },
    files: { ...files, [`${process.platform}-${process.arch}`]: entry },
  });
  if (notes) writeFileSync(join(folder, `notes-${version}.md`), notes);
  // Ed25519 does its own hashing, so no digest is named.
  const signature = sign(null, Buffer.from(release), key).toString('base64');
  // Stored as the very text that was signed, since writing the object out again could change its
  // bytes.
  writeFileSync(latest, JSON.stringify({ release, signature }));
}

try {
  const text = { type: 'string' };
  const options = { key: text, feed: text, notes: text, out: text, help: { type: 'boolean' } };
  const { values } = parseArgs({ options });
  if (values.help || !values.key || !values.feed || !values.out) console.log(USAGE);
  else await pack(values);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
