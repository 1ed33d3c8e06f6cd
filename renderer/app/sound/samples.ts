/** Samples a second: of speech that is played, and of the microphone. */
export const PLAYBACK_SAMPLE_RATE = 24_000;
export const CAPTURE_SAMPLE_RATE = 16_000;

/** A call takes a limited number of arguments. */
const BYTES_AT_ONCE = 0x8000;

/** 16-bit PCM in base64, as samples from -1 to 1. A text that is no base64 has none. */
export function decodePcm16Base64(text: string): Float32Array<ArrayBuffer> {
  let bytes: string;
  try {
    bytes = atob(text);
  } catch {
    return new Float32Array(0);
  }
  const samples = new Float32Array(bytes.length >> 1);
  for (let index = 0; index < samples.length; index += 1) {
    const value = bytes.charCodeAt(2 * index) | (bytes.charCodeAt(2 * index + 1) << 8);
    samples[index] = ((value << 16) >> 16) / 0x8000;
  }
  return samples;
}

/** Samples from -1 to 1 as 16-bit PCM. Louder ones are cut off. */
export function pcm16(samples: Float32Array): Int16Array {
  const values = new Int16Array(samples.length);
  for (let index = 0; index < samples.length; index += 1) {
    const value = Math.max(-1, Math.min(1, samples[index] ?? 0));
    values[index] = value * (value < 0 ? 0x8000 : 0x7fff);
  }
  return values;
}

/** Browsers keep the low byte of a sample first, as the host expects it. */
export function base64Of(values: Int16Array): string {
  const bytes = new Uint8Array(values.buffer, values.byteOffset, values.byteLength);
  let text = '';
  for (let from = 0; from < bytes.length; from += BYTES_AT_ONCE) {
    const part = bytes.subarray(from, from + BYTES_AT_ONCE) as unknown as number[];
    text += String.fromCharCode.apply(null, part);
  }
  return btoa(text);
}

export const pcm16Base64 = (samples: Float32Array) => base64Of(pcm16(samples));

export function concatSamples(parts: readonly Int16Array[], count: number): Int16Array {
  const samples = new Int16Array(count);
  let end = 0;
  for (const part of parts) {
    samples.set(part, end);
    end += part.length;
  }
  return samples;
}
