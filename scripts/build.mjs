import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { root } from './run.mjs';

const stampFile = join(root, 'dist', 'built.json');
const SKIPPED = new Set(['node_modules', 'dist', '.types', 'README.md']);

/** What is built, and the folders whose change makes it stale. */
const TARGETS = {
  pages: { sources: ['renderer', 'packages/shared-types'], build: buildPages },
  desktop: { sources: ['main', 'packages', 'shared'], build: buildDesktop },
  service: { sources: ['packages'], build: buildService },
};

/** Builds what has changed since the last time. */
export async function build() {
  const built = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {};
  const states = Object.fromEntries(
    Object.entries(TARGETS).map(([name, { sources }]) => [name, sources.map(stateOf).join(' ')]),
  );
  const stale = Object.keys(TARGETS).filter((name) => built[name] !== states[name]);
  if (stale.length === 0) return;
  console.error(`Building ${stale.join(', ')} …`);
  await Promise.all(stale.map((name) => TARGETS[name].build()));
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(stampFile, JSON.stringify({ ...built, ...states }));
}

/** Changes when a source below the folder is added, removed or written. */
function stateOf(folder) {
  let newest = 0;
  let count = 0;
  const visit = (path) => {
    for (const entry of readdirSync(path, { withFileTypes: true })) {
      if (SKIPPED.has(entry.name) || entry.name.includes('.test.')) continue;
      const below = join(path, entry.name);
      if (entry.isDirectory()) {
        visit(below);
      } else {
        count += 1;
        newest = Math.max(newest, statSync(below).mtimeMs);
      }
    }
  };
  visit(join(root, folder));
  return `${count}@${newest}`;
}

async function buildPages() {
  const { build: vite } = await import('vite');
  await vite({
    configFile: join(root, 'renderer/vite.config.ts'),
    root: join(root, 'renderer'),
    logLevel: 'warn',
  });
}

const NATIVE = ['better-sqlite3', 'node-pty', '@parcel/watcher'];

async function buildDesktop() {
  const esbuild = await import('esbuild');
  const common = { bundle: true, logLevel: 'warning', sourcemap: true, absWorkingDir: root };
  await Promise.all([
    esbuild.build({
      ...common,
      entryPoints: { index: 'main/index.ts' },
      outdir: 'dist/main',
      platform: 'node',
      target: 'node20',
      format: 'esm',
      splitting: true,
      external: NATIVE,
      // Packages in the older module form call `require`.
      banner: {
        js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
      },
    }),
    esbuild.build({
      ...common,
      entryPoints: { preload: 'main/bridge/preload.ts' },
      outdir: 'dist/main',
      platform: 'browser',
      target: 'chrome130',
      format: 'iife',
      sourcemap: false,
    }),
  ]);
}

async function buildService() {
  const { build: service } = await import('../packages/agent-server/build.mjs');
  await service();
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build();
