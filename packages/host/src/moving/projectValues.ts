/*
 * Finds which variables a project's .env files name, tells which lack a value here, and writes
 * given values into .env. Reading goes through one line pattern that the writer uses too, so both
 * agree on what counts as a variable. Nothing is cached: each call reads the folder again.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { done, failure, type Result } from '@brenvik/shared-types';
import { PRIVATE_FILE, writeFileWhole } from '@brenvik/state';
import { runGit } from '../git/runGit';

const VALUES = '.env';
/**
 * "export PORT=80 # web" gives the key PORT and the value "80 # web", as a trailing comment is not
 * split off. A line starting with "#" does not match.
 */
const LINE = /^\s*(?:export\s+)?([A-Za-z_]\w*)\s*=(.*)$/;

/** The variables of each file that a project keeps its settings in, such as ".env" and ".env.example". */
function readValues(folder: string): Map<string, Map<string, string>> {
  // Takes .env and .env.local, but not .envrc.
  const names = readdirSync(folder).filter((name) => /^\.env(\.|$)/.test(name));
  return new Map(
    names.map((name) => {
      const lines = readFileSync(join(folder, name), 'utf8').split(/\r?\n/);
      const entries = lines.flatMap((line) => {
        const [, key = '', value = ''] = LINE.exec(line) ?? [];
        return key ? [[key, value.trim()] as const] : [];
      });
      return [name, new Map(entries)];
    }),
  );
}

export function valueNames(folder: string): string[] {
  const all = [...readValues(folder).values()].flatMap((values) => [...values.keys()]);
  return [...new Set(all)].sort();
}

/** What the project names without having a value for it on this computer. */
export function missingValues(folder: string): string[] {
  const files = readValues(folder);
  // An empty value in a file counts as missing, and example files never count. A variable of this
  // process counts even when empty.
  const isSet = (key: string) =>
    process.env[key] !== undefined ||
    [...files].some(([name, values]) => !/example|sample|template/.test(name) && values.get(key));
  return valueNames(folder).filter((key) => !isSet(key));
}

/** Writes them into ".env", and leaves every other line as it is. */
export async function setValues(
  folder: string,
  values: Readonly<Record<string, unknown>>,
): Promise<Result> {
  const entries = Object.entries(values);
  // One unfit entry refuses the whole call before .env is touched. A line break would spill the
  // value into a further line.
  const wrong = entries.find(
    ([key, value]) =>
      !/^[A-Za-z_]\w*$/.test(key) || typeof value !== 'string' || /[\r\n]/.test(value),
  );
  if (wrong) return failure(`“${wrong[0]}” cannot be written as a variable of one line.`);
  // With --error-unmatch git fails for a path it does not track, so success means .env is in the
  // index.
  const tracked = await runGit(folder, ['ls-files', '--error-unmatch', '--', VALUES]);
  if (tracked.success)
    return failure('git keeps “.env” in this project, so the values would be published.');
  const path = join(folder, VALUES);
  const before = readValues(folder).has(VALUES) ? readFileSync(path, 'utf8') : '';
  const left = new Map(entries.map(([key, value]) => [key, `${key}=${JSON.stringify(value)}`]));
  const lines = before.split('\n').map((line) => {
    const key = LINE.exec(line)?.[1] ?? '';
    const next = left.get(key);
    // What remains in the map afterwards had no line yet and is appended at the end.
    left.delete(key);
    return next ?? line;
  });
  // Splitting "A=1\n" leaves an empty last piece, as does an empty file. Dropping it avoids a
  // blank line before the appended values.
  if (lines.at(-1) === '') lines.pop();
  await writeFileWhole(path, `${[...lines, ...left.values()].join('\n')}\n`, PRIVATE_FILE);
  return done;
}
