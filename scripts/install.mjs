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
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Installs an unpacked app for its user: "node install.mjs [folder]". It then updates itself. */
const source = fileURLToPath(new URL('..', import.meta.url));
const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));
if (!existsSync(join(source, 'update.json'))) {
  console.error('This is no packed app. “npm run pack” makes one.');
  process.exit(1);
}
const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
const folder = resolve(process.argv[2] ?? join(data, 'brenvik-app'));

// A version that is there whole is not touched: the app may be running from it.
const target = join(folder, 'versions', version);
if (!existsSync(target)) {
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
const quoted = (text) => `'${text.replaceAll("'", "'\\''")}'`;
const entry = join(current, 'dist/main/index.js');
writeFileSync(launcher, `#!/bin/sh\nexec ${quoted(process.execPath)} ${quoted(entry)} "$@"\n`);
chmodSync(launcher, 0o755);

const menu = join(data, 'applications');
mkdirSync(menu, { recursive: true });
writeFileSync(
  join(menu, 'brenvik.desktop'),
  `[Desktop Entry]
Type=Application
Name=Brenvik
Comment=A development environment around AI coding agents
Exec="${launcher}" %f
Icon=${join(current, 'renderer/app/look/icon.png')}
Categories=Development;
`,
);
console.log(`Brenvik ${version} is installed. Start it with “${launcher}”.`);
