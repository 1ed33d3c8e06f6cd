/*
 * Runs `endProcess` in a separate Node process, because it ends the process that calls it, and
 * checks how that process ended.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('a process ends although a file that it opens never answers', () => {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-end-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const pipe = join(folder, 'pipe');
  // Opening a named pipe for reading blocks until someone opens it for writing, which nobody does
  // here.
  execFileSync('mkfifo', [pipe]);
  const code = `
    import { open } from 'node:fs/promises';
    import { endProcess } from ${JSON.stringify(new URL('endProcess.ts', import.meta.url))};
    void open(${JSON.stringify(pipe)});
    endProcess();
  `;
  const args = ['--import', 'tsx', '--input-type=module', '--eval', code];
  // The timeout would end it with another signal.
  const ended = spawnSync(process.execPath, args, { timeout: 30_000, killSignal: 'SIGTERM' });
  // An ordinary `process.exit()` would leave `signal` null.
  expect(ended).toMatchObject({ signal: 'SIGKILL' });
}, 40_000);
