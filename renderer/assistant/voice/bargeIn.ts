const MIN_LEVEL = 0.022;
const FLOOR_FACTOR = 2.5;
const ECHO_FACTOR = 0.35;
/** At first the microphone's echo cancellation still lets the answer through. */
const GRACE_MS = 350;
const HOLD_MS = 200;

interface BargeState {
  /** The noise that the microphone hears while nobody speaks. 0 until it is known. */
  readonly floor: number;
  /** When the user began to speak, or 0. */
  readonly overSince: number;
}
export const initialBargeState: BargeState = { floor: 0, overSince: 0 };

interface Heard {
  readonly heard: number;
  /** The loudness of the answer, which a loud speaker brings back into the microphone. */
  readonly out: number;
  /** How long the answer has been playing. 0 if nothing plays. */
  readonly playingMs: number;
  readonly now: number;
}

/** Whether the user speaks over the answer. One step for each moment at which the levels are read. */
export function detectBargeIn(
  { heard, out, playingMs, now }: Heard,
  { floor, overSince }: BargeState,
): { readonly state: BargeState; readonly barge: boolean } {
  const quiet = (next = floor) => ({ state: { floor: next, overSince: 0 }, barge: false });
  if (playingMs <= 0) {
    // It falls quickly and rises slowly, so that it follows the noise and not the user's speech.
    const pace = heard < floor ? 0.25 : 0.004;
    return quiet(floor === 0 ? heard : floor + (heard - floor) * pace);
  }
  if (playingMs < GRACE_MS) return quiet();
  if (heard <= Math.max(MIN_LEVEL, FLOOR_FACTOR * floor, ECHO_FACTOR * out)) return quiet();
  const since = overSince || now;
  if (now - since < HOLD_MS) return { state: { floor, overSince: since }, barge: false };
  return { state: { floor, overSince: 0 }, barge: true };
}
