import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { alone, mustRun, root } from './run.mjs';

const stampFile = join(root, 'dist', 'built.json');
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
/** The models of the 3D office are made by program, and lie beside the pages. */
const MODELS = ['hq-people', 'hq-furniture'];
const SKIPPED = new Set(['node_modules', 'dist', '.types', 'README.md', ...MODELS]);
const KEPT_MS = 7 * 24 * 60 * 60 * 1000;

const KIT = 'packages/office-kit';

/** What is built, and the folders whose change makes it stale. A target may need an earlier one. */
const TARGETS = {
  models: { sources: [KIT], build: buildModels },
  pages: {
    sources: ['renderer', 'packages/shared-types', KIT],
    build: buildPages,
    after: 'models',
  },
  desktop: { sources: ['main', 'packages', 'shared'], build: buildDesktop },
  service: { sources: ['packages'], build: buildService },
};

const NOW = '--now';

/** Builds what has changed since the last time, in a process that takes the tools away with it. */
export async function build() {
  if (staleTargets().stale.length === 0) return;
  await alone('build', async () => {
    const { stale } = staleTargets();
    if (stale.length === 0) return;
    console.error(`Building ${stale.join(', ')} …`);
    const script = fileURLToPath(import.meta.url);
    process.stderr.write(await mustRun('Building', process.execPath, [script, NOW]));
  });
}

async function buildStale() {
  const { stale, built, states } = staleTargets();
  // A build that ends half-way leaves nothing that counts as built.
  const others = Object.entries(built).filter(([name]) => !stale.includes(name));
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(stampFile, JSON.stringify(Object.fromEntries(others)));
  const ends = {};
  for (const name of stale) {
    const { after, build } = TARGETS[name];
    ends[name] = Promise.resolve(ends[after]).then(build);
  }
  await Promise.all(Object.values(ends));
  writeFileSync(stampFile, JSON.stringify(states));
}

/** Other versions of the tools and libraries make other files. */
const TOOLS = ['scripts/build.mjs', 'package.json', 'package-lock.json'];

function staleTargets() {
  let built = {};
  try {
    built = JSON.parse(readFileSync(stampFile, 'utf8'));
  } catch {
    // Nothing is built yet.
  }
  const folders = new Set(Object.values(TARGETS).flatMap(({ sources }) => sources));
  const digests = new Map([...folders, ...TOOLS].map((source) => [source, digestOf(source)]));
  const states = Object.fromEntries(
    Object.entries(TARGETS).map(([name, { sources }]) => [
      name,
      [...sources, ...TOOLS].map((source) => digests.get(source)).join(' '),
    ]),
  );
  const stale = Object.keys(TARGETS).filter((name) => built[name] !== states[name]);
  return { stale, built, states };
}

/** Changes when a source is added, removed, renamed or written. */
function digestOf(source) {
  const digest = createHash('sha256');
  const visit = (path) => {
    const state = statSync(join(root, path), { throwIfNoEntry: false });
    if (!state) return; // an editor's own mark, or gone since
    if (!state.isDirectory()) {
      digest.update(`${path}\0${state.size}\0${state.mtimeMs}\0`);
      return;
    }
    for (const name of readdirSync(join(root, path)).sort()) {
      if (!SKIPPED.has(name) && !name.includes('.test.')) visit(`${path}/${name}`);
    }
  };
  visit(source);
  return digest.digest('base64url');
}

/** A window that is open loads its screens when they are first used, also after a newer build. */
function removeOld(folder) {
  const path = join(root, 'dist', folder);
  if (!existsSync(path)) return;
  for (const name of readdirSync(path)) {
    const file = join(path, name);
    if (Date.now() - statSync(file).mtimeMs > KEPT_MS) rmSync(file, { recursive: true });
  }
}

async function buildModels() {
  const folder = join(root, 'renderer/public');
  for (const name of MODELS) rmSync(join(folder, name), { recursive: true, force: true });
  const program = join(root, KIT, 'src/makeKit.ts');
  await mustRun('Making the office', process.execPath, ['--import', 'tsx', program, folder]);
}

async function buildPages() {
  removeOld('renderer/assets');
  const { build: vite } = await import('vite');
  await vite({
    configFile: join(root, 'renderer/vite.config.ts'),
    root: join(root, 'renderer'),
    logLevel: 'warn',
    build: { emptyOutDir: false, reportCompressedSize: false, chunkSizeWarningLimit: 10_000 },
  });
}

const NATIVE = ['better-sqlite3', 'node-pty', '@parcel/watcher'];

async function buildDesktop() {
  removeOld('main');
  const esbuild = await import('esbuild');
  const { BUNDLED_FORMS } = await import('../packages/agent-server/build.mjs');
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
      alias: BUNDLED_FORMS,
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
    // What the gateway adds to the page for ordinary browsers.
    esbuild.build({
      ...common,
      entryPoints: { webClient: 'main/web/webClient.ts' },
      outdir: 'dist/main',
      platform: 'browser',
      target: ['chrome120', 'firefox120', 'safari17'],
      format: 'iife',
      minify: true,
      sourcemap: false,
      define: { __VERSION__: JSON.stringify(version) },
    }),
  ]);
}

async function buildService() {
  const { build: service } = await import('../packages/agent-server/build.mjs');
  await service();
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await (process.argv[2] === NOW ? buildStale() : build()).catch((error) => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
