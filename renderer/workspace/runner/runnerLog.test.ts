/*
 * Checks how raw terminal output becomes a plain log and how the local address is found in it. The
 * functions keep no state, so a test passes the log, the address and the unfinished rest from
 * piece to piece, as the runner store does.
 */
import { expect, test } from 'vitest';
import {
  addressAfter,
  appendRunnerLog,
  localAddressIn,
  RUNNER_LOG_LIMIT,
  readOutput,
} from './runnerLog';

test.each([
  ['a progress bar writes over its line', 'built\n', '50%\r100%', 'built\n100%'],
  ['also when the line came before', 'built\n50%', '\r100%', 'built\n100%'],
  ['a Windows line end keeps its line', '', 'a\r\nb', 'a\nb'],
])('%s', (_name, log, text, expected) => expect(appendRunnerLog(log, text)).toBe(expected));

test('a long log loses whole lines at the beginning, an endless line its first part', () => {
  // Each line has 9 characters, and `repeat` rounds down to 22,222 lines, which make 199,998. The
  // last line adds 14, so 12 are too many, and the cut moves on to the next line start at 18.
  const lines = 'one line\n'.repeat(RUNNER_LOG_LIMIT / 9);
  const log = appendRunnerLog(lines, 'the last line\n');
  expect(log.length).toBeLessThanOrEqual(RUNNER_LOG_LIMIT);
  expect(log.startsWith('one line\n') && log.endsWith('\none line\nthe last line\n')).toBe(true);

  // The only line feed is the last character. Cutting after it would leave nothing, so the first 4
  // characters go instead.
  const endless = `${'x'.repeat(RUNNER_LOG_LIMIT)}end\n`;
  expect(appendRunnerLog('', endless)).toBe(endless.slice(-RUNNER_LOG_LIMIT));
});

test('output gives the same text wherever it is cut, without colours, titles and erased lines', () => {
  const output =
    '⠙\x1b[1G\x1b[0K\r\n\x1b]0;my server\x07\x1b[32m➜\x1b[0m  \x1b[1mLocal\x1b[22m: http://0.0.0.0:\x1b[1m5173\x1b[22m/\r\n50%\rdone\r\n';
  for (let cut = 0; cut <= output.length; cut += 1) {
    let log = '';
    let url: string | null = null;
    let rest = '';
    for (const data of [output.slice(0, cut), output.slice(cut)]) {
      const read = readOutput(rest + data);
      // The address needs the log from before this piece, since it joins the log's last line to
      // the new text.
      url = addressAfter(url, log, read.text);
      log = appendRunnerLog(log, read.text);
      rest = read.rest;
    }
    // The cut is compared too, so that a failure names the position.
    expect([cut, log, url]).toEqual([
      cut,
      '\n➜  Local: http://0.0.0.0:5173/\ndone\n',
      'http://localhost:5173/',
    ]);
  }
});

test('the first address stays', () => {
  const log = 'Local: http://localhost:5173/\n';
  const known = 'http://localhost:5173/';
  expect(addressAfter(known, log, 'Preview: http://localhost:4000/\n')).toBe(known);
});

test.each([
  ['Docs: https://example.com, app: http://127.0.0.1:3000/app', 'http://127.0.0.1:3000/app'],
  ['The server runs at http://localhost:3000.', 'http://localhost:3000'],
  ['Serving HTTP on 0.0.0.0 (http://0.0.0.0:8000/) ...', 'http://localhost:8000/'],
  ['http://localhost@example.com/ http://localhost.example.com/', null],
  ['nothing here', null],
])('in "%s" the address is %s', (text, address) => expect(localAddressIn(text)).toBe(address));
