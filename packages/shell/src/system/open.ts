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
  const opened = run(isMac ? 'open' : 'xdg-open', [target]);
  // Some programs stay in the foreground for as long as they run; then all is well.
  const late = new Promise<'running'>((resolve) => setTimeout(resolve, 3000, 'running').unref());
  const ran = await Promise.race([opened, late]);
  if (ran === 'running') return;
  if (!ran) throw new NotPossible('This computer has no program that opens files and addresses.');
  if (ran.code !== 0) throw new Error(ran.errors || `No program could open ${target}.`);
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
