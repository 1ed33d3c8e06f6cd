/*
 * Finds the program file of a Chromium-like browser: the choice in the environment first, then
 * known names in the folders of `PATH`, then fixed places under `/Applications`. The result is
 * undefined if none of them can be run.
 */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];
const MAC_APPS = ['Chromium', 'Google Chrome'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
);

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** `BRENVIK_CHROMIUM` names the browser; otherwise it is the first one found. */
export function findChromium(env: NodeJS.ProcessEnv = process.env): string | undefined {
  if (env.BRENVIK_CHROMIUM) return env.BRENVIK_CHROMIUM;
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean);
  // The name counts before the folder: `chromium` in the last folder wins over `google-chrome` in
  // the first.
  const candidates = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...candidates, ...MAC_APPS].find(isProgram);
}
