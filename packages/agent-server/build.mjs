import { mkdir, rename, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const here = fileURLToPath(new URL('.', import.meta.url));

/** The form of a package that can be put into a bundle, where Node would take another one. */
export const BUNDLED_FORMS = { 'jsonc-parser': 'jsonc-parser/lib/esm/main.js' };

/**
 * The service as Node runs it, `dist/index.js`, and the tool server that agents start, `dist/memoryTools.js`. Each is one
 * whole file, replaced at once: a service may be running from the old one, and another may start at this moment. Native packages stay in node_modules.
 */
export async function build() {
  const esbuild = await import('esbuild');
  const { outputFiles } = await esbuild.build({
    absWorkingDir: here,
    entryPoints: { index: 'src/main.ts', memoryTools: '../memory/src/toolServer.ts' },
    outdir: 'dist',
    write: false,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    sourcemap: true,
    logLevel: 'warning',
    alias: BUNDLED_FORMS,
    external: ['better-sqlite3', 'node-pty', '@parcel/watcher'],
    // Packages in the older module form call `require`.
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
  });
  await mkdir(new URL('dist', import.meta.url), { recursive: true });
  for (const { path, contents } of outputFiles) {
    await writeFile(`${path}.${process.pid}`, contents);
    await rename(`${path}.${process.pid}`, path);
  }
}
