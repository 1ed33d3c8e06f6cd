import { WebglAddon } from '@xterm/addon-webgl';
import type { Terminal } from '@xterm/xterm';

/** The parts of a session that drawing needs. */
interface DrawnTerminal {
  readonly term: Terminal;
  renderer: WebglAddon | undefined;
}

/** A page can have about sixteen WebGL contexts. For another one the browser drops the oldest, even if it is on screen. */
const MAX_GPU_TERMINALS = 8;
/** In the order in which they were shown, the latest last. */
const drawnByGpu = new Set<DrawnTerminal>();

const giveBack = (context: WebGL2RenderingContext | null) =>
  context?.getExtension('WEBGL_lose_context')?.loseContext();

let known: boolean | undefined;
/** Without a graphics card the processor draws WebGL. Then the emulator's drawing by page elements is quicker. */
function hasGpu(): boolean {
  if (known !== undefined) return known;
  const context = document.createElement('canvas').getContext('webgl2');
  const names = context?.getExtension('WEBGL_debug_renderer_info');
  const card = context?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER);
  known = context !== null && !/swiftshader|llvmpipe|softpipe|software|basic render/i.test(card);
  giveBack(context);
  return known;
}

/** Goes back to drawing by page elements. */
export function releaseGpu(terminal: DrawnTerminal): void {
  drawnByGpu.delete(terminal);
  const { renderer, term } = terminal;
  terminal.renderer = undefined;
  if (!renderer) return;
  // The addon leaves its context to the garbage collector, which may come too late for the next one.
  const canvases = [...(term.element?.querySelectorAll('canvas') ?? [])];
  const contexts = canvases.map((canvas) => canvas.getContext('webgl2'));
  try {
    renderer.dispose();
  } catch {
    // The addon is gone either way.
  }
  contexts.forEach(giveBack);
}

/** Draws a terminal with WebGL. Without a graphics card, or when the context is lost, page elements are used. */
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
