/*
 * Opens the run logs three times on the same folder, to see what is kept, what is pruned and what
 * happens to a file that is no database.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { startTestHost } from '../test/testHost';
import { openRunLogs } from './runLogs';

test('the newest 2,000 lines of each person outlive a restart, and a damaged log is begun anew', async () => {
  const folder = temporaryFolder();
  const open = () => {
    const host = startTestHost({ services: [] });
    return { host, logs: openRunLogs(host, folder) };
  };
  const first = open();
  // Ten more than are kept, so `1` to `10` go and the oldest line left is `11`.
  for (let line = 1; line <= 2010; line += 1)
    first.logs.add('lena', 'run', { k: 'say', text: `${line}` });
  first.logs.add('kai', 'run', { k: 'say', text: 'Hello' });
  // Stopping writes out the lines that still wait for the timer, so the next opening finds them.
  first.logs.stop();

  const second = open();
  const lines = await second.host.invoke(IPC.hq.terminal, 'lena');
  expect([lines.length, lines[0]?.text, lines.at(-1)?.text]).toEqual([2000, '11', '2010']);
  expect(await second.host.invoke(IPC.hq.terminal, 'kai')).toHaveLength(1);
  second.logs.stop();

  writeFileSync(join(folder, 'run-logs.db'), 'no database at all, but a text of some length');
  const third = open();
  expect(await third.host.invoke(IPC.hq.terminal, 'lena')).toEqual([]);
  third.logs.stop();
});
