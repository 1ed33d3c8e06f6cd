import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The name of the page server. It is secret: only our browser knows it, and the server accepts no other. */
export function secretHost(dataDir: string): string {
  const file = join(dataDir, 'page-host');
  try {
    const known = readFileSync(file, 'utf8');
    if (/^[0-9a-f]{32}\.localhost$/.test(known)) return known;
  } catch {
    // This is the first start.
  }
  const host = `${randomBytes(16).toString('hex')}.localhost`;
  writeFileSync(file, host, { mode: 0o600 });
  return host;
}
