/*
 * Turns text into raw mono 16-bit samples, and can put a WAV head before them. When words are
 * wanted, an outside program speaks the text and its output is resampled; if that gives nothing,
 * hums that follow vowels and punctuation take its place. The samples carry no rate, so wavFile
 * needs the one they were made with.
 */
import { spawnSync } from 'node:child_process';

/** The voices of the service. */
export const VOICES: readonly string[] = [
  ...['Zephyr', 'Puck', 'Charon', 'Kore', 'Fenrir', 'Leda', 'Orus', 'Aoede', 'Callirrhoe'],
  ...['Autonoe', 'Enceladus', 'Iapetus', 'Umbriel', 'Algieba', 'Despina', 'Erinome', 'Algenib'],
  ...['Rasalgethi', 'Laomedeia', 'Achernar', 'Alnilam', 'Schedar', 'Gacrux', 'Pulcherrima'],
  ...['Achird', 'Zubenelgenubi', 'Vindemiatrix', 'Sadachbia', 'Sadaltager', 'Sulafat'],
];

interface SoundOptions {
  /** Samples a second. */
  readonly rate?: number;
  readonly voice?: string;
  readonly words?: boolean;
}

/** Mono 16-bit samples that a microphone or a listener takes for speech. */
export function speechSound(text: string, { rate = 24_000, voice = '', words }: SoundOptions = {}) {
  // Kore has index 3 and hums at 124 Hz; a name outside VOICES has index -1 and gets 92 Hz.
  return (words && realWords(text, rate)) || hums(text, rate, 100 + 8 * VOICES.indexOf(voice));
}

/** One hum for each syllable, with gaps between words and sentences. Each voice has a pitch of its own. */
function hums(text: string, rate: number, pitch: number): Buffer {
  const parts = text.split(/\s+/).flatMap((word) => {
    if (!word) return [];
    // A word without vowels still gets one hum. "Hello" has two: 2 × 0.18 s and a gap of 0.06 s
    // make 0.42 s.
    const syllables = word.match(/[aeiouy]+/gi) ?? [''];
    return [
      ...syllables.flatMap(() => [hum(0.15, rate, pitch), silence(0.03, rate)]),
      silence(/[.!?]$/.test(word) ? 0.3 : 0.06, rate),
    ];
  });
  return Buffer.concat(parts);
}

const silence = (seconds: number, rate: number) => Buffer.alloc(Math.round(seconds * rate) * 2);

function hum(seconds: number, rate: number, pitch: number): Buffer {
  const samples = new Int16Array(Math.round(seconds * rate));
  for (let at = 0; at < samples.length; at++) {
    const wave = (2 * Math.PI * pitch * at) / rate;
    const tone = Math.sin(wave) + 0.5 * Math.sin(2 * wave) + 0.3 * Math.sin(5 * wave);
    // The half sine fades each hum in and out, so that joins do not click. The tone stays below
    // 1.8, so the peak is under 16,200 and fits 16 bits.
    samples[at] = Math.round(9000 * Math.sin((Math.PI * at) / samples.length) * tone);
  }
  return Buffer.from(samples.buffer);
}

function realWords(text: string, rate: number): Buffer | undefined {
  const { stdout } = spawnSync('espeak-ng', ['--stdout', text], { maxBuffer: 1 << 28 });
  if (!stdout || stdout.length <= WAV_HEAD) return undefined;
  const spokenRate = stdout.readUInt32LE(24);
  const spoken = Math.floor((stdout.length - WAV_HEAD) / 2);
  // One second at 22,050 becomes 24,000 samples at 24,000. Rounding down keeps every position
  // before the end of the spoken samples.
  const samples = new Int16Array(Math.floor((spoken * rate) / spokenRate));
  for (let at = 0; at < samples.length; at++) {
    const position = (at * spokenRate) / rate;
    const left = Math.floor(position);
    const before = stdout.readInt16LE(WAV_HEAD + left * 2);
    // The last sample has no right neighbour and is its own, as reading past the buffer would
    // throw.
    const after = stdout.readInt16LE(WAV_HEAD + Math.min(left + 1, spoken - 1) * 2);
    samples[at] = Math.round(before + (after - before) * (position - left));
  }
  return Buffer.from(samples.buffer);
}

const WAV_HEAD = 44;

export function wavFile(samples: Buffer, rate: number): Buffer {
  const head = Buffer.alloc(WAV_HEAD);
  head.write('RIFF', 0);
  // RIFF counts what follows its first 8 bytes: 48,000 bytes of samples give 48,036.
  head.writeUInt32LE(WAV_HEAD - 8 + samples.length, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(rate * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.length, 40);
  return Buffer.concat([head, samples]);
}
