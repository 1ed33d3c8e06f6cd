/*
 * Tests the web link against a running server and a computer's service, over lines that can be
 * disturbed. One server and one computer serve the whole run, with a line between the computer and
 * the gateway, and each phone gets a further line of its own. Terminals live on the shared
 * computer, so the tests give their sessions and terminals different names.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startBadLine } from '@brenvik/local-services/test/badLine';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { startComputer, startDevice, startOwnServer, wakeDevices } from './test/remoteDevices';

const server = await startOwnServer();
const tunnelLine = await startBadLine(server.port);
const computer = await startComputer(server, undefined, `http://localhost:${tunnelLine.port}`);
const stops: (() => unknown)[] = [];
afterEach(async () => {
  // splice empties the list for the next test, and the reversed order stops a phone before the
  // line it uses.
  for (const stop of stops.splice(0).reverse()) await stop();
});
afterAll(async () => {
  await computer.stop();
  tunnelLine.stop();
  await server.stop();
});

async function startPhone(session: string) {
  const line = await startBadLine(server.port, { delayMs: 5, jitterMs: 10 });
  stops.push(line.stop);
  const address = `http://localhost:${line.port}`;
  const phone = await startDevice(server, computer, { session, address });
  stops.push(phone.stop);
  return { line, phone };
}

test('nothing is lost or doubled while the lines are cut a hundred times', async () => {
  const { line, phone } = await startPhone('cuts');
  const { home } = computer;
  await phone.ask('terminal:create', 'typed', home, 80, 24);
  await phone.ask('terminal:create', 'counts', home, 80, 24);
  await phone.ask('terminal:write', 'typed', 'cat > typed\r');
  await phone.until(() => phone.printed('typed').includes('cat > typed'));
  // Forgets the first connection, so that the check for `isNew` below sees only the reconnections.
  phone.states.length = 0;
  // Prints =1=, =2= and so on until a file named "stop" exists, then the total. This tests the way
  // from computer to phone, as the typed keys test the other.
  const count = 'n=0; until [ -e stop ]; do echo "=$((++n))="; sleep .02; done; echo "all: $n"\r';
  await phone.ask('terminal:write', 'counts', count);

  const picture = randomBytes(600_000);
  const answers: Promise<unknown>[] = [];
  let expected = '';
  for (let cut = 0; cut < 100; cut += 1) {
    // Cut 7 types "7 ", while cuts 0, 10, 20 and so on type their number and Enter, which reaches
    // the file as a newline.
    const key = cut % 10 ? `${cut} ` : `${cut}\r`;
    expected += key.replace('\r', '\n');
    answers.push(phone.ask('terminal:write', 'typed', key));
    // True at cuts 5, 25, 45, 65 and 85. Each upload is 800,000 characters of base64, large enough
    // for cuts to fall into it.
    if (cut % 20 === 5) {
      const sent = phone.ask('fs:upload', `picture-${cut}.png`, picture.toString('base64'));
      answers.push(sent.then((answer) => expect(answer).toMatchObject({ success: true })));
    }
    await pause(Math.random() * 60);
    // Noted before the cut, so that the loss shows as a new state. Without that wait, the old
    // "connected" would satisfy the next one at once.
    const { length } = phone.states;
    if (cut % 10) line.cut();
    else tunnelLine.cut();
    await phone.until(() => phone.states.length > length);
    wakeDevices();
    await phone.until(() => phone.states.at(-1)?.kind === 'connected');
  }
  await Promise.all(answers);
  // The last key, "99 ", leaves its line open. Enter closes it, which is the extra newline
  // expected below, and Ctrl-D on the empty line ends cat.
  await phone.ask('terminal:write', 'typed', '\r\x04');
  await vi.waitFor(() => expect(readFileSync(join(home, 'typed'), 'utf8')).toBe(`${expected}\n`));
  // A new session would mean that the old one was given up, and with it whatever was still under
  // way.
  expect(phone.states).not.toContainEqual({ kind: 'connected', isNew: true });

  writeFileSync(join(home, 'stop'), '');
  // Gives NaN until the total is printed, and NaN > 0 is false, so the wait goes on. The echo of
  // the command holds "all: $n", which has no digits to match.
  const last = () => Number(/all: (\d+)/.exec(phone.printed('counts'))?.[1]);
  await phone.until(() => last() > 0);
  const counted = phone.printed('counts').matchAll(/=(\d+)=/g);
  // A lost number would leave a gap and a doubled one would repeat, so only 1 to the total in
  // order passes.
  expect([...counted].map(([, number]) => Number(number))).toEqual(
    Array.from({ length: last() }, (_, index) => index + 1),
  );
}, 180_000);

test.each([
  ['a line that has gone silent is noticed within seconds', 20_000, false],
  ['a phone that wakes up in another network comes back at once', 10_000, true],
])('%s, and a key that was typed meanwhile arrives once', async (name, withinMs, wakesUp) => {
  const { line, phone } = await startPhone(wakesUp ? 'awake' : 'silent');
  await phone.ask('terminal:create', name, computer.home, 80, 24);
  phone.states.length = 0;
  line.move();
  // Not awaited yet, because the answer can come only after the reconnection. The echoed command
  // does not contain 42000, so that text counts how often it ran: one run splits the output into
  // two parts.
  const answer = phone.ask('terminal:write', name, 'echo $((6 * 7000))\r');
  if (wakesUp) wakeDevices();
  await phone.until(() => phone.states.at(-1)?.kind === 'connected', withinMs);
  expect(await answer).toBe(true);
  await phone.until(() => phone.printed(name).includes('42000\r\n'));
  expect(phone.printed(name).split('42000\r\n')).toHaveLength(2);
});

test('a computer is back soon after it has slept, or its own line has gone silent', async () => {
  const { phone } = await startPhone('asleep');
  await phone.ask('terminal:create', 'awake', computer.home, 80, 24);
  const { pid } = computer.service;
  // SIGSTOP freezes the service without closing its connections, so the loss can be noticed only
  // by its silence.
  process.kill(pid, 'SIGSTOP');
  await phone.until(() => phone.states.at(-1)?.kind === 'waiting', 20_000);
  process.kill(pid, 'SIGCONT');
  await phone.until(() => phone.states.at(-1)?.kind === 'connected', 15_000);

  // Without this the "connected" from before would end the wait below at once.
  phone.states.length = 0;
  tunnelLine.lose();
  const answer = phone.ask('terminal:write', 'awake', 'x');
  await phone.until(() => phone.states.at(-1)?.kind === 'connected', 30_000);
  expect(await answer).toBe(true);
});
