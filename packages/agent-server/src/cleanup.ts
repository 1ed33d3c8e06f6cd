import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CleanupSummary } from '@brenvik/remote-protocol';
import { PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import type { ControlConnection } from './controlChannel';

interface Parts {
  readonly host: { dropIdle(): { readonly terminals: number; readonly agents: number } };
  readonly watchers: { list(): readonly unknown[]; stopEach(): void };
  /** When an app last connected; now, while one is there. */
  readonly appSeenAt: () => number;
}

/** By then an app that only starts anew, for an update or a setting, is back and uses everything again. */
const COME_BACK_MS = 5_000;

/** What the app leaves behind when it quits, and nobody else uses, is dropped; the next start can tell the user. */
export function createCleanup(stateDir: string, { host, watchers, appSeenAt }: Parts) {
  const file = join(stateDir, 'last-cleanup.json');
  const quitting = new WeakSet<ControlConnection>();

  /** Quitting may still be held up, and until then the windows use all of it. */
  function whenGone(connection: ControlConnection): void {
    if (quitting.has(connection)) return;
    quitting.add(connection);
    connection.onClosed(() => {
      const leftAt = Date.now();
      // One that came back and was killed since has not quit: its user will want everything.
      const runUnlessBack = () => appSeenAt() <= leftAt && run();
      setTimeout(runUnlessBack, COME_BACK_MS).unref();
    });
  }

  function run(): void {
    const summary: CleanupSummary = {
      at: Date.now(),
      ...host.dropIdle(),
      watchers: watchers.list().length,
    };
    watchers.stopEach();
    writeFileWholeSync(file, JSON.stringify(summary), PRIVATE_FILE);
  }

  function lastSummary(): CleanupSummary | null {
    try {
      return JSON.parse(readFileSync(file, 'utf8'));
    } catch {
      return null;
    }
  }

  return { whenGone, lastSummary };
}
