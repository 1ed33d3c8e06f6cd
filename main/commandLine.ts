import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Launch } from '@brenvik/shell/contract';

/** The folder or file on a command line: the first argument that is no option. */
export function extractCliPath(argv: readonly string[]): string | null {
  // An installed app is run by Node, too, so the first two are never typed by the user.
  const args = argv.slice(2);
  return args.find((argument) => !argument.startsWith('-') && argument.trim() !== '') ?? null;
}

/** The full path that a launch asks to open, or null if it does not exist. */
export function pathToOpen({ argv, cwd }: Launch): string | null {
  const typed = extractCliPath(argv);
  const path = typed && resolve(cwd, typed);
  return path && existsSync(path) ? path : null;
}

/** The value of "--name=value", "" for a bare "--name". */
export function optionValue(argv: readonly string[], name: string): string | undefined {
  const option = argv.find((argument) => argument === name || argument.startsWith(`${name}=`));
  return option?.slice(name.length + 1);
}
