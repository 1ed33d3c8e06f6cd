import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** The files in which the background service announces itself. They are read at every use, because it may have restarted. */
export function createDaemonFiles(stateDir: string, env: NodeJS.ProcessEnv) {
  const read = (name: string) => {
    try {
      return readFileSync(join(stateDir, name), 'utf8').trim();
    } catch {
      return '';
    }
  };
  return {
    /** "" if there is none. */
    getToken: () => read('daemon.token'),
    getPort(): number {
      const port = Number.parseInt(read('daemon.port'), 10);
      return port > 0 && port < 65_536 ? port : env.BRENVIK_DEV === '1' ? 3947 : 3847;
    },
    getPid(): number | undefined {
      const pid = Number.parseInt(read('daemon.pid'), 10);
      return pid > 1 ? pid : undefined;
    },
    /** When the service wrote its process id down, in ms since the epoch. */
    announcedAt: () =>
      statSync(join(stateDir, 'daemon.pid'), { throwIfNoEntry: false })?.mtimeMs ?? 0,
  };
}
