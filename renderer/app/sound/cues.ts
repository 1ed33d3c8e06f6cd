import { wakeContext } from './wakeContext';

const TICK_MIN_GAP_MS = 260;
/** A volume that rises or falls exponentially never reaches 0. */
const SILENT = 0.0001;

let toneContext: AudioContext | undefined;
let lastTickAt = 0;

/** A short tone that falls a little. `gain` is its loudest moment. */
function playTone(
  hertz: number,
  seconds: number,
  gain: number,
  type: OscillatorType = 'sine',
): void {
  try {
    toneContext ??= new AudioContext();
  } catch {
    // Without a speaker there is nothing to play.
    return;
  }
  wakeContext(toneContext);
  const now = toneContext.currentTime;
  const oscillator = new OscillatorNode(toneContext, { type, frequency: hertz });
  oscillator.frequency.setValueAtTime(hertz, now);
  oscillator.frequency.exponentialRampToValueAtTime(0.82 * hertz, now + seconds);
  const volume = new GainNode(toneContext, { gain: SILENT });
  volume.gain.setValueAtTime(SILENT, now);
  volume.gain.exponentialRampToValueAtTime(gain, now + 0.008);
  volume.gain.exponentialRampToValueAtTime(SILENT, now + seconds);
  oscillator.connect(volume).connect(toneContext.destination);
  oscillator.start(now);
  oscillator.stop(now + seconds + 0.02);
}

/** The assistant reaches for a tool. Several at once make one sound. */
export function playActivityTick(): void {
  const now = Date.now();
  // The clock may have been set back.
  if (Math.abs(now - lastTickAt) < TICK_MIN_GAP_MS) return;
  lastTickAt = now;
  playTone(880, 0.09, 0.035);
}

export const playDoneTone = () => playTone(560, 0.13, 0.022);
