import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ProjectScripts } from '@brenvik/shared-types';
import { readPlainFile } from '../files/readPlainFile';

const LOCK_FILES = {
  'pnpm-lock.yaml': 'pnpm',
  'yarn.lock': 'yarn',
  'bun.lock': 'bun',
  'bun.lockb': 'bun',
  'package-lock.json': 'npm',
};
/** The usual names of a start script. The first one that a project has is suggested. */
const START_SCRIPTS = ['dev', 'start', 'serve', 'develop', 'watch'];

const LARGEST_MANIFEST = 10 * 1024 * 1024;

interface Manifest {
  readonly packageManager?: unknown;
  readonly scripts?: unknown;
}

async function readManifest(projectPath: string): Promise<Manifest> {
  try {
    const text = await readPlainFile(join(projectPath, 'package.json'), LARGEST_MANIFEST);
    return JSON.parse(text.toString()) ?? {};
  } catch {
    return {}; // there is no package.json, or it is being written at the moment
  }
}

function packageManagerOf(projectPath: string, { packageManager }: Manifest): string | undefined {
  // "pnpm@9.1.0+sha512…"
  const named = /^(npm|pnpm|yarn|bun)@/.exec(String(packageManager))?.[1];
  const lockFile = Object.entries(LOCK_FILES).find(([file]) => existsSync(join(projectPath, file)));
  return named ?? lockFile?.[1];
}

/** The scripts of a project, and the command that probably starts it. */
export async function readProjectScripts(projectPath: string): Promise<ProjectScripts> {
  const manifest = await readManifest(projectPath);
  const scripts = Object.fromEntries(
    Object.entries(manifest.scripts ?? {}).filter(([, command]) => typeof command === 'string'),
  );
  const packageManager = packageManagerOf(projectPath, manifest);
  const startScript = START_SCRIPTS.find((name) => Object.hasOwn(scripts, name));
  return {
    command: startScript ? `${packageManager ?? 'npm'} run ${startScript}` : null,
    ...(packageManager && { packageManager }),
    scripts,
  };
}
