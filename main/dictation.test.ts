/*
 * Drives `transcribe` against a local HTTP server in place of the speech service. A test can set
 * `answer`, send a clip, and then compare the result or look in `asked` at what arrived. The tests
 * share the server and one temporary state directory, so `beforeEach` puts back a valid key, a
 * good answer and an empty record. The last table calls `cleanTranscript` directly.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

/** What the service answers next, and what it was asked. */
let answer: { status: number; body: unknown };
let asked: { url?: string; headers: IncomingMessage['headers']; body: string }[] = [];
const service = createServer(async (request, response) => {
  asked.push({ url: request.url, headers: request.headers, body: await text(request) });
  const { status, body } = answer;
  // A string is sent as it is, which lets a test answer with a page that is not JSON.
  response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body));
});
const stateDir = mkdtempSync(join(tmpdir(), 'brenvik-dictation-'));
const heard = (...texts: string[]) => ({
  candidates: [{ content: { parts: texts.map((part) => ({ text: part })) } }],
});
/**
 * Each byte is 1, so sound can be told from the zeros of silence. The size is counted before
 * base64.
 */
const clip = (bytes: number) => Buffer.alloc(bytes, 1).toString('base64');
const KEY = 'made-up-key';

let dictation: typeof import('./dictation');
let saveSecrets: typeof import('@brenvik/state').saveSecrets;
beforeAll(async () => {
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  const { port } = service.address() as AddressInfo;
  // Both variables are set before the imports, as a module may read them while it loads.
  vi.stubEnv('BRENVIK_STATE_DIR', stateDir);
  vi.stubEnv('BRENVIK_SPEECH_URL', `http://127.0.0.1:${port}`);
  ({ saveSecrets } = await import('@brenvik/state'));
  dictation = await import('./dictation');
});
afterAll(() => {
  service.close();
  rmSync(stateDir, { recursive: true });
});
beforeEach(() => {
  // The blanks must be trimmed from the key, or the header would not equal `KEY`.
  saveSecrets({ geminiApiKey: ` ${KEY} ` }, stateDir);
  answer = { status: 200, body: heard('git ', 'status') };
  asked = [];
});

test('a clip travels as a WAV file between silences, and the key in the header alone', async () => {
  expect(await dictation.transcribe(clip(9600), 16_000)).toEqual({
    success: true,
    text: 'git status',
  });
  const [{ url, headers, body } = { headers: {}, body: '' }] = asked;
  expect(headers['x-goog-api-key']).toBe(KEY);
  expect(`${url}${body}`).not.toContain(KEY);
  const [{ parts }] = JSON.parse(body).contents;
  const wav = Buffer.from(parts[0].inlineData.data, 'base64');
  // At 16 kHz and 2 bytes a sample, 200 ms of silence is 6400 bytes and 500 ms is 16,000. The
  // sound fills bytes 6400 to 15,999 after the 44-byte header, so the next check looks at both
  // sides of each border.
  expect(wav.readUInt32LE(40)).toBe(6400 + 9600 + 16_000);
  expect([wav[44 + 6399], wav[44 + 6400], wav[44 + 15_999], wav[44 + 16_000]]).toEqual([
    0, 1, 1, 0,
  ]);
});

interface Given {
  readonly key?: string;
  readonly audio?: string;
  readonly rate?: number;
}
// The clips sit just past the limits: 90 s is 2,880,000 bytes, and 0.3 s is 9600, or 28,800 at 48
// kHz.
test.each([
  ['a key of blanks', { key: '  ' }, { error: expect.stringContaining('Settings › Voice') }],
  [
    'a key with a hidden character',
    { key: 'a\u200bb' },
    { error: expect.stringContaining('paste') },
  ],
  ['no sound', { audio: '' }, { error: 'No audio arrived.' }],
  ['half a hertz', { rate: 16_000.5 }, { error: 'Unsupported sample rate.' }],
  ['a rate that is too high', { rate: 48_001 }, { error: 'Unsupported sample rate.' }],
  ['over 90 s', { audio: clip(2_880_001) }, { error: 'That clip is too long for one line.' }],
  ['under 0.3 s', { audio: clip(9598) }, { success: true, text: '' }],
  ['under 0.3 s at 48 kHz', { audio: clip(28_798), rate: 48_000 }, { success: true, text: '' }],
])('%s is answered without the service', async (_name, given, expected) => {
  const { key = KEY, audio = clip(9600), rate = 16_000 } = given as Given;
  saveSecrets({ geminiApiKey: key }, stateDir);
  expect(await dictation.transcribe(audio, rate)).toMatchObject(expected);
  expect(asked).toEqual([]);
});

// The first row's key is masked, the second row's 500 characters are cut to 160, and the third
// fails despite status 200.
test.each([
  [
    'a refused key',
    { status: 400, body: { error: { message: `API key ${KEY} not valid.` } } },
    'Transcription failed (400). API key … not valid.',
  ],
  [
    'a long page of a proxy',
    { status: 502, body: 'x'.repeat(500) },
    `Transcription failed (502). ${'x'.repeat(160)}`,
  ],
  [
    'a declined clip',
    { status: 200, body: { promptFeedback: { blockReason: 'SAFETY' } } },
    'The model declined the clip (SAFETY).',
  ],
])('%s is told in words', async (_name, given, error) => {
  answer = given;
  expect(await dictation.transcribe(clip(9600), 16_000)).toEqual({ success: false, error });
});

test('a service that cannot be reached is told with the reason', async () => {
  // Rejects one call only, with the code in `cause`, where `fetch` puts it.
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(
    new TypeError('fetch failed', { cause: Object.assign(new Error(), { code: 'ENOTFOUND' }) }),
  );
  expect(await dictation.transcribe(clip(9600), 16_000)).toEqual({
    success: false,
    error: 'The speech service cannot be reached (ENOTFOUND).',
  });
});

// A final period goes only after a letter or digit, so "git add ." keeps its own. In the last row,
// three control characters together become one space, while the printable "[A" stays.
test.each([
  ['List the files.', 'List the files'],
  ['git add .', 'git add .'],
  ['wait...', 'wait...'],
  ['.', '.'],
  ['“ git status ”', 'git status'],
  ['""', ''],
  ['"a" "b"', '"a" "b"'],
  ['```bash\r\nnpm run dev\r\n```', 'npm run dev'],
  ['```git status```', 'git status'],
  ['one\n  two', 'one two'],
  ['ls\u0003\r\u001b[A\tnow\u2028rm', 'ls [A now rm'],
])('%j is typed as %j', (said, typed) => expect(dictation.cleanTranscript(said)).toBe(typed));
