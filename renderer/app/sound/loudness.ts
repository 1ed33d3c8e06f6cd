/** The spectrum above is nearly silent in speech. */
const BAND_RANGE = 0.62;
/** Makes the low bands narrow and the high ones wide. */
const BAND_CURVE = 1.8;

/** The loudness of samples from -1 to 1: their root mean square. */
export function rms(samples: Float32Array): number {
  let sum = 0;
  for (const sample of samples) sum += sample * sample;
  return samples.length === 0 ? 0 : Math.sqrt(sum / samples.length);
}

/** The same of the wave that an analyser gives as bytes, in which 128 is silence. */
export function byteRms(bytes: Uint8Array): number {
  let sum = 0;
  for (const byte of bytes) sum += ((byte - 128) / 128) ** 2;
  return bytes.length === 0 ? 0 : Math.sqrt(sum / bytes.length);
}

/** Fills bands from low to high, from 0 to 1, with the spectrum that an analyser gives. */
export function fillLevelBands(spectrum: Uint8Array, bands: number[]): void {
  const range = Math.floor(spectrum.length * BAND_RANGE);
  let start = 0;
  for (let band = 0; band < bands.length; band += 1) {
    const edge = Math.round(range * ((band + 1) / bands.length) ** BAND_CURVE);
    const end = Math.max(start + 1, edge);
    let sum = 0;
    for (let bin = start; bin < end; bin += 1) sum += spectrum[bin] ?? 0;
    bands[band] = sum / (end - start) / 255;
    start = end;
  }
}
