/*
 * Paints the animated sphere on a 2D canvas and keeps its motion from one picture to the next.
 * Each call of paint first lets move advance the clock, read the input and ease bands, energy,
 * mute and colour toward their targets; then it draws from that state, back to front. moodOf turns
 * phase and loudness into the target colour and energy. All state lives in the closure of
 * createOrbPainter, so a painter belongs to one canvas and needs one call for each picture.
 */
import type { VoicePhase } from '@brenvik/shared-types';
import { PUCK_HALO, PUCK_SPHERE } from '@brenvik/shared-types/assistant';
import { themeColors } from '../../app/look/theme';
import { smoothToward } from '../../app/smoothToward';
import { MUTED_SIZE } from './orbGeometry';

/** What the orb shows. It is read anew for each picture. */
export interface OrbInput {
  readonly phase: VoicePhase;
  /** The loudness of the microphone, and of the answer. */
  readonly level: number;
  readonly speechLevel: number;
  readonly bands: ArrayLike<number>;
  /** The microphone is muted. */
  readonly muted: boolean;
}

type Rgb = readonly [red: number, green: number, blue: number];
interface Palette {
  readonly accent: Rgb;
  readonly success: Rgb;
  readonly warn: Rgb;
  readonly surface: Rgb;
}
interface Mood {
  readonly color: Rgb;
  readonly energy: number;
  /** How fast the layers turn. */
  readonly spin: number;
  readonly isWorking: boolean;
}
interface Ring {
  /**
   * On the painter's own clock, not the time of day.
   */
  readonly bornAt: number;
  readonly strength: number;
  readonly isInward: boolean;
}

/** The lobed layers of the body, drawn in this order. */
const ORB_LAYERS = [
  { scale: 1, spin: 0.16, alpha: 0.5, lobes: [2, 3, 5, 7], flow: 1 },
  { scale: 0.82, spin: -0.24, alpha: 0.42, lobes: [3, 4, 6, 8], flow: 1.35 },
  { scale: 0.62, spin: 0.34, alpha: 0.34, lobes: [2, 5, 7, 9], flow: 0.75 },
] as const;
const OUTLINE_STEPS = 84;
const BANDS = [0, 1, 2, 3] as const;

/** In seconds, as everything here. */
const ORB_RISE_TAU = 0.055;
/**
 * Falling much more slowly than rising lets the glow jump with a sound and then linger.
 */
const ORB_FALL_TAU = 0.42;
const ORB_SLOW_TAU = 0.9;
const ORB_COLOUR_TAU = 0.35;
const MUTE_TAU = 0.26;
const PALETTE_AGE = 1;
/**
 * Longer than the 1.15 s and 1.5 s that rings are drawn for, so a ring is dropped only after it
 * has faded out.
 */
const RING_AGE = 1.6;
/**
 * Limits the rings that loudness starts. The ring for a change of mute is added regardless.
 */
const MOST_RINGS = 5;
/**
 * The spinner's arcs run 2.5 outside the sphere and are at most 2.2 wide, so they reach 3.6 and
 * stay on this track.
 */
const TRACK_PX = 4.5;

const GREY: Rgb = [128, 128, 132];
const TURN = 2 * Math.PI;

const clamp = (value: number, low = 0, high = 1) => Math.min(high, Math.max(low, value));
const rgbaText = ([red, green, blue]: Rgb, alpha: number): string =>
  `rgba(${Math.round(red)}, ${Math.round(green)}, ${Math.round(blue)}, ${alpha})`;
const WHITE: Rgb = [255, 255, 255];
const BLACK: Rgb = [0, 0, 0];
const shaded = (color: Rgb, factor: number): Rgb => [
  clamp(color[0] * factor, 0, 255),
  clamp(color[1] * factor, 0, 255),
  clamp(color[2] * factor, 0, 255),
];

/**
 * Light means a mean channel above 127.5: three times 128 is 384 and passes the limit of 382.5,
 * three times 127 is 381 and does not.
 */
const isLight = ([red, green, blue]: Rgb) => red + green + blue > 1.5 * 255;

function readPalette(): Palette {
  const colorOf = themeColors(['--accent', '--success', '--warn', '--raised']);
  // Needs six hex digits after the '#': '#ff8000' becomes 255, 128, 0. Text that is no number
  // gives NaN, which the bit operations turn into 0, so black.
  const rgb = (hex: string): Rgb => {
    const value = Number.parseInt(hex.slice(1, 7), 16);
    return [value >> 16, (value >> 8) & 255, value & 255];
  };
  return {
    accent: rgb(colorOf('--accent')),
    success: rgb(colorOf('--success')),
    warn: rgb(colorOf('--warn')),
    surface: rgb(colorOf('--raised')),
  };
}

/** What the phase looks like at that moment. A muted microphone outweighs every phase. */
function moodOf(
  { phase, level, speechLevel, muted }: OrbInput,
  palette: Palette,
  time: number,
): Mood {
  const calm = { spin: 1, isWorking: false };
  if (muted) return { ...calm, color: GREY, energy: 0.05, spin: 0.12 };
  switch (phase) {
    case 'listening':
    case 'transcribing':
      // Speech is quiet on this scale, so it is raised: a level of 0.1 gives 0.65, and from about
      // 0.154 the energy is full.
      return { ...calm, color: palette.success, energy: clamp(6.5 * level) };
    // Energy follows the clock here, not a level: it swings between 0.22 and 0.46, and between
    // 0.26 and 0.58 while working.
    case 'thinking':
      return {
        ...calm,
        color: palette.warn,
        energy: 0.34 + 0.12 * Math.sin(1.7 * time),
        spin: 1.5,
      };
    case 'working':
      return {
        color: palette.warn,
        energy: 0.42 + 0.16 * Math.sin(5.2 * time),
        spin: 2.6,
        isWorking: true,
      };
    case 'speaking':
      return { ...calm, color: palette.accent, energy: clamp(5.2 * speechLevel), spin: 1.2 };
    default:
      return { ...calm, color: palette.accent, energy: 0.05, spin: 0.4 };
  }
}

/** Draws the sphere of the voice assistant, one picture for each call. */
export function createOrbPainter(context: CanvasRenderingContext2D, read: () => OrbInput) {
  // The sum of the limited steps that paint passes on, so it stands still while nothing is
  // painted.
  let time = 0;
  let palette: Palette | undefined;
  let paletteAt = 0;
  let fast = 0;
  let slow = 0;
  let mute = 0;
  let color: Rgb | undefined;
  // Undefined until the first picture, so that an orb which starts out muted sends no ring.
  let wasMuted: boolean | undefined;
  // Whether the next loud moment may send a ring.
  let isArmed = true;
  let rings: readonly Ring[] = [];
  const bands = new Float32Array(4);

  const addRing = (strength: number, isInward: boolean) => {
    rings = [...rings, { bornAt: time, strength, isInward }];
  };

  /** Moves everything on by the seconds that have passed. */
  function move(elapsed: number): Mood {
    time += elapsed;
    // Theme colours are read again after a second, so a change of theme shows without a new
    // painter.
    if (!palette || time - paletteAt > PALETTE_AGE) {
      palette = readPalette();
      paletteAt = time;
    }
    const input = read();
    const { muted, phase } = input;
    for (const band of BANDS) {
      // Fewer than four bands count as silence for the rest. A band of 0.5 becomes 0.675.
      const target = muted ? 0 : Math.min(1, (input.bands[band] ?? 0) * 1.35);
      const now = bands[band] ?? 0;
      // Higher bands react more slowly: the rise goes from 0.06 for the first to 0.165 for the
      // last, and each falls four times as slowly.
      const rise = 0.06 + 0.035 * band;
      bands[band] = smoothToward(now, target, target > now ? rise : 4 * rise, elapsed);
    }
    mute = smoothToward(mute, muted ? 1 : 0, MUTE_TAU, elapsed);
    // Muting sends a ring outward, unmuting sends one inward.
    if (wasMuted !== undefined && wasMuted !== muted) addRing(0.85, !muted);
    wasMuted = muted;

    const mood = moodOf(input, palette, time);
    const energy = clamp(mood.energy);
    // The first picture takes its energy and colour at once. There is nothing yet to ease from.
    const from = color;
    if (from) {
      fast = smoothToward(fast, energy, energy > fast ? ORB_RISE_TAU : ORB_FALL_TAU, elapsed);
      slow = smoothToward(slow, energy, ORB_SLOW_TAU, elapsed);
      const next = mood.color;
      const step = (one: number, other: number) =>
        smoothToward(one, other, ORB_COLOUR_TAU, elapsed);
      color = [step(from[0], next[0]), step(from[1], next[1]), step(from[2], next[2])];
    } else {
      fast = energy;
      slow = energy;
      color = mood.color;
    }

    const isSpeaking = phase === 'speaking';
    const loudness = isSpeaking ? 5.2 * input.speechLevel : 6.5 * input.level;
    const drive = muted ? 0 : Math.min(1, loudness);
    rings = rings.filter(({ bornAt }) => time - bornAt <= RING_AGE);
    // Two limits keep a wavering level from sending a ring with each picture: after one at 0.35,
    // the drive must fall below 0.14 before another can start. A loud moment uses up its turn even
    // when five rings are alive.
    if (isArmed && drive > 0.3) {
      isArmed = false;
      if (rings.length < MOST_RINGS) addRing(drive, !isSpeaking);
    } else if (!isArmed && drive < 0.14) isArmed = true;
    return mood;
  }

  /** Answers the radius of what is solid: the sphere, and while the assistant works the track of its spinner. */
  function paint(size: number, elapsed: number): number {
    // After a pause of 3 s the picture moves on by 0.05 s only, instead of leaping. This call must
    // come first, because it sets the palette and colour read below.
    const mood = move(clamp(elapsed, 0.001, 0.05));
    const surface = palette?.surface ?? BLACK;
    const ink = color ?? mood.color;
    const center = size / 2;
    const breath = 0.006 * Math.sin(0.9 * time) * (1 - mute);
    // Full energy makes the sphere 8 percent larger, besides the breath. Fully muted, it shrinks
    // by MUTED_SIZE, the same factor with which the page measures the pointer.
    const radius =
      (size / PUCK_HALO) *
      PUCK_SPHERE *
      (1 + breath + 0.045 * fast + 0.035 * slow) *
      (1 - (1 - MUTED_SIZE) * mute);
    // A negative radius makes arc throw, and the rim below subtracts from the radius, so 1 is the
    // least.
    const circle = (of: number) => {
      context.beginPath();
      context.arc(center, center, Math.max(1, of), 0, TURN);
    };
    const upright = () => context.createLinearGradient(0, center - radius, 0, center + radius);

    context.clearRect(0, 0, size, size);
    const solid = mood.isWorking ? radius + TRACK_PX : radius;
    // Drawn before the sphere, which covers all but the outer edge.
    if (mood.isWorking) {
      circle(solid);
      context.fillStyle = rgbaText(shaded(surface, 0.6), 1);
      context.fill();
    }
    // A clip can only be taken back by restoring, so everything up to the restore stays inside the
    // sphere. The blend mode set below is put back as well.
    context.save();
    circle(radius);
    context.clip();
    const body = upright();
    body.addColorStop(0, rgbaText(shaded(surface, 1.28), 1));
    body.addColorStop(1, rgbaText(shaded(surface, 0.6), 1));
    context.fillStyle = body;
    context.fillRect(0, 0, size, size);

    // Light on a white sphere would not be seen.
    context.globalCompositeOperation = isLight(surface) ? 'multiply' : 'lighter';
    for (const [index, { scale, spin, alpha, lobes, flow }] of ORB_LAYERS.entries()) {
      const turn = time * spin * mood.spin;
      const base = radius * scale * (0.52 + 0.3 * slow);
      context.beginPath();
      // Includes the last step, which lands on the first point and closes the outline. That holds
      // only while the lobes are whole numbers.
      for (let step = 0; step <= OUTLINE_STEPS; step += 1) {
        const angle = (TURN * step) / OUTLINE_STEPS + turn;
        let bulge = 1;
        for (const n of BANDS) {
          const wave = Math.sin(lobes[n] * angle + time * flow * (1 + 0.45 * n));
          // With every band at 1 the waves add up to at most 0.3 + 0.25 + 0.2 + 0.15 = 0.9, so the
          // bulge stays above 0 and the outline cannot cross the centre.
          bulge += wave * (bands[n] ?? 0) * (0.3 - 0.05 * n);
        }
        context.lineTo(
          center + Math.cos(angle) * base * bulge,
          center + Math.sin(angle) * base * bulge,
        );
      }
      const glow = context.createRadialGradient(center, center, 0, center, center, 1.5 * base);
      const strength = alpha * (1 - mute);
      glow.addColorStop(0, rgbaText(ink, (0.1 + 0.34 * fast) * strength));
      glow.addColorStop(0.6, rgbaText(ink, (0.05 + 0.2 * fast) * strength));
      glow.addColorStop(1, rgbaText(ink, 0));
      context.fillStyle = glow;
      context.fill();
      // Only the last and smallest layer gets a line, along the path that was just filled.
      if (index < ORB_LAYERS.length - 1) continue;
      context.lineWidth = 1;
      context.strokeStyle = rgbaText(ink, (0.1 + 0.3 * fast) * (1 - mute));
      context.stroke();
    }

    context.globalCompositeOperation = 'source-over';
    // Easing only creeps toward 0, so a trace of mute is skipped.
    if (mute > 0.005) {
      context.fillStyle = rgbaText(BLACK, 0.34 * mute);
      context.fillRect(0, 0, size, size);
    }
    const glass = context.createRadialGradient(
      ...([center - 0.34 * radius, center - 0.44 * radius, 0] as const),
      ...([center - 0.34 * radius, center - 0.44 * radius, 1.1 * radius] as const),
    );
    glass.addColorStop(0, rgbaText(WHITE, 0.15));
    glass.addColorStop(0.4, rgbaText(WHITE, 0.025));
    glass.addColorStop(1, rgbaText(BLACK, 0.26));
    context.fillStyle = glass;
    context.fillRect(0, 0, size, size);
    const light = context.createRadialGradient(
      ...([center - 0.36 * radius, center - 0.46 * radius, 0] as const),
      ...([center - 0.36 * radius, center - 0.46 * radius, 0.34 * radius] as const),
    );
    light.addColorStop(0, rgbaText(WHITE, 0.34));
    light.addColorStop(1, rgbaText(WHITE, 0));
    context.fillStyle = light;
    context.fillRect(0, 0, size, size);
    context.restore();

    const rim = upright();
    rim.addColorStop(0, rgbaText(WHITE, (0.2 + 0.12 * fast) * (1 - 0.6 * mute)));
    rim.addColorStop(0.55, rgbaText(ink, (0.28 + 0.45 * fast) * (1 - 0.55 * mute)));
    rim.addColorStop(1, rgbaText(BLACK, 0.32));
    // Half of the 1.5 line lies outside its path, so its outer edge falls exactly on the radius.
    circle(radius - 0.75);
    context.lineWidth = 1.5;
    context.strokeStyle = rim;
    context.stroke();

    if (mood.isWorking) {
      const start = 2.4 * time;
      const arc = (from: number, to: number, alpha: number, width: number) => {
        context.beginPath();
        context.arc(center, center, radius + 2.5, from, to);
        context.lineCap = 'round';
        context.lineWidth = width;
        context.strokeStyle = rgbaText(ink, alpha);
        context.stroke();
      };
      // Two arcs on opposite sides, a strong one of 81 degrees and a faint one of 54. At 2.4
      // radians a second a turn takes about 2.6 s.
      arc(start, start + 0.45 * Math.PI, 0.75, 2.2);
      arc(start + Math.PI, start + 1.3 * Math.PI, 0.28, 1.6);
    }

    // The inner edge of this glow stays at least 0.5 outside the sphere, since the path moves out
    // faster than half the line grows.
    circle(radius + 1.5 + 2.5 * slow);
    context.lineWidth = 2 + 3 * slow;
    context.strokeStyle = rgbaText(ink, 0.18 * fast);
    context.stroke();

    for (const { bornAt, strength, isInward } of rings) {
      const part = (time - bornAt) / (isInward ? 1.15 : 1.5);
      // Past its end a ring would raise a negative number to a broken power, which gives NaN.
      if (part >= 1) continue;
      // Quick at first, then slowing: halfway through its time a ring has gone about 0.81 of its
      // way. Inward it runs from 0.96 to 0.24 of the radius, outward from 1.02 to 1.52.
      const way = 1 - (1 - part) ** 2.4;
      const fade = (1 - part) ** 1.8 * strength;
      circle(radius * (isInward ? 0.96 - 0.72 * way : 1.02 + 0.5 * way));
      context.lineWidth = isInward ? 1 + 1.4 * fade : 1.2 + 2 * fade;
      context.strokeStyle = rgbaText(ink, (isInward ? 0.4 : 0.34) * fade);
      context.stroke();
    }
    return solid;
  }
  return { paint };
}
