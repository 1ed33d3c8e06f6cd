/*
 * Compares xterm terminals that were fed in different ways. A captured Screen is replayed into a
 * second terminal, which must look like the one that read the text directly and go on like it. The
 * other tests feed a Screen more than it has read, once to compare the history that remains, once
 * to end it with text still waiting.
 */
import { Unicode11Addon } from '@xterm/addon-unicode11';
import headless, { type Terminal } from '@xterm/headless';
import { expect, test } from 'vitest';
import { Screen } from './screen';

/**
 * Some cases count on these 40 columns: `'a'.repeat(40)` just fills a row and leaves the cursor
 * behind its last cell.
 */
const SIZE = { cols: 40, rows: 10 };

function newTerminal() {
  const terminal = new headless.Terminal({ ...SIZE, allowProposedApi: true });
  terminal.loadAddon(new Unicode11Addon());
  terminal.unicode.activeVersion = '11';
  return terminal;
}

/** Everything of a terminal that a user can see or a program can rely on. */
function look({ buffer, modes }: Terminal) {
  // While a program fills the screen these are two buffers; otherwise the same one is listed
  // twice, which does no harm.
  const rows = [buffer.normal, buffer.active].flatMap((shown) =>
    Array.from({ length: shown.length }, (_, row) => {
      const line = shown.getLine(row);
      const cells = Array.from({ length: SIZE.cols }, (_, column) => {
        const cell = line?.getCell(column);
        const colors = [cell?.getFgColor(), cell?.getBgColor(), cell?.isBold(), cell?.isInverse()];
        // A cell never written has no characters and counts as a space, since a capture may print
        // blanks there.
        return `${cell?.getChars() || ' '}${colors}`;
      });
      return `${line?.isWrapped} ${cells.join('|')}`;
    }),
  );
  return { rows, modes, cursor: [buffer.active.cursorX, buffer.active.cursorY] };
}
const read = (terminal: Terminal, text: string) =>
  new Promise<void>((resolve) => terminal.write(text, resolve));

// Each case has a title, the text before the capture and the text after it. The wide letters are
// 50 of two cells each: two full rows of 40 and half of a third.
test.each([
  [
    'colours up to the edge',
    '\x1b[1;31mred\x1b[0;44m blue\x1b[K\x1b[m\r\nplain\r\n\x1b[7;38;5;200m!',
    'x',
  ],
  ['wide letters that wrap', `${'日本'.repeat(25)}\r\n🎉 done`, '語'],
  ['a cursor behind the last column', 'a'.repeat(40), 'b'],
  ['a cursor above the end', 'one\r\ntwo\r\nthree\x1b[2A\x1b[2G', 'X\n\nY'],
  ['a cleared screen over a history', `${'line\r\n'.repeat(30)}\x1b[H\x1b[2Jnew`, '\r\nmore'],
  ['a scrolling region', 'top\r\n\x1b[3;6r\x1b[6;1Hlast', '\r\nnext\r\nnext\x1b[r\x1b[10;1Hend'],
  ['a region under an origin', '\x1b[3;6r\x1b[?6h\x1b[2;3Hhere', '\x1b[1;1Htop'],
  [
    'a full-screen program',
    'shell\x1b[?1049h\x1b[2;5r\x1b[?25l\x1b[?1002h\x1b[?1006h\x1b[5;7Hvi',
    '\n\n\x1b[?1049lback',
  ],
  ['inserted text', 'abc\x1b[4h\x1b[2D', 'X'],
])('%s goes on in a captured screen as in the first', async (_, before, after) => {
  const first = newTerminal();
  const second = newTerminal();
  await read(first, before);
  // Leftover text, red, a region of two rows and no wrapping: the capture has to clear all of this
  // first.
  await read(second, 'left from before\x1b[31m\x1b[5;6r\x1b[?7l');
  const screen = new Screen(SIZE, () => {});
  screen.write(before);

  for (const piece of await screen.capture()) await read(second, piece);
  expect(look(second)).toEqual(look(first));
  // `look` does not compare the scrolling region or the current colour. More text in both
  // terminals brings such differences out.
  await read(first, after);
  await read(second, after);
  expect(look(second)).toEqual(look(first));
});

test('a flood leaves the history that reading all of it would leave', async () => {
  const screen = new Screen(SIZE, () => {});
  const whole = new Screen(SIZE, () => {});
  for (let block = 0; block < 60; block += 1) {
    const lines = Array.from(
      { length: 2500 },
      (_, line) => `${block} \x1b[3${line % 8}mline ${line}\tof many`,
    );
    const text = lines.join('\r\n');
    screen.write(text);
    whole.write(text);
    // Reading each block before the next keeps at most 2500 lines waiting here, while `screen` may
    // pile up millions of characters and skip lines.
    await whole.settled();
  }
  expect(await screen.printout()).toBe(await whole.printout());
});

test('what a terminal has not read when its shell ends is never read', async () => {
  const screen = new Screen(SIZE, () => {});
  screen.write('first');
  await screen.settled();
  screen.write('\r\nnever'.repeat(1_000_000));
  // Not awaited yet: its step must stand behind the flood when `end` drops the text and keeps the
  // step.
  const asked = screen.lastLines(2);
  screen.end();
  expect(await asked).toEqual(['first']);
});
