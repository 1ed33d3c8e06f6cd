import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const here = fileURLToPath(new URL('.', import.meta.url));

/** The service as Node runs it: `dist/index.js`. Native packages stay in node_modules. */
export async function build() {
  const esbuild = await import('esbuild');
  await rm(new URL('dist', import.meta.url), { recursive: true, force: true });
  await esbuild.build({
    absWorkingDir: here,
    entryPoints: { index: 'src/main.ts' },
    outdir: 'dist',
    bundle: true,
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    sourcemap: true,
    logLevel: 'warning',
    external: ['better-sqlite3', 'node-pty', '@parcel/watcher'],
    // Packages in the older module form call `require`.
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
  });
}
