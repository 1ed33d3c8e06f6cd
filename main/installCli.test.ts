/*
 * Runs the generated script in a real bash, with a small shell script as the application, which
 * writes its first argument to a file.
 */
import { execFile } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { cliScript } from './installCli';

test('the command opens the folder it is given, else the one it is typed in', async () => {
  const parent = temporaryFolder();
  const folder = join(parent, "it's a cli");
  await mkdir(join(folder, 'my garden'), { recursive: true });
  const app = join(folder, 'app.sh');
  const opened = join(folder, 'opened');
  // The path stands in single quotes, so the apostrophe of “it's a cli” needs the quotes closed,
  // an escaped one, and the quotes opened again.
  await writeFile(app, `#!/bin/sh\nprintf '%s\\n' "$1" > '${opened.replaceAll("'", `'\\''`)}'\n`);
  const script = join(folder, 'brenvik');
  await writeFile(script, cliScript('linux', ['/bin/sh', app]));

  // “../” loses its slash through `cd` and `pwd`. The folder “nowhere” does not exist, so
  // `realpath` fails and the text is passed on as typed.
  const cases = [
    [[], folder],
    [['my garden'], join(folder, 'my garden')],
    [['../'], parent],
    [['nowhere/at all'], 'nowhere/at all'],
  ] as const;
  for (const [args, target] of cases) {
    // Emptied first, so that the answer of the case before cannot pass for this one.
    await writeFile(opened, '');
    await promisify(execFile)('bash', [script, ...args], { cwd: folder });
    // The script starts the application in the background and can end before the file is written.
    await vi.waitFor(async () => expect(await readFile(opened, 'utf8')).toBe(`${target}\n`));
  }
});
