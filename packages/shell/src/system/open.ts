import { spawn } from 'node:child_process';
import { isAbsolute } from 'node:path';
import { pathToFileURL } from 'node:url';
import { NotPossible } from '../contract';
import { run } from './run';

const isMac = process.platform === 'darwin';

/** Opens an address or a file with the program the user has for it. */
export async function openTarget(target: string): Promise<void> {
  if (!isAbsolute(target) && !/^[a-z][a-z\d+.-]*:/i.test(target)) {
    throw new Error(`"${target}" is neither an address nor a full path.`);
  }
  const opener = isMac ? 'open' : 'xdg-open';
  // It may turn into the program itself, which must go on when Brenvik ends.
  const child = spawn(opener, [target], { stdio: 'ignore', detached: true });
  child.unref();
  await new Promise<void>((resolve, reject) => {
    child.on('error', () =>
      reject(new NotPossible('This computer has no program that opens files and addresses.')),
    );
    child.on('exit', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`No program could open ${target}.`));
    });
    // Some programs run in the foreground. After this time they have started successfully.
    setTimeout(resolve, 3000).unref();
  });
}

export async function revealFile(path: string, folder: string): Promise<void> {
  if (isMac) {
    await run('open', ['-R', path], { seconds: 10 });
    return;
  }
  const address = pathToFileURL(path).href.replaceAll("'", '%27');
  const shown = await run(
    'gdbus',
    [
      'call',
      '--session',
      '--dest=org.freedesktop.FileManager1',
      '--object-path=/org/freedesktop/FileManager1',
      '--method=org.freedesktop.FileManager1.ShowItems',
      `['${address}']`,
      '',
    ],
    { seconds: 10 },
  );
  if (shown?.code !== 0) await openTarget(folder);
}
