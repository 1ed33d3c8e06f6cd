import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The host name is a secret: only our browser maps it to the page server, which answers to no other. */
export function secretHost(dataDir: string): string {
  const file = join(dataDir, 'page-host');
  try {
    const known = readFileSync(file, 'utf8');
    if (/^[0-9a-f]{32}\.localhost$/.test(known)) return known;
  } catch {
    // The first start.
  }
  const host = `${randomBytes(16).toString('hex')}.localhost`;
  writeFileSync(file, host, { mode: 0o600 });
  return host;
}
