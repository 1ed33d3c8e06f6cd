import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startBrowser } from './browserProcess';
import { hiddenBrowserArguments } from './hiddenPage';

const BUNDLE = 'devtools://devtools/bundled';
/** A script that is shown as text does nothing itself. */
const QUIET_PAGE = `${BUNDLE}/entrypoints/inspector/inspector.js`;

/** Read once in a run: the next time the tools are there at once. */
const known = new Map<string, Promise<Buffer>>();

/**
 * The files of the browser's tools for developers. The browser gives them only to pages of the same origin, so a hidden
 * browser reads them with such a page.
 */
export function toolsFiles(program: string) {
  let reader: ReturnType<typeof openReader> | undefined;
  return {
    read(path: string): Promise<Buffer> {
      const file = known.get(path);
      if (file) return file;
      reader ??= openReader(program);
      const found = reader.then(({ read }) => read(path));
      known.set(path, found);
      found.catch(() => known.delete(path));
      return found;
    },
    close(): void {
      reader?.then(({ close }) => close()).catch(() => undefined);
    },
  };
}

async function openReader(program: string) {
  const profile = mkdtempSync(join(tmpdir(), 'brenvik-tools-'));
  const remove = () => rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  try {
    const args = hiddenBrowserArguments(profile);
    const { pipe, stop } = await startBrowser(program, args, profile, process.env);
    const { targetId } = await pipe.browser.send<{ targetId: string }>('Target.createTarget', {
      url: QUIET_PAGE,
    });
    const { sessionId } = await pipe.browser.send<{ sessionId: string }>('Target.attachToTarget', {
      ...{ targetId, flatten: true },
    });
    const page = pipe.session(sessionId);
    return {
      async read(path: string): Promise<Buffer> {
        const file = JSON.stringify(`${BUNDLE}/${path}`);
        const text = await page.evaluate<string>(
          `fetch(${file}).then(async (file) => new Uint8Array(await file.arrayBuffer()).toBase64())`,
        );
        return Buffer.from(text, 'base64');
      },
      close: () => stop().finally(remove),
    };
  } catch (error) {
    remove();
    throw error;
  }
}
