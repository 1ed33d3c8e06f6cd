import { WebglAddon } from '@xterm/addon-webgl';
import type { Terminal } from '@xterm/xterm';

/** What a renderer needs to know of its terminal. */
interface DrawnTerminal {
  readonly term: Terminal;
  renderer: WebglAddon | undefined;
}

/** A page has about sixteen graphics contexts; beyond them the browser takes away the oldest, whoever looks at it. */
const MAX_GPU_TERMINALS = 8;
/** Last shown, last in the list. */
const drawnByGpu = new Set<DrawnTerminal>();

const giveBack = (context: WebGL2RenderingContext | null) =>
  context?.getExtension('WEBGL_lose_context')?.loseContext();

let known: boolean | undefined;
/** Without a graphics card WebGL is drawn by the processor, and then the page's own drawing is quicker. */
function hasGpu(): boolean {
  if (known !== undefined) return known;
  const context = document.createElement('canvas').getContext('webgl2');
  const names = context?.getExtension('WEBGL_debug_renderer_info');
  const card = context?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER);
  known = context !== null && !/swiftshader|llvmpipe|softpipe|software|basic render/i.test(card);
  giveBack(context);
  return known;
}

/** Back to the emulator's own drawing. */
export function releaseGpu(terminal: DrawnTerminal): void {
  drawnByGpu.delete(terminal);
  const { renderer, term } = terminal;
  terminal.renderer = undefined;
  if (!renderer) return;
  // The addon leaves its context to the garbage collector, which may come after the browser's patience.
  const canvases = [...(term.element?.querySelectorAll('canvas') ?? [])];
  const contexts = canvases.map((canvas) => canvas.getContext('webgl2'));
  try {
    renderer.dispose();
  } catch {
    // It goes either way.
  }
  contexts.forEach(giveBack);
}

/** For a terminal on screen. It falls back by itself when there is no graphics card, or when its context is lost. */
export function drawWithGpu(terminal: DrawnTerminal, isThere = hasGpu()): void {
  if (!isThere) return;
  drawnByGpu.delete(terminal);
  drawnByGpu.add(terminal);
  if (!terminal.renderer) {
    const renderer = new WebglAddon();
    renderer.onContextLoss(() => {
      if (terminal.renderer === renderer) releaseGpu(terminal);
    });
    try {
      terminal.term.loadAddon(renderer);
      terminal.renderer = renderer;
    } catch {
      drawnByGpu.delete(terminal);
      renderer.dispose();
    }
  }
  const [oldest] = drawnByGpu;
  if (oldest && drawnByGpu.size > MAX_GPU_TERMINALS) releaseGpu(oldest);
}
