import { existsSync, lstatSync, readdirSync, readFileSync, rmSync, statfsSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { cpus, homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { currentShell } from './currentShell';
import { daemonManager } from './daemon/daemonManager';
import { userDataDir } from './environment';
import { hostHandle } from './host';
import { STATE_DIR } from './stateDir';

const percent = (share: number) => Math.min(100, Math.max(0, Math.round(share * 100)));

interface CpuSample {
  readonly busy: number;
  readonly total: number;
}

/** The share of the machine that worked between two samples. */
export function busyPercent(before: CpuSample | undefined, now: CpuSample): number {
  if (!before || now.total <= before.total) return 0;
  return percent((now.busy - before.busy) / (now.total - before.total));
}

let machine: CpuSample | undefined;

function sampleSystemCpuPercent(): number {
  const times = cpus().map((cpu) => cpu.times);
  const total = times.reduce((sum, t) => sum + t.user + t.nice + t.sys + t.idle + t.irq, 0);
  const idle = times.reduce((sum, t) => sum + t.idle, 0);
  const before = machine;
  machine = { busy: total - idle, total };
  return busyPercent(before, machine);
}

/**
 * This process and all that it started, the browser that draws the windows among them. What the user runs in terminals
 * is not the app's own use.
 */
function appProcesses(): { cpuSeconds: number; memoryBytes: number } {
  if (process.platform !== 'linux') {
    const { user, system } = process.cpuUsage();
    return { cpuSeconds: (user + system) / 1e6, memoryBytes: process.memoryUsage.rss() };
  }
  let ticks = 0;
  let pages = 0;
  const service = daemonManager.getPid();
  const visit = (pid: number) => {
    try {
      const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
      // A program's name may hold blanks and brackets; the fields after it are plain.
      const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      const leadsTerminal = fields[3] === String(pid) && fields[4] !== '0';
      if (pid !== process.pid && (pid === service || leadsTerminal)) return;
      ticks += Number(fields[11]) + Number(fields[12]);
      pages += Number(fields[21]);
      const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8');
      for (const child of children.split(' ').filter(Boolean)) visit(Number(child));
    } catch {
      // It has just ended.
    }
  };
  visit(process.pid);
  return { cpuSeconds: ticks / 100, memoryBytes: pages * 4096 };
}

let app: { cpuSeconds: number; at: number } | undefined;

function sampleAppUse(): { cpuPercent: number; memoryBytes: number } {
  const at = performance.now() / 1000;
  const { cpuSeconds, memoryBytes } = appProcesses();
  const before = app;
  app = { cpuSeconds, at };
  const elapsed = before ? (at - before.at) * Math.max(1, cpus().length) : 0;
  const worked = before ? cpuSeconds - before.cpuSeconds : 0;
  return { cpuPercent: elapsed > 0 ? percent(worked / elapsed) : 0, memoryBytes };
}

async function dirSizeAsync(path: string): Promise<number> {
  try {
    const entry = await lstat(path);
    if (!entry.isDirectory()) return entry.size;
    let size = 0;
    for (const name of await readdir(path)) size += await dirSizeAsync(join(path, name));
    return size;
  } catch {
    return 0; // gone meanwhile, or not ours to read
  }
}

function dirSize(path: string): number {
  try {
    const entry = lstatSync(path);
    if (!entry.isDirectory()) return entry.size;
    return readdirSync(path).reduce((size, name) => size + dirSize(join(path, name)), 0);
  } catch {
    return 0; // gone meanwhile, or not ours to read
  }
}

const APP_DISK_TTL_MS = 5 * 60_000;
let footprint = { bytes: 0, at: Number.NEGATIVE_INFINITY };
let measuring = false;

/** Thousands of files: walked in the background, and the last figure serves meanwhile. */
function getAppDiskBytes(): number {
  if (!measuring && performance.now() - footprint.at >= APP_DISK_TTL_MS) {
    measuring = true;
    void Promise.all([userDataDir(), STATE_DIR].map(dirSizeAsync)).then(
      ([profile = 0, state = 0]) => {
        footprint = { bytes: profile + state, at: performance.now() };
        measuring = false;
      },
    );
  }
  return footprint.bytes;
}

function diskSpace() {
  try {
    const { blocks, bavail, bsize } = statfsSync(homedir());
    return { diskFreeBytes: bavail * bsize, diskTotalBytes: blocks * bsize };
  } catch {
    return { diskFreeBytes: 0, diskTotalBytes: 0 };
  }
}

/** Removes it and says how much that freed. */
function free(path: string): number {
  const size = dirSize(path);
  try {
    rmSync(path, { recursive: true });
    return size;
  } catch {
    return 0; // in use, or not ours
  }
}

/**
 * Leftovers of this app in the folder that all programs share: by name, age and owner, and only real folders, so that
 * nobody can have another user's files removed through a planted name or link.
 */
export function freeOldFolders(folder: string, prefix: string, olderThanMs: number): number {
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names
    .filter((name) => name.startsWith(prefix))
    .map((name) => join(folder, name))
    .filter((path) => {
      const entry = lstatSync(path, { throwIfNoEntry: false });
      // On Windows files have no such number, and the folder is the user's own.
      const user = process.getuid?.() ?? entry?.uid;
      if (!entry?.isDirectory() || entry.uid !== user) return false;
      return Date.now() - entry.mtimeMs > olderThanMs;
    })
    .reduce((freed, path) => freed + free(path), 0);
}

/** Catalogues that are fetched again. The models a user chose are kept elsewhere. */
const CATALOGUES = [
  'model-cache.json',
  'models.json',
  'models-dev-cache.json',
  'openrouter-model-cache.json',
  'provider-model-cache.json',
  'glm-model-cache.json',
  'ai-feature-models.json',
  'codex-broken-models.json',
];

function freeLogsAndCatalogues(): number {
  const logs = join(STATE_DIR, 'logs');
  const entries = existsSync(logs) ? readdirSync(logs).map((name) => join(logs, name)) : [];
  const files = CATALOGUES.map((name) => join(STATE_DIR, name)).filter((path) => existsSync(path));
  return [...entries, ...files].reduce((freed, path) => freed + free(path), 0);
}

/** The browser keeps these below its profile and makes them again. */
const BROWSER_CACHES = ['Cache', 'Code Cache', 'GPUCache', 'DawnGraphiteCache', 'DawnWebGPUCache'];

async function freeBrowserCaches(): Promise<number> {
  const size = () =>
    ['', 'Default'].reduce(
      (sum, profile) =>
        sum +
        BROWSER_CACHES.reduce(
          (all, name) => all + dirSize(join(userDataDir(), 'browser', profile, name)),
          0,
        ),
      0,
    );
  const before = size();
  // Through the browser, never by deleting the folders under running pages.
  await currentShell().clearCaches();
  return Math.max(0, before - size());
}

const CLEANUPS = {
  pipelineClones: () => freeOldFolders(tmpdir(), 'pipeline-', 10 * 60_000),
  logsCache: freeLogsAndCatalogues,
  orphanTmp: () => freeOldFolders(tmpdir(), 'brenvik-', 60 * 60_000),
  systemCache: freeBrowserCaches,
};
type Category = keyof typeof CLEANUPS;
const ORDER: readonly Category[] = ['pipelineClones', 'orphanTmp', 'logsCache', 'systemCache'];

export function registerSystemMetricsHandlers(): void {
  hostHandle('app:systemMetrics', () => ({
    ...sampleAppUse(),
    systemCpuPercent: sampleSystemCpuPercent(),
    ...diskSpace(),
    appDiskBytes: getAppDiskBytes(),
  }));
  hostHandle('app:clearDiskCache', async (_event, categories) => {
    const asked = categories?.length ? categories : ORDER;
    const details = { pipelineClones: 0, logsCache: 0, orphanTmp: 0, systemCache: 0 };
    for (const category of ORDER) {
      if (asked.includes(category)) details[category] = await CLEANUPS[category]();
    }
    const freedBytes = Object.values(details).reduce((sum, bytes) => sum + bytes, 0);
    return { freedBytes, details };
  });
}
