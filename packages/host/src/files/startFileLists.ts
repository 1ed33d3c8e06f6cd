import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { IPC, type ProjectFile, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { filesAt, listPaths } from './listFiles';
import { watchFolder } from './watchFolder';

interface FileList {
  /** Changes whenever a file comes or goes. */
  readonly version: string;
  /** Relative paths with "//" between them, in parts that are quick to handle. */
  readonly texts: readonly string[];
}
interface Kept {
  readonly since: number;
  readonly stopWatching: Stop;
  list?: Promise<FileList>;
  listedAt: number;
  idle?: NodeJS.Timeout;
}

/** A watch needs a moment to begin; what is listed meanwhile may miss a file. */
const WATCH_START_MS = 1000;
/** The system may grant no more watches, and then nobody tells of changes. */
const LONGEST_MS = 30_000;
const IDLE_MS = 10 * 60_000;

const compress = promisify(gzip);

async function readList(folder: string): Promise<FileList> {
  const hash = createHash('sha1');
  const texts: string[] = [];
  for await (const paths of listPaths(folder)) {
    if (paths.length === 0) continue;
    const text = paths.join('//');
    texts.push(text);
    hash.update(`${text}//`);
  }
  return { version: hash.digest('base64'), texts };
}

/** The files of each project, for the palettes and searches by name. They are kept, and listed again after a change. */
export function startFileLists({ router }: HostCore): Stop {
  const projects = new Map<string, Kept>();

  function forget(folder: string) {
    const kept = projects.get(folder);
    clearTimeout(kept?.idle);
    kept?.stopWatching();
    projects.delete(folder);
  }
  function keep(folder: string): Kept {
    const stopWatching = watchFolder(folder, () => {
      kept.list = undefined;
    });
    const kept: Kept = { since: Date.now(), stopWatching, listedAt: 0 };
    projects.set(folder, kept);
    return kept;
  }
  function listOf(folder: string): Promise<FileList> {
    const kept = projects.get(folder) ?? keep(folder);
    clearTimeout(kept.idle);
    kept.idle = setTimeout(() => forget(folder), IDLE_MS).unref();
    const isSure = kept.listedAt - kept.since > WATCH_START_MS;
    const goodUntil = kept.listedAt + (isSure ? LONGEST_MS : WATCH_START_MS);
    if (kept.list && Date.now() < goodUntil) return kept.list;
    kept.listedAt = Date.now();
    kept.list = readList(folder);
    return kept.list;
  }
  async function filesOf(folder: string): Promise<ProjectFile[]> {
    const { texts } = await listOf(folder);
    return texts.flatMap((text) => filesAt(folder, text.split('//')));
  }

  return stopAll([
    router.register(IPC.fs.getAllFiles, (_, folder) => filesOf(folder)),
    router.register(IPC.projectCache.getFileTree, (_, folder) => filesOf(folder)),
    router.register(IPC.fs.getAllPaths, async (_, folder, knownVersion) => {
      const { version, texts } = await listOf(folder);
      if (version === knownVersion) return { version };
      const packed = await compress(texts.join('//'), { level: 1 });
      return { version, paths: packed.toString('base64') };
    }),
    router.register(IPC.projectCache.invalidate, (_, folder) => forget(folder)),
    () => [...projects.keys()].forEach(forget),
  ]);
}
