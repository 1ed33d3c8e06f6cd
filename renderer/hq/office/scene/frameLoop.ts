import { createSlowFrames, frameIntervalMs } from './frameRate';

interface Drawn {
  readonly canDraw: () => boolean;
  readonly activity: () => {
    readonly isMoving: boolean;
    readonly isGliding: boolean;
    readonly isAlive: boolean;
    readonly isBare: boolean;
  };
  readonly draw: (seconds: number, elapsed: number, needsShadow: boolean) => void;
  readonly isSlow: () => void;
}

const KICK_MS = 600;
/** A frame may come a little early. */
const EARLY_MS = 2;
/** After a long pause, people do not jump ahead. */
const LONGEST_STEP = 0.1;
const MOVING_SHADOW_MS = 50;
const CALM_SHADOW_MS = 500;

/** Draws as often as there is something to see, and not at all while it is inactive. */
export function createFrameLoop({ canDraw, activity, draw, isSlow }: Drawn) {
  const measure = createSlowFrames();
  let request = 0;
  let isRunning = false;
  let awakeUntil = 0;
  let lastDrawn = 0;
  let lastShadow = 0;
  let elapsed = 0;

  function tick() {
    request = requestAnimationFrame(tick);
    if (!canDraw()) return;
    const now = performance.now();
    if (measure(now)) isSlow();
    const { isMoving, isGliding, isAlive, isBare } = activity();
    const isActive = isMoving || isGliding || now < awakeUntil;
    const hasFocus = document.hasFocus();
    const interval = frameIntervalMs({ isActive, isAlive, hasFocus, isBare });
    if (now - lastDrawn < interval - EARLY_MS) return;
    const seconds = lastDrawn ? Math.min(LONGEST_STEP, (now - lastDrawn) / 1000) : 0;
    lastDrawn = now;
    elapsed += seconds;
    const sinceShadow = now - lastShadow;
    const needsShadow =
      (isMoving && sinceShadow > MOVING_SHADOW_MS) || (isAlive && sinceShadow > CALM_SHADOW_MS);
    if (needsShadow) lastShadow = now;
    draw(seconds, elapsed, needsShadow);
  }
  function kick(ms = KICK_MS) {
    awakeUntil = Math.max(awakeUntil, performance.now() + ms);
  }

  return {
    /** Keeps the loop quick for a moment. */
    kick,
    setActive(isOn: boolean) {
      if (isOn === isRunning) return;
      isRunning = isOn;
      cancelAnimationFrame(request);
      if (!isOn) return;
      kick();
      request = requestAnimationFrame(tick);
    },
  };
}
