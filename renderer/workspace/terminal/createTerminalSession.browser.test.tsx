/*
 * Drives sessions with a real emulator through a fake host bridge, and checks how they treat
 * sizes, output, programs' questions, joining, exit and old commands. Tests emit host events,
 * which change the session's own fields at once. What the emulator shows is polled, since it reads
 * its writes later and in order.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { screenTail } from './commandBlocks';
import { createTerminalSession, terminalSessionCache } from './createTerminalSession';

let host: FakeBridge;
beforeEach(() => {
  host = installFakeBridge();
});

function session(id: string) {
  // Cleanup is registered before any assertion can fail, so a failed test still disposes its
  // emulator and leaves no cached session.
  const made = createTerminalSession(id, '/garden', {});
  onTestFinished(made.dispose);
  const print = (text: string) => host.emit(`terminal.onData ${id}` as 'terminal.onData', text);
  return { made, print, shown: () => screenTail(made.term, 80) };
}

/**
 * 100x30 to 108x30 is one more than the eight notes a session keeps, so `slice(1)` is the list
 * after 100x30 was dropped.
 */
const NINE = Array.from({ length: 9 }, (_, index) => `${100 + index}x30`);
test.each([
  ['an echo of an older size leaves the newer one on its way', ['90x30', '91x30'], '90x30', true],
  ['the last echo settles the size', ['90x30'], '90x30', true],
  ['a size that this page never sent is somebody else’s', ['90x30'], '70x20', false],
  ['so is one whose note had to make room', NINE.slice(1), '100x30', false],
])('%s', async (_sentence, inFlight, reported, owner) => {
  const { made } = session('sizes');
  made.inFlight.push(...inFlight);
  const [cols = 0, rows = 0] = reported.split('x').map(Number);
  // Neither this report nor the fractional one may count: either would make `owner` false.
  host.emit('terminal.onSizeChanged', { id: 'other', cols: 5, rows: 5 });
  host.emit('terminal.onSizeChanged', { id: 'sizes', cols: 80.5, rows });
  host.emit('terminal.onSizeChanged', { id: 'sizes', cols, rows });

  // When 90x30 comes back while 91x30 is under way, the emulator takes 90 columns but the sent
  // size stays at its initial 0.
  const isSettled = inFlight.at(-1) === reported || !owner;
  expect(made.owner).toBe(owner);
  expect([made.sentCols, made.sentRows]).toEqual(isSettled ? [cols, rows] : [0, 0]);
  await expect.poll(() => made.term.cols).toBe(cols);
});

test('output is read in the size that the shell had when it printed', async () => {
  const { made, print, shown } = session('ordered');
  // The cursor stops at the right edge, so the column of `#` shows the width at the moment of
  // reading.
  const atTheEdge = '\x1b[999C#\r\n';
  print(atTheEdge);
  made.inFlight.push('120x24');
  host.emit('terminal.onSizeChanged', { id: 'ordered', cols: 120, rows: 24 });
  print(atTheEdge);
  await expect.poll(shown).toBe(`${'#'.padStart(80)}\n${'#'.padStart(120)}`);
});

test('only the client that decides the size answers the questions of programs', async () => {
  const { made, print, shown } = session('asks');
  print('\x1b[6n');
  await expect.poll(() => host.callsOf('terminal.write')).toEqual([['asks', '\x1b[1;1R']]);
  made.owner = false;
  // Once "done" is visible the question before it has been read too, so an unchanged count of
  // writes proves the silence.
  print('\x1b[6n\x1b[cdone');
  await expect.poll(shown).toBe('done');
  expect(host.callsOf('terminal.write')).toHaveLength(1);
});

test('what a joined shell shows is read in the size that it has', async () => {
  const { made, print, shown } = session('joined');
  // This unfinished mark is carried over; the reset that opens the next output must drop it, or it
  // would swallow text.
  print('\x1b]133;E;half a mark');
  host.answer('terminal.create', async () => {
    // These 100 characters fill one row exactly at 100 columns, but would wrap at the initial 80.
    print(`\x1bc${'long'.repeat(25)}\r\n`);
    print('and what follows');
    return { success: true, cols: 100, rows: 24 };
  });
  await made.open();

  expect(shown()).toBe(`${'long'.repeat(25)}\nand what follows`);
  expect(made.term.buffer.active.getLine(1)?.isWrapped).toBe(false);
});

test('a session without a pane is removed when its shell ends', () => {
  const { made } = session('cached');
  terminalSessionCache.set('cached', made);
  host.emit('terminal.onExit cached' as 'terminal.onExit', 0);
  expect([made.ended, terminalSessionCache.has('cached')]).toEqual([true, false]);
});

test('of more commands than are kept, the oldest are forgotten', async () => {
  const { made, print } = session('many');
  // Commands 0 to 300 exceed the limit of 300 by one, so 0 goes and 1 becomes the oldest.
  for (let command = 0; command < 301; command += 1) {
    print(`$ \r\n\x1b]133;C\x07\x1b]133;E;${command}\x07\x1b]133;D;0\x07`);
  }
  await expect.poll(() => made.blocks.at(-1)?.command).toBe('300');
  expect([made.blocks.length, made.blocks[0]?.command]).toEqual([300, '1']);
  print('\x1bc');
  await expect.poll(() => made.blocks).toEqual([]);
});
