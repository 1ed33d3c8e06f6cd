/** How much the scene may spend. It starts with one of these and only ever steps down. */
export type Quality = 'full' | 'lean' | 'bare';

const SOFTWARE = /swiftshader|llvmpipe|softpipe|basic render/i;
/** Graphics that share the memory of the processor. */
const MODEST = /intel|mali|adreno|powervr|vivante|videocore/i;
/** Lets tests and pictures see the office on a machine without a graphics card. */
const SOFTWARE_SWITCH = 'brenvik-hq-software-3d';

let rendererName = '';

function acceptsSoftware(): boolean {
  try {
    return localStorage.getItem(SOFTWARE_SWITCH) === '1';
  } catch {
    return false;
  }
}

/** With and without software drawing. */
const answers = new Map<boolean, boolean>();

/** Whether the office can be drawn by a graphics card. The card is asked once. */
export function probeWebGL(): boolean {
  const isSoftwareFine = acceptsSoftware();
  const answer = answers.get(isSoftwareFine) ?? askGraphicsCard(isSoftwareFine);
  answers.set(isSoftwareFine, answer);
  return answer;
}

function askGraphicsCard(isSoftwareFine: boolean): boolean {
  try {
    const canvas = document.createElement('canvas');
    const options = { failIfMajorPerformanceCaveat: !isSoftwareFine };
    const context = (canvas.getContext('webgl2', options) ??
      canvas.getContext('webgl', options)) as WebGLRenderingContext | null;
    if (!context) return false;
    const details = context.getExtension('WEBGL_debug_renderer_info');
    const name = details?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER;
    rendererName = String(context.getParameter(name) ?? '');
    context.getExtension('WEBGL_lose_context')?.loseContext();
    return isSoftwareFine || !SOFTWARE.test(rendererName);
  } catch {
    return false;
  }
}

interface Machine {
  readonly cores?: number;
  readonly memory?: number;
  readonly renderer: string;
}
export function qualityFor({ cores = 8, memory = 8, renderer }: Machine): Quality {
  if (cores <= 2 || memory <= 2 || SOFTWARE.test(renderer)) return 'bare';
  return cores <= 4 || memory <= 4 || MODEST.test(renderer) ? 'lean' : 'full';
}

export function gpuTier(): Quality {
  if (!rendererName) probeWebGL();
  // Not every browser tells its memory.
  const { hardwareConcurrency: cores, deviceMemory: memory } = navigator as Navigator & {
    readonly deviceMemory?: number;
  };
  return qualityFor({ cores, memory, renderer: rendererName });
}
