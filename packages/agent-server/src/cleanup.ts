import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CleanupSummary } from '@brenvik/remote-protocol';
import { PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import type { ControlConnection } from './controlChannel';

interface Parts {
  readonly host: { dropIdle(): { readonly terminals: number; readonly agents: number } };
  readonly watchers: { list(): readonly unknown[]; stopEach(): void };
  /** When an app was last connected. This is the current time while one is connected. */
  readonly appSeenAt: () => number;
}

/** An app that restarts for an update or a setting is back by then, and uses everything again. */
const COME_BACK_MS = 5_000;

/** Ends what an app leaves behind when it quits and no other client uses. The next start can tell the user about it. */
export function createCleanup(stateDir: string, { host, watchers, appSeenAt }: Parts) {
  const file = join(stateDir, 'last-cleanup.json');
  const quitting = new WeakSet<ControlConnection>();

  /** The app announces that it quits, but until it is gone its windows still use everything. */
  function whenGone(connection: ControlConnection): void {
    if (quitting.has(connection)) return;
    quitting.add(connection);
    connection.onClosed(() => {
      const leftAt = Date.now();
      // An app that came back and was killed since then has not quit: its user will want everything again.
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
