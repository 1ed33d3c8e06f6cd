/*
 * Measures dropped frames and leftover resources of tiled terminals, and puts its two entry points
 * on `globalThis` as `measured`. A fake bridge answers the terminal calls, so the output is the
 * same for each shell. `dropFrames` drives either the real workspace or bare xterm terminals
 * through the same `Grid` interface, which makes the numbers comparable, while `openAndClose` uses
 * the workspace alone. The workspace runs read `shells` and `actions`, which are set when
 * `Workspace` renders, so a pause follows each mount.
 */
import type { Stop } from '@brenvik/shared-types/stop';
import { FitAddon } from '@xterm/addon-fit';
import { Terminal } from '@xterm/xterm';
import { createRoot } from 'react-dom/client';
import { takeTerminalRef } from '../../app/terminalRefs';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { ThemeProvider } from '../../app/theme';
import {
  equalSizes,
  type PaneLayout,
  paneLeaf,
  paneRects,
  resizeSplit,
} from '../splits/paneLayout';
import { RESIZE_DEBOUNCE_MS } from '../terminal/attachTerminal';
import { terminalSessionCache } from '../terminal/createTerminalSession';
import { monoFontFamily } from '../terminal/terminalTheme';
import { changeShellLayout } from './shellLayouts';
import { ShellsProvider } from './shellsContext';
import { TerminalHost } from './TerminalHost';
import type { ShellActions, Shells } from './useShellSurface';
import { useShellsHere } from './useShellsHere';
import '../../app/look/index.css';

// A page of its own, for `bench/workspace.ts`: shells as the workspace tiles them, and a bare grid of the same size.

type Kind = 'workspace' | 'bare';
const PROJECT = '/garden';
const NO_PROJECTS: readonly [] = [];
/**
 * Forty lines, more than the 24 rows a terminal gets by default. The check mark in them is what
 * `countShown` and `openAndClose` wait for.
 */
const TEXT = '\x1b[32m ✓\x1b[0m packages/garden/tides.test.ts \x1b[2m(12 tests)\x1b[22m\r\n'.repeat(
  40,
);
const FRAME_MS = 1000 / 60;
const STEPS = 60;
/** By then every terminal has its last size. */
const SETTLED_MS = 600;

/** The shells that the page has started. */
const running = new Set<string>();
/**
 * Creating adds to `running`, and killing removes from it and reports exit code 0, so the set
 * holds the shells that were started and not yet killed.
 */
const host = installFakeBridge({
  'terminal.list': [],
  'terminal.kill': (id: string) => {
    running.delete(id);
    host.emit(`terminal.onExit ${id}` as 'terminal.onExit', 0);
  },
  'terminal.create': (id: string, _cwd: string, cols = 80, rows = 24) => {
    running.add(id);
    host.emit(`terminal.onData ${id}` as 'terminal.onData', TEXT);
    return { success: true, cols, rows };
  },
  'terminal.resize': (id: string, cols: number, rows: number) =>
    host.emit('terminal.onSizeChanged', { id, cols, rows }),
});

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise<number>(requestAnimationFrame);

/** How many frames were dropped during the work, and until the page was idle again. */
async function droppedDuring(work: () => Promise<void>): Promise<number> {
  let isOver = false;
  let dropped = 0;
  // Starts from the time of a real frame, so that the first gap is a gap between two frames.
  let last = await nextFrame();
  const count = (now: number) => {
    // A gap of 50 ms is three frames of about 16.7 ms, so two were dropped. A gap of 5 ms rounds
    // to zero frames and would give -1, which is raised to 0.
    dropped += Math.max(0, Math.round((now - last) / FRAME_MS) - 1);
    last = now;
    if (!isOver) requestAnimationFrame(count);
  };
  requestAnimationFrame(count);
  await work();
  await pause(SETTLED_MS);
  // A `count` that was already requested may run once more, but too late for the returned number,
  // and it requests no further frame.
  isOver = true;
  return dropped;
}

/** Four columns of three. */
function grid(ids: readonly string[]): PaneLayout {
  const split = (dir: 'row' | 'col', children: readonly PaneLayout[]): PaneLayout => ({
    kind: 'split',
    dir,
    children,
    sizes: equalSizes(children.length),
  });
  // `at` is the index of a column's first shell: 3 takes the ids 3, 4 and 5. The four starts
  // together cover exactly twelve ids.
  const column = (at: number) => split('col', ids.slice(at, at + 3).map(paneLeaf));
  return split('row', [0, 3, 6, 9].map(column));
}

/**
 * The order is fixed: `open` once, then `resize` as often as needed, and `end` last.
 */
interface Grid {
  readonly open: () => void;
  readonly resize: (delta: number) => void;
  readonly end: Stop;
}

function emptyPage(): HTMLElement {
  const main = document.createElement('main');
  document.body.replaceChildren(main);
  return main;
}

/**
 * Assigned on each render of `Workspace`, to carry the latest values out of React. They are
 * undefined until the first render.
 */
let shells: Shells;
let actions: ShellActions;
function Workspace() {
  const here = useShellsHere({
    projectPath: PROJECT,
    projects: NO_PROJECTS,
    isShown: true,
    onShow: () => {},
  });
  ({ shells, actions } = here);
  return (
    <ShellsProvider value={{ ...here, busyHint: undefined }}>
      <TerminalHost visible />
    </ShellsProvider>
  );
}

function showWorkspace(): Grid {
  const root = createRoot(emptyPage());
  root.render(
    <ThemeProvider>
      <Workspace />
    </ThemeProvider>,
  );
  return {
    open() {
      const ids = Array.from({ length: 12 }, () => shells.create());
      // The shells are created first because the grid is built from their ids. It replaces
      // whatever layout the project had.
      changeShellLayout(PROJECT, () => grid(ids));
    },
    // Both kinds pass the same arguments to `resizeSplit`, so the same line moves by the same
    // amount.
    resize: (delta) => changeShellLayout(PROJECT, (layout) => resizeSplit(layout, [], 1, delta)),
    end: () => root.unmount(),
  };
}

function showBare(): Grid {
  const main = emptyPage();
  const stops: Stop[] = [];
  const cells = Array.from({ length: 12 }, () => document.createElement('div'));
  // The ids are the indexes of the cells as text, which lets `showLayout` find a cell again with
  // `Number(id)`.
  let layout: PaneLayout | undefined = grid(cells.map((_, index) => String(index)));
  function showLayout() {
    // The boxes are shares of the page: an `x` of 0.25 becomes a `left` of 25%.
    for (const { id, ...box } of paneRects(layout)) {
      const [left, top, width, height] = [box.x, box.y, box.w, box.h].map(
        (share) => `${share * 100}%`,
      );
      const style = { position: 'absolute', left, top, width, height };
      Object.assign(cells[Number(id)]?.style ?? {}, style);
    }
  }
  function openCell(cell: HTMLElement): Stop {
    const term = new Terminal({ fontSize: 14, lineHeight: 1.2, fontFamily: monoFontFamily() });
    const fit = new FitAddon();
    term.loadAddon(fit);
    term.open(cell);
    fit.fit();
    term.write(TEXT);
    let timer = 0;
    // Each change of size restarts the timer, so the terminal is fitted only after its cell has
    // kept still for the delay that the workspace's terminals export.
    const sizes = new ResizeObserver(() => {
      clearTimeout(timer);
      timer = window.setTimeout(() => fit.fit(), RESIZE_DEBOUNCE_MS);
    });
    sizes.observe(cell);
    return () => {
      // Without this, a pending fit could still run on the disposed terminal.
      clearTimeout(timer);
      sizes.disconnect();
      term.dispose();
    };
  }
  return {
    open() {
      // The cells need their boxes and a place in the page before `openCell` runs, because `fit`
      // measures the element.
      showLayout();
      main.append(...cells);
      stops.push(...cells.map(openCell));
    },
    resize(delta) {
      layout = resizeSplit(layout, [], 1, delta);
      showLayout();
    },
    end() {
      for (const stop of stops) stop();
    },
  };
}

/**
 * Reads the text that xterm's DOM renderer writes into its rows. A terminal drawn on a canvas has
 * no text there and is not counted.
 */
const countShown = () =>
  [...document.querySelectorAll('.xterm-rows')].filter((rows) => rows.textContent?.includes('✓'))
    .length;

/** Opens twelve terminals, then moves a line between them, a step with each frame. */
async function dropFrames(kind: Kind) {
  const shown = kind === 'workspace' ? showWorkspace() : showBare();
  await pause(SETTLED_MS);
  const opening = await droppedDuring(async () => {
    shown.open();
    while (countShown() < 12) await nextFrame();
  });
  const resizing = await droppedDuring(async () => {
    for (let step = 0; step < STEPS; step += 1) {
      // The first 30 steps add up to 0.12 and the last 30 to -0.12, so the movements cancel out.
      shown.resize(step < STEPS / 2 ? 0.004 : -0.004);
      await nextFrame();
    }
  });
  shown.end();
  return { opening, resizing };
}

/** Collects all WebGL contexts, and makes a browser without a graphics card claim to have one. */
function watchContexts(): Set<WebGL2RenderingContext> {
  const contexts = new Set<WebGL2RenderingContext>();
  // Taken before the replacement, and called below with `this`, so that the native method still
  // gets its canvas.
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...args: unknown[]) {
    const context = getContext.apply(this, args as never);
    if (context instanceof WebGL2RenderingContext) contexts.add(context);
    return context as never;
  };
  const { getParameter } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.getParameter = function (name: GLenum) {
    const value = getParameter.call(this, name);
    return typeof value === 'string' ? 'A graphics card' : value;
  };
  return contexts;
}
let contexts: ReturnType<typeof watchContexts> | undefined;

/** Splits a shell and ends the new one, this many times. Answers what is left afterwards. */
async function openAndClose(times: number) {
  // Must come before the first terminal asks for a context. It runs once for the page, since a
  // second call would wrap the wrapper, so the set also keeps contexts from earlier calls.
  contexts ??= watchContexts();
  const { end } = showWorkspace();
  await pause(SETTLED_MS);
  const first = shells.create();
  actions.show(first);
  for (let round = 0; round < times; round += 1) {
    const id = shells.create();
    actions.split(first, 'right', id);
    const isDrawn = () => document.querySelectorAll('.xterm-screen canvas').length > 1;
    // Ends the shell only after its output has arrived and a second canvas exists, so that each
    // round includes the drawing.
    while (!takeTerminalRef(id)?.tail.includes('✓') || !isDrawn()) await nextFrame();
    shells.close(id);
    // The next round waits until the closed shell's reference is gone, so rounds do not overlap.
    while (takeTerminalRef(id)) await nextFrame();
  }
  await pause(SETTLED_MS);
  // The first shell is still open here and is part of these counts. Contexts that were lost are
  // left out, even though the set still holds them.
  const left = {
    shells: running.size,
    sessions: terminalSessionCache.size,
    emulators: document.querySelectorAll('.xterm').length,
    contexts: [...contexts].filter((context) => !context.isContextLost()).length,
  };
  shells.close(first);
  end();
  return left;
}

const measured = { dropFrames, openAndClose };
export type MeasuredWorkspace = typeof measured;
Object.assign(globalThis, { measured });
