import { chmod, copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Puts the scripted program of `acpAgent.mjs` into a folder, signed in or not. */
export async function installAcpAgent(
  folder: string,
  isSignedIn = true,
  name = 'kimi',
): Promise<void> {
  await mkdir(folder, { recursive: true });
  const agent = join(folder, 'acpAgent.mjs');
  await copyFile(join(import.meta.dirname, 'acpAgent.mjs'), agent);
  await writeFile(join(folder, name), `#!/bin/sh\nexec "${process.execPath}" "${agent}" "$@"\n`);
  await chmod(join(folder, name), 0o755);
  if (isSignedIn) await writeFile(join(folder, 'account'), '');
}
