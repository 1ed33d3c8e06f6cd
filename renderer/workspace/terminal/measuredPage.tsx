import type { Bridge } from '@brenvik/shared-types';
import { Terminal } from '@xterm/xterm';
import { createRoot, type Root } from 'react-dom/client';
import { ThemeProvider } from '../../app/theme';
import TerminalPane from './TerminalPane';
import { monoFontFamily } from './terminalTheme';
import '../../app/look/index.css';

/** The programs of these terminals run in this page, so that only the page is measured. */
type Kind = 'pane' | 'bare';

const PIECE = 64 * 1024;
const LINE =
  '\x1b[32m ✓\x1b[0m packages/garden/tides.test.ts \x1b[2m(12 tests)\x1b[22m 31\x1b[2mms\x1b[22m and some more words\r\n';
const TEXT = LINE.repeat(Math.ceil(PIECE / LINE.length)).slice(0, PIECE);
/** Asks for the position of the cursor. The answer comes when all output before it has been read. */
const ASK = '\x1b[6n';
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with ESC
const ANSWER = /^\x1b\[\d+;\d+R$/;
const BURST = 2 * 1024 * 1024;

/** Functions that print into a terminal, by its id. */
const printers = new Map<string, (text: string) => void>();
const waiting = new Map<string, () => void>();
const print = (id: string, text: string) => printers.get(id)?.(text);

/** A program that prints what is typed. */
function typed(id: string, data: string): void {
  if (ANSWER.test(data)) waiting.get(id)?.();
  else print(id, data);
}
const settled = (id: string) =>
  new Promise<void>((resolve) => {
    waiting.set(id, resolve);
    print(id, ASK);
  });

/** The size of our pane. The bare emulator gets the same. */
let size = { cols: 80, rows: 24 };
const none = () => () => undefined;
const sizeListeners = new Set<(size: object) => void>();
globalThis.bridge = {
  terminal: {
    create: async (_id: string, _cwd: string, cols = 80, rows = 24) => {
      size = { cols, rows };
      return { success: true, cols, rows };
    },
    write: async (id: string, data: string) => typed(id, data),
    resize: async (id: string, cols: number, rows: number) => {
      size = { cols, rows };
      for (const heard of sizeListeners) heard({ id, cols, rows });
    },
    kill: async () => undefined,
    onData: (id: string, print: (text: string) => void) => {
      printers.set(id, print);
      return () => printers.get(id) === print && printers.delete(id);
    },
    onExit: none,
    onSizeChanged: (heard: (size: object) => void) => {
      sizeListeners.add(heard);
      return () => sizeListeners.delete(heard);
    },
    onRemoteKilled: none,
  },
} as unknown as Bridge;

let end = () => {};
const idsOf = (count: number) => Array.from({ length: count }, (_, index) => `t${index}`);

function showPanes(root: Root, ids: readonly string[]): void {
  root.render(
    <ThemeProvider>
      {ids.map((id) => (
        <div key={id} id={id}>
          <TerminalPane id={id} cwd="/" active focused={id === 't0'} />
        </div>
      ))}
    </ThemeProvider>,
  );
}

function showBare(box: HTMLElement): Terminal {
  const term = new Terminal({
    ...size,
    scrollback: 10_000,
    // Our pane blinks, too, and a page with an animation draws later than an idle one.
    cursorBlink: true,
    cursorStyle: 'bar',
    fontSize: 14,
    lineHeight: 1.2,
    fontFamily: monoFontFamily(),
  });
  term.open(box);
  term.onData((data) => typed(box.id, data));
  printers.set(box.id, (text) => term.write(text));
  return term;
}

async function show(kind: Kind, count: number): Promise<void> {
  end();
  document.body.innerHTML = '<main></main>';
  const main = document.querySelector('main');
  if (!main) return;
  if (kind === 'pane') {
    const root = createRoot(main);
    showPanes(root, idsOf(count));
    end = () => root.unmount();
  } else {
    main.innerHTML = idsOf(count)
      .map((id) => `<div id="${id}"></div>`)
      .join('');
    const terms = [...main.children].map((box) => showBare(box as HTMLElement));
    end = () => {
      for (const term of terms) term.dispose();
    };
  }
  await new Promise((resolve) => setTimeout(resolve, 500));
  for (const id of idsOf(count)) await settled(id);
  document.querySelector<HTMLElement>('#t0 textarea')?.focus();
}

/** Times from each key to its letter on the screen. */
const keyTimes: number[] = [];
function watchKeys(): void {
  let pressedAt = 0;
  let seen = 0;
  const letters = () =>
    document.querySelector('#t0 .xterm-rows')?.textContent?.match(/x/g)?.length ?? 0;
  const press = ({ timeStamp }: KeyboardEvent) => {
    seen = letters();
    pressedAt = timeStamp;
  };
  window.addEventListener('keydown', press, true);
  new MutationObserver(() => {
    if (!pressedAt || letters() <= seen) return;
    keyTimes.push(performance.now() - pressedAt);
    pressedAt = 0;
  }).observe(document.body, { subtree: true, childList: true, characterData: true });
}

/** Each of these terminals prints 1.6 MB a second. */
function printInto(ids: readonly string[]): () => void {
  const timer = setInterval(() => {
    for (const id of ids) print(id, TEXT.slice(0, 8 * 1024));
  }, 5);
  return () => clearInterval(timer);
}

/** How long it takes to read this many bursts of output. */
async function flood(bursts: number): Promise<number> {
  const start = performance.now();
  for (let burst = 0; burst < bursts; burst += 1) {
    for (let sent = 0; sent < BURST; sent += PIECE) print('t0', TEXT);
    await settled('t0');
  }
  return performance.now() - start;
}

/** Times from each click to the frame that shows its answer. */
const clickTimes: number[] = [];
function addButton(): void {
  const button = document.createElement('button');
  button.textContent = 'Click';
  button.style.cssText = 'position:fixed;z-index:99;left:50%;top:0';
  button.addEventListener('click', ({ timeStamp }) => {
    button.textContent = `Clicked ${clickTimes.length}`;
    requestAnimationFrame(() => clickTimes.push(performance.now() - timeStamp));
  });
  document.body.append(button);
}

const measured = { show, keyTimes, watchKeys, printInto, flood, clickTimes, addButton };
export type MeasuredTerminals = typeof measured;
Object.assign(globalThis, { measured });
