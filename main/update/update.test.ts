/*
 * Runs the update code against real parts: a local HTTP server, archives packed with tar, a fresh
 * signing key, and an installation in a temporary folder. Feed tests get both sides from one
 * helper, which hands back the installed app after a callback has had its chance to spoil the
 * feed. They then check and download as version 1.0.0 and judge the result by the folder names in
 * "versions" and the target of the "current" link. Moving that link is a separate call, so a
 * download alone leaves it where it was.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { installedApp, removeOldVersions, useVersion, versionFolder } from './installedApp';
import { isNewer } from './isNewer';
import { fetchRelease, findRelease } from './releases';
import { notesText, shortError } from './updater';

// Parts are compared as numbers: 10 beats 9 in the first pair, though as text "10" sorts before
// "9". A text that does not match the pattern makes the answer false.
test.each([
  ['1.2.10', '1.2.9', true],
  ['1.2.9', '1.2.10', false],
  ['1.2.3', '1.2.3', false],
  ['2.0.0', '1.9.9', true],
  ['nonsense', '0.0.1', false],
])('%s is newer than %s: %s', (version, than, expected) => {
  expect(isNewer(version, than)).toBe(expected);
});

// The entry without a note drops out before joining, so it leaves no extra blank lines. A note of
// spaces passes that filter and becomes undefined only after trimming.
test.each([
  [' one ', 'one'],
  [[{ note: 'one' }, {}, { note: 'two' }], 'one\n\ntwo'],
  [[{ note: '  ' }], undefined],
  [7, undefined],
])('the notes %j become one text', (notes, text) => expect(notesText(notes)).toBe(text));

// The first message also holds 401, so it shows that the connection is tested before access. In
// the last, the first line has 250 characters and is cut at 120, which is 24 times "long " before
// the ellipsis.
test.each([
  ['getaddrinfo ENOTFOUND x 401', /^Unable to connect/],
  ['HTTP 403', /^Access denied/],
  [`${'long '.repeat(50)}\nsecond`, /^(long ){24}…$/],
])('the error "%s" is told shortly', (message, told) => expect(shortError(message)).toMatch(told));

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

async function serve(answer: Answer): Promise<string> {
  const server = createServer(answer);
  // Port 0 takes any free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.close();
    // Closing the server only refuses new connections; one with an unfinished answer has to be
    // ended as well.
    server.closeAllConnections();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

interface Feed {
  readonly folder: string;
  readonly packed: string;
  /** What is signed. */
  text: string;
  /** Answers a request in place of the feed. */
  answer?: (...call: Parameters<Answer>) => boolean;
}

/** A feed with one release, and an installed app that follows it. */
async function feedWith(
  version: string,
  change: (feed: Feed) => void = () => {},
  installer = 'process.exit(0)',
) {
  const folder = temporaryFolder();
  const [feedFolder, root] = [join(folder, 'feed'), join(folder, 'an app')];
  const source = join(folder, 'new/brenvik');
  for (const [path, text] of [
    ['package.json', JSON.stringify({ version })],
    ['dist/main/index.js', ''],
    ['scripts/install.mjs', installer],
  ] as const) {
    mkdirSync(dirname(join(source, path)), { recursive: true });
    writeFileSync(join(source, path), text);
  }
  mkdirSync(feedFolder);
  mkdirSync(join(root, 'versions', '1.0.0'), { recursive: true });
  symlinkSync('versions/1.0.0', join(root, 'current'));
  const name = `brenvik-${version}.tar.gz`;
  const packed = join(feedFolder, name);
  // The archive needs its one top folder, because unpacking strips the first path component.
  // Without it, package.json would not arrive where the version is read.
  execFileSync('tar', ['-czf', packed, '-C', join(folder, 'new'), 'brenvik']);
  const data = readFileSync(packed);
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const file = { name, size: data.length, sha256: createHash('sha256').update(data).digest('hex') };
  const files = { [`${process.platform}-${process.arch}`]: file };
  const release = JSON.stringify({ version, notes: 'New', files });
  const signature = sign(null, Buffer.from(release), privateKey).toString('base64');
  const feed: Feed = { folder: feedFolder, packed, text: release };
  // Size, digest and signature are fixed by now, and latest.json is not yet written. So a change
  // to the text breaks the signature, and a change to the package breaks the size or digest.
  change(feed);
  writeFileSync(join(feedFolder, 'latest.json'), JSON.stringify({ release: feed.text, signature }));

  const address = await serve((request, response) => {
    // An answer of false falls through to the files of the feed, so a test can replace a single
    // request.
    if (feed.answer?.(request, response)) return;
    const path = join(feedFolder, request.url ?? '');
    response.writeHead(existsSync(path) ? 200 : 404);
    response.end(existsSync(path) ? readFileSync(path) : undefined);
  });
  const key = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  writeFileSync(join(root, 'update.json'), JSON.stringify({ feed: address, key }));
  const app = installedApp(join(root, 'versions', '1.0.0'));
  if (!app) throw new Error('It is not installed.');
  return app;
}
type App = Awaited<ReturnType<typeof feedWith>>;

async function update(app: App, token = '') {
  const release = await findRelease(app, '1.0.0', token);
  if (release) await fetchRelease(app, release, token, () => undefined);
}
/**
 * Lock files are left out, but ".new" is not: a download that failed to clear its work folder
 * would show up here.
 */
const versionsOf = ({ folder }: App) =>
  readdirSync(join(folder, 'versions')).filter((name) => !name.endsWith('.lock'));
const next = ({ folder }: App) => readlinkSync(join(folder, 'current'));

test('a signed release is put beside the running version, and the next start takes it', async () => {
  const app = await feedWith('1.1.0');
  // One app shares the installation with another one, and an earlier download was killed.
  mkdirSync(join(app.folder, 'versions/.new/app/dist'), { recursive: true });
  // The one that gets its turn second finds the folder of 1.1.0 and returns without downloading.
  await Promise.all([update(app), update(app)]);
  expect(versionsOf(app)).toEqual(['1.0.0', '1.1.0']);
  expect(next(app)).toBe('versions/1.0.0');
  useVersion(app, '1.1.0');
  expect(next(app)).toBe('versions/1.1.0');
  expect(await findRelease(app, '1.1.0', '')).toBeUndefined();
});

test('an app that quits late brings no older version back, nor one that is gone', async () => {
  const app = await feedWith('1.1.0');
  await update(app);
  useVersion(app, '1.1.0');
  // Not newer than 1.1.0, so this returns quietly. The next call passes that comparison, finds no
  // entry file and throws before the link is touched.
  useVersion(app, '1.0.0');
  expect(() => useVersion(app, '1.2.0')).toThrow('Version 1.2.0 is not there any more.');
  expect(next(app)).toBe('versions/1.1.0');
});

test('an old version is removed once nothing runs from it', async () => {
  const app = await feedWith('1.1.0');
  // An empty folder is enough, since removal compares names only: 1.2.0 is newer than the linked
  // 1.1.0 and stays.
  mkdirSync(versionFolder(app, '1.2.0'));
  await update(app);
  useVersion(app, '1.1.0');
  const state = fileURLToPath(import.meta.resolve('@brenvik/state/versionInUse'));
  // The hold must belong to another process that can be killed. It prints only after taking the
  // hold, so waiting for its output ensures that the first removal meets it.
  const program = `import { holdOwnVersion } from ${JSON.stringify(state)};
    holdOwnVersion(${JSON.stringify(versionFolder(app, '1.0.0'))});
    console.log('runs'); setInterval(() => {}, 1000);`;
  const service = spawn(process.execPath, [
    '--import',
    'tsx',
    '--input-type=module',
    '-e',
    program,
  ]);
  onTestFinished(() => void service.kill('SIGKILL'));
  await once(service.stdout, 'data');
  removeOldVersions(app);
  expect(versionsOf(app)).toEqual(['1.0.0', '1.1.0', '1.2.0']);
  service.kill('SIGKILL');
  // Killing only sends the signal; until the process has gone, its hold could still keep 1.0.0.
  await once(service, 'exit');
  removeOldVersions(app);
  expect(versionsOf(app)).toEqual(['1.1.0', '1.2.0']);
});

test.each<[string, (feed: Feed) => void, RegExp]>([
  [
    'a changed text',
    (feed) => {
      feed.text = feed.text.replace('New', 'Evil');
    },
    /not signed by the makers/,
  ],
  ['a changed package', ({ packed }) => writeFileSync(packed, 'evil'), /arrived damaged/],
  [
    'a package that is cut off',
    ({ packed }) => writeFileSync(packed, readFileSync(packed).subarray(9)),
    /arrived damaged/,
  ],
  [
    'a package without end',
    ({ packed }) => writeFileSync(packed, Buffer.alloc(9_000_000)),
    /larger than announced/,
  ],
  [
    'a text without end',
    (feed) => {
      feed.answer = (_request, response) => {
        const send = () => {
          // Writes until the buffer is full, then goes on when it drains. At 100,000 bytes a time,
          // the limit of 4,194,304 is passed within the 42nd piece.
          while (response.write(' '.repeat(100_000)));
          response.once('drain', send);
        };
        send();
        return true;
      };
    },
    /sends more than a release/,
  ],
  [
    'a connection that ends early',
    (feed) => {
      feed.answer = ({ url }, response) => {
        // The signed text must arrive intact, or the download would never begin.
        if (url === '/latest.json') return false;
        response.writeHead(200, { 'content-length': 5000 });
        // Waits for the byte to be written before cutting the connection, with 4,999 of the
        // promised bytes still owing.
        response.write('x', () => response.destroy());
        return true;
      };
    },
    /./,
  ],
  [
    'a redirect to a server without encryption',
    (feed) => {
      feed.answer = (_request, response) => {
        response.writeHead(302, { location: 'http://brenvik.example/latest.json' }).end();
        return true;
      };
    },
    /over https only/,
  ],
])('%s changes nothing, and is told', async (_what, change, told) => {
  const app = await feedWith('1.1.0', change);
  await expect(update(app)).rejects.toThrow(told);
  expect(versionsOf(app)).toEqual(['1.0.0']);
});

test('a version that does not run on this computer is not installed', async () => {
  // The last line that the installer writes to stderr becomes the error. The check runs before the
  // rename, so no version folder appears.
  const installer = "console.error('Brenvik 1.1.0 needs Node 99.'); process.exit(1)";
  const app = await feedWith('1.1.0', undefined, installer);
  await expect(update(app)).rejects.toThrow('Brenvik 1.1.0 needs Node 99.');
  expect(versionsOf(app)).toEqual(['1.0.0']);
});

test('a server to which the feed sends its readers never sees the account', async () => {
  const seen: (string | undefined)[] = [];
  // The callback is not awaited, so the second address is filled in later and read only when a
  // request comes.
  const app = await feedWith('1.1.0', (feed) => {
    let elsewhere = '';
    void serve((request, response) => {
      seen.push(`elsewhere: ${request.headers.authorization}`);
      response.end(readFileSync(feed.packed));
    }).then((address) => {
      elsewhere = address;
    });
    feed.answer = (request, response) => {
      seen.push(`feed: ${request.headers.authorization}`);
      if (request.url === '/latest.json') return false;
      response.writeHead(302, { location: `${elsewhere}/package` }).end();
      return true;
    };
  });
  await update(app, 'secret');
  // Both servers share a host but differ in port, which makes them different origins, and the
  // token goes only to the feed's own.
  expect(seen).toEqual(['feed: Bearer secret', 'feed: Bearer secret', 'elsewhere: undefined']);
  expect(versionsOf(app)).toEqual(['1.0.0', '1.1.0']);
});
