/*
 * Runs the terminal pane with a real emulator in a browser, against a fake host. Output goes in
 * through `print`, which emits the host's data event for the current shell, and `shown` reads the
 * screen back as text. What the pane sends to the shell is collected by `typed`. Screen checks
 * poll, because the emulator handles its input later than the call that brings it. The graphics
 * card test leaves the pane out and works on bare emulators.
 */
import { Terminal } from '@xterm/xterm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { takeChatPrefill } from '../../app/chatPrefill';
import { TERMINAL_REF_MIME, takeTerminalRef } from '../../app/terminalRefs';
import { type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { ThemeProvider } from '../../app/theme';
import { terminalSessionCache } from './createTerminalSession';
import TerminalPane, { type TerminalPaneProps } from './TerminalPane';
import { drawWithGpu, releaseGpu } from './terminalRenderer';

let host: FakeBridge;
/** Each test has shells of its own. */
let id: string;
/**
 * Never reset, so no test can meet a cached session under the id of an earlier one.
 */
let count = 0;

beforeEach(() => {
  count += 1;
  id = `shell-${count}`;
  host = installFakeBridge({
    'terminal.create': (_id: string, _cwd: string, cols = 80, rows = 24) => ({
      success: true,
      cols,
      rows,
    }),
  });
});
// Sessions of panes with `keepAlive` outlive their pane, so removing the page's elements would not
// end them.
afterEach(() => {
  for (const session of terminalSessionCache.values()) session.dispose();
});

/**
 * The real event name ends with the shell's id. The cast is needed because the bridge's types know
 * only the part before it.
 */
const print = (text: string) => host.emit(`terminal.onData ${id}` as 'terminal.onData', text);
const typed = () => host.callsOf('terminal.write').map(([, data]) => data);
const shown = () => takeTerminalRef(id)?.tail;
const shows = (text: string) => expect.poll(shown).toBe(text);

/**
 * Reads `id` when it is called, so a test can assign another id and then render a second shell.
 */
const pane = (props: Partial<TerminalPaneProps> = {}) => (
  <ThemeProvider>
    <div style={{ width: 600, height: 300 }}>
      <TerminalPane id={id} cwd="/garden" active keepAlive {...props} />
    </div>
  </ThemeProvider>
);
/**
 * The focus on the input is the sign that the shell is open and the pane takes keys.
 */
async function showPane(props?: Partial<TerminalPaneProps>) {
  const screen = await render(pane(props));
  await expect.element(page.getByLabelText('Terminal input')).toHaveFocus();
  return screen;
}

test('a pane that comes back shows its shell at once, without asking the host again', async () => {
  const first = await showPane();
  print('one\r\n');
  await shows('one');
  await first.unmount();
  // Printed while no pane is on screen. The session must go on listening for this line to be there
  // later.
  print('two\r\n');
  await showPane();

  await shows('one\ntwo');
  expect(host.callsOf('terminal.create')).toHaveLength(1);
  expect(host.callsOf('terminal.kill')).toEqual([]);
});

test('a pane that does not keep its shell ends it, and a hundred of them leave nothing behind', async () => {
  // Watches listeners on the window, to see below whether those for "focus" were removed.
  const focus = vi.spyOn(window, 'addEventListener');
  for (let round = 0; round < 100; round += 1) {
    const screen = await render(pane({ keepAlive: false }));
    await screen.unmount();
  }
  await expect.poll(() => host.callsOf('terminal.kill')).toHaveLength(100);

  expect(terminalSessionCache.has(id)).toBe(false);
  expect(document.querySelectorAll('.xterm')).toHaveLength(0);
  expect(takeTerminalRef(id)).toBeUndefined();
  // An aborted signal means that its listener is gone. Exactly one "focus" listener is expected
  // from each of the 100 rounds.
  const signals = focus.mock.calls.flatMap(([kind, , options]) =>
    kind === 'focus' ? [(options as AddEventListenerOptions).signal?.aborted] : [],
  );
  expect(signals).toEqual(Array(100).fill(true));
});

test('a hundred terminals that are drawn by the graphics card release their contexts', () => {
  const contexts = new Set<WebGL2RenderingContext>();
  const { getContext } = HTMLCanvasElement.prototype;
  // Calls the real `getContext` and only notes the WebGL2 contexts that it returns, so drawing
  // works as usual.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    ...args: unknown[]
  ) {
    const context = getContext.apply(this, args as never);
    if (context instanceof WebGL2RenderingContext) contexts.add(context);
    return context as never;
  });
  for (let round = 0; round < 100; round += 1) {
    const box = document.body.appendChild(document.createElement('div'));
    const term = new Terminal();
    term.open(box);
    const terminal = { term, renderer: undefined };
    drawWithGpu(terminal, true);
    // Released while the emulator still exists. Disposing of it comes afterwards.
    releaseGpu(terminal);
    term.dispose();
    box.remove();
  }
  vi.restoreAllMocks();

  expect(contexts.size).toBe(100);
  // The set still refers to the contexts, so garbage collection cannot have freed them. They count
  // as released only if they were lost on purpose.
  expect([...contexts].filter((context) => !context.isContextLost())).toEqual([]);
});

test('a shell that cannot start says why, and the keyboard tries again', async () => {
  const error = 'The folder "/garden" does not exist.';
  const onOpen = vi.fn();
  host.answer('terminal.create', { success: false, error });
  await render(pane({ onOpen }));
  await expect.element(page.getByRole('alert')).toHaveTextContent(error);
  // The button has the focus without a click, which is why Enter alone starts the next attempt.
  await expect.element(page.getByRole('button', { name: 'Try again' })).toHaveFocus();

  host.answer('terminal.create', { success: true, cols: 80, rows: 24 });
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByLabelText('Terminal input')).toHaveFocus();
  print('$ ');
  await shows('$');
  // The owner hears of both attempts: false for the failure, then true for the retry.
  expect(onOpen.mock.calls).toEqual([[false], [true]]);
});

test('the screen of a running shell is read in its own size before the pane changes the size', async () => {
  const resized: unknown[] = [];
  host.answer('terminal.create', async () => {
    // Resets the screen, fills its 120 columns with 24 times "wide ", then writes "!" at column
    // 119 of row 1, over the last "e". In a narrower emulator the text would wrap and the "!"
    // would land elsewhere.
    print(`\x1bc${'wide '.repeat(24)}\x1b[1;119H!\r\n$ `);
    return { success: true, cols: 120, rows: 40 };
  });
  // Reads the screen at the moment of the resize call, which shows whether the old output was
  // already handled in its own size.
  host.answer('terminal.resize', (_id: string, cols: number) => void resized.push([cols, shown()]));
  await showPane();

  await expect.poll(() => resized).toHaveLength(1);
  const [cols, text] = resized[0] as [number, string];
  expect(cols).toBeLessThan(80);
  // 23 whole words fill 115 columns, and "wid!" ends at column 119. The space in column 120 is
  // trimmed.
  expect(text).toBe(`${'wide '.repeat(23)}wid!\n$`);
});

test('Control belongs to the shell, Control with Alt finds in the pane', async () => {
  await showPane();
  await userEvent.keyboard('{Control>}fkcw{/Control}{Alt>}{ArrowLeft}{Backspace}{/Alt}');
  // Control with F, K, C and W arrives as the control codes 6, 11, 3 and 23. Alt with the left
  // arrow becomes Escape and "b", and Alt with Backspace becomes Escape and Delete.
  expect(typed()).toEqual(['\x06', '\x0b', '\x03', '\x17', '\x1bb', '\x1b\x7f']);

  print('tides and winds\r\n');
  await shows('tides and winds');
  await userEvent.keyboard('{Control>}{Alt>}f{/Alt}{/Control}');
  const find = page.getByRole('textbox', { name: 'Find in terminal' });
  // Matches "winds", so the search ignores case and accepts part of a word.
  await userEvent.fill(find, 'WIND');
  await expect.element(find).toHaveAttribute('aria-invalid', 'false');
  await userEvent.fill(find, 'storm');
  await expect.element(find).toHaveAttribute('aria-invalid', 'true');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByLabelText('Terminal input')).toHaveFocus();
});

test('a failed command is marked, and the chat gets it with its output', async () => {
  await showPane();
  // The OSC 133 marks frame the command: C starts the output, E carries the command text, and D
  // ends the output with exit code 2. The prompt lines outside C and D must not count as output.
  print('$ make\r\n\x1b]133;C\x07\x1b]133;E;make\x07no rule\r\nstop\x1b]133;D;2\x07\r\n$ ');
  const mark = page.getByRole('button', { name: 'make — exit 2 — click to fix with AI' });
  await mark.click();

  expect(takeChatPrefill()).toBe(
    [
      'The command below failed in `/garden` with exit code 2. Diagnose the failure and fix it.',
      '',
      'Command: `make`',
      'Output:',
      '```\nno rule\nstop\n```',
    ].join('\n'),
  );
  expect(takeTerminalRef(id)?.blocks).toEqual([
    { command: 'make', exitCode: 2, output: 'no rule\nstop' },
  ]);
});

test('the keys go from command to command', async () => {
  await showPane();
  // Forty lines for each command are more than the pane can show, so every jump has to scroll.
  for (const command of ['one', 'two', 'three'])
    print(`$ ${command}\r\n\x1b]133;C\x07${'words\r\n'.repeat(40)}\x1b]133;D;0\x07`);
  // The first rendered row tells how far the view is scrolled.
  const top = () => document.querySelector('.xterm-rows > div')?.textContent?.trim();
  await expect.poll(top).toBe('words');
  const jump = (key: string) => userEvent.keyboard(`{Control>}{Shift>}{${key}}{/Shift}{/Control}`);
  await jump('ArrowUp');
  await expect.poll(top).toBe('$ three');
  await jump('ArrowUp');
  await expect.poll(top).toBe('$ two');
  await jump('ArrowDown');
  await expect.poll(top).toBe('$ three');
  // The jumps are handled in the page, and the shell gets none of these keys.
  expect(typed()).toEqual([]);
});

function transfer(type: string, data: string): DataTransfer {
  const carried = new DataTransfer();
  carried.setData(type, data);
  return carried;
}
const input = () => page.getByLabelText('Terminal input').element();

test('pasted text cannot leave the paste', async () => {
  await showPane();
  // Switches on bracketed paste, in which the shell takes text between the two markers as one
  // paste instead of running its lines.
  print('\x1b[?2004h$ ');
  await shows('$');
  // The text carries the end marker itself. Unchanged, it would close the paste early, and
  // "reboot" would run as a command.
  const clipboardData = transfer('text/plain', 'one\x1b[201~\nreboot\n');
  input().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  // The inner Escape is removed, which leaves "[201~" as plain text, and line feeds become
  // carriage returns. Only the outer markers remain.
  expect(typed()).toEqual(['\x1b[200~one[201~\rreboot\r\x1b[201~']);
});

test('the text of another terminal is pasted only when the shell would not run its lines', async () => {
  await showPane();
  const other = id;
  print('hello\r\n');
  await shows('hello');
  // From here on, `print` and `shown` mean the target, while `other` keeps the id of the source.
  id = `${other}-target`;
  await render(pane({ title: 'Target' }));
  await expect.poll(shown).toBe('');
  const drop = () => {
    const dataTransfer = transfer(TERMINAL_REF_MIME, JSON.stringify({ id: other }));
    const target = page.getByRole('region', { name: 'Target' }).element().querySelector('.xterm');
    target?.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }));
  };
  // Without bracketed paste, each line of the text would run as a command, so the drop must write
  // nothing.
  drop();
  expect(typed()).toEqual([]);

  print('\x1b[?2004h$ ');
  await shows('$');
  drop();
  // The first drop wrote nothing, so the first entry belongs to the second drop.
  const pasted = String(typed()[0]);
  expect(pasted.startsWith('\x1b[200~Context from my terminal “Terminal”')).toBe(true);
  expect(pasted).toContain('hello');
});

test('a terminal takes new colours at once and keeps what it shows', async () => {
  await showPane();
  print('still here');
  await shows('still here');
  const background = () =>
    getComputedStyle(document.querySelector('.xterm-scrollable-element') as Element)
      .backgroundColor;
  for (const [appearanceMode, colorTheme, color] of [
    ['dark', 'plum', 'rgb(19, 17, 24)'],
    ['light', 'moss', 'rgb(255, 255, 255)'],
  ]) {
    // The change arrives as a settings event from the host, with no new render by the test.
    host.emit('settings.onChanged', { appearanceMode, colorTheme });
    await expect.poll(background).toBe(color);
  }
  // The text would be gone if the new colours had come with a new emulator.
  await shows('still here');
});

test('the end of a shell is shown in the pane and reported to its owner', async () => {
  const onExit = vi.fn();
  await showPane({ onExit });
  print('bye');
  host.emit(`terminal.onExit ${id}` as 'terminal.onExit', 3);
  // "bye" has no line end, yet the exit message stands on a line of its own.
  await shows('bye\n[process exited with code 3]');
  expect(onExit).toHaveBeenCalledWith(3);
});
