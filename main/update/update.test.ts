import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { installedApp, useVersion, versionFolder } from './installedApp';
import { fetchRelease, findRelease, isNewer } from './releases';
import { notesText, shortError } from './updater';

test.each([
  ['1.2.10', '1.2.9', true],
  ['1.2.9', '1.2.10', false],
  ['1.2.3', '1.2.3', false],
  ['2.0.0', '1.9.9', true],
  ['nonsense', '0.0.1', false],
])('%s is newer than %s: %s', (version, than, expected) => {
  expect(isNewer(version, than)).toBe(expected);
});

test.each([
  [' one ', 'one'],
  [[{ note: 'one' }, {}, { note: 'two' }], 'one\n\ntwo'],
  [[{ note: '  ' }], undefined],
  [7, undefined],
])('the notes %j become one text', (notes, text) => expect(notesText(notes)).toBe(text));

test.each([
  ['getaddrinfo ENOTFOUND x 401', /^Unable to connect/],
  ['HTTP 403', /^Access denied/],
  [`${'long '.repeat(50)}\nsecond`, /^(long ){24}…$/],
])('the error "%s" is told shortly', (message, told) => expect(shortError(message)).toMatch(told));

/** A feed with one release, and an installed app that follows it. */
async function feedWith(version: string, change: (feed: { packed: string; text: string }) => void) {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-update-'));
  const [feed, root] = [join(folder, 'feed'), join(folder, 'app')];
  mkdirSync(join(folder, 'new', 'brenvik'), { recursive: true });
  mkdirSync(feed);
  mkdirSync(join(root, 'versions', '1.0.0'), { recursive: true });
  writeFileSync(join(folder, 'new/brenvik/package.json'), JSON.stringify({ version }));
  const name = `brenvik-${version}.tar.gz`;
  const packed = join(feed, name);
  execFileSync('tar', ['-czf', packed, '-C', join(folder, 'new'), 'brenvik']);
  const data = readFileSync(packed);
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const file = { name, size: data.length, sha256: createHash('sha256').update(data).digest('hex') };
  const files = { [`${process.platform}-${process.arch}`]: file };
  const release = JSON.stringify({ version, notes: 'New', files });
  const signature = sign(null, Buffer.from(release), privateKey).toString('base64');
  const changed = { packed, text: release };
  change(changed);
  writeFileSync(join(feed, 'latest.json'), JSON.stringify({ release: changed.text, signature }));

  const server = createServer((request, response) => {
    const path = join(feed, request.url ?? '');
    response.writeHead(existsSync(path) ? 200 : 404);
    response.end(existsSync(path) ? readFileSync(path) : undefined);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.close();
    rmSync(folder, { recursive: true });
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const key = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  writeFileSync(join(root, 'update.json'), JSON.stringify({ feed: address, key }));
  const app = installedApp(join(root, 'versions', '1.0.0'));
  if (!app) throw new Error('It is not installed.');
  return app;
}

test('a signed release is put beside the running version, and the next start takes it', async () => {
  const app = await feedWith('1.1.0', () => undefined);
  const release = await findRelease(app, '1.0.0', '');
  if (!release) throw new Error('Nothing was found.');
  await fetchRelease(app, release, '', () => undefined);
  useVersion(app, '1.1.0');
  expect(readlinkSync(join(app.folder, 'current'))).toBe('versions/1.1.0');
  expect(existsSync(join(versionFolder(app, '1.1.0'), 'package.json'))).toBe(true);
  expect(await findRelease(app, '1.1.0', '')).toBeUndefined();
});

test.each<[string, (feed: { packed: string; text: string }) => void]>([
  [
    'changed text',
    (feed) => {
      feed.text = feed.text.replace('New', 'Evil');
    },
  ],
  ['changed package', ({ packed }) => writeFileSync(packed, 'evil')],
  [
    'package that is cut off',
    ({ packed }) => writeFileSync(packed, readFileSync(packed).subarray(9)),
  ],
  ['missing package', ({ packed }) => rmSync(packed)],
])('a release with a %s changes nothing', async (_what, change) => {
  const app = await feedWith('1.1.0', change);
  const update = async () => {
    const release = await findRelease(app, '1.0.0', '');
    if (release) await fetchRelease(app, release, '', () => undefined);
  };
  await expect(update()).rejects.toThrow();
  expect(readdirSync(join(app.folder, 'versions'))).toEqual(['1.0.0']);
});
